#pragma once
// Lets features add fields to the reply "userInfo", which the game requests at login:
//
//     static UserInfoPart pass("passCheckConfig", [](Call& call) { return passOf(call.account); });

#include <functional>

#include "server/LocalServer.h"

struct UserInfoPart {
    UserInfoPart(const char* field, std::function<Json(Call&)> value);
};
void addUserInfoParts(Call& call, Json& userInfo);
// Returns false if the game only reloads the account, whatever the player is doing. Things that are sent once, or that
// start again with the program, are for logins only.
bool isLogin(const Call& call);

// The same for the reply "refresh_hall", which the game requests each time the hall opens.
struct HallPart {
    HallPart(const char* field, std::function<Json(Call&)> value);
};
void addHallParts(Call& call, Json& data);

// Answers a message of the business channel, by its name there. `request` is the decoded body.
struct BusinessPart {
    BusinessPart(const char* biz, Json (*answer)(Call& call, const Json& request));
};
Json answerBusiness(Call& call, const std::string& biz, const Json& request);  // {} if no feature answers it
