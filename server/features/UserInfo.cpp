#include "server/features/UserInfo.h"

namespace {
std::map<std::string, std::function<ordered(Call&)>>& parts() {
    static std::map<std::string, std::function<ordered(Call&)>> all;
    return all;
}
}  // namespace

UserInfoPart::UserInfoPart(const char* field, std::function<ordered(Call&)> value) {
    parts()[field] = std::move(value);
}

void addParts(Call& call, ordered& userInfo) {
    for (const auto& [field, value] : parts()) userInfo[field] = value(call);
}
