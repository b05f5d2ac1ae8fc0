#include "server/features/UserInfo.h"

namespace {
std::map<std::string, std::function<Json(Call&)>>& parts() {
    static std::map<std::string, std::function<Json(Call&)>> all;
    return all;
}
}  // namespace

UserInfoPart::UserInfoPart(const char* field, std::function<Json(Call&)> value) {
    parts()[field] = std::move(value);
}

void addParts(Call& call, Json& userInfo) {
    for (const auto& [field, value] : parts()) userInfo.set(field, value(call));
}
