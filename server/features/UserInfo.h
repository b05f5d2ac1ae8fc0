#pragma once
// What "userInfo" tells at a login besides the record itself. Each feature adds its own fields:
//
//     static UserInfoPart pass("passCheckConfig", [](Call& call) { return passOf(call.account); });

#include <functional>

#include "server/LocalServer.h"

struct UserInfoPart {
    UserInfoPart(const char* field, std::function<Json(Call&)> value);
};
void addUserInfoParts(Call& call, Json& userInfo);
// The game loads the record afresh, too, in the middle of whatever its player does. What is told once, and what begins anew
// with the program, is a login's alone.
bool isLogin(const Call& call);

// The same for what the hall asks for each time that it opens ("refresh_hall").
struct HallPart {
    HallPart(const char* field, std::function<Json(Call&)> value);
};
void addHallParts(Call& call, Json& data);

// A feature's own messages on the business channel, by their name there. `asked` is the decoded body.
struct BusinessPart {
    BusinessPart(const char* biz, Json (*answer)(Call& call, const Json& asked));
};
Json answerBusiness(Call& call, const std::string& biz, const Json& asked);  // {} when nobody knows it
