#pragma once
// What "userInfo" tells at a login besides the record itself. Each feature adds its own fields:
//
//     static UserInfoPart pass("passCheckConfig", [](Call& call) { return passOf(call.account); });

#include <functional>

#include "server/LocalServer.h"

struct UserInfoPart {
    UserInfoPart(const char* field, std::function<Json(Call&)> value);
};
void addParts(Call& call, Json& userInfo);
