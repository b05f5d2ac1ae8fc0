#include "server/features/UserInfo.h"

namespace {
using Parts = std::map<std::string, std::function<Json(Call&)>>;
Parts& userParts() {
    static Parts all;
    return all;
}
Parts& hallParts() {
    static Parts all;
    return all;
}
void add(const Parts& parts, Call& call, Json& to) {
    for (const auto& [field, value] : parts) to.set(field, value(call));
}
}  // namespace

UserInfoPart::UserInfoPart(const char* field, std::function<Json(Call&)> value) {
    userParts()[field] = std::move(value);
}
void addParts(Call& call, Json& userInfo) { add(userParts(), call, userInfo); }

HallPart::HallPart(const char* field, std::function<Json(Call&)> value) { hallParts()[field] = std::move(value); }
void addHallParts(Call& call, Json& data) { add(hallParts(), call, data); }
