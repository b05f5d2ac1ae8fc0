#pragma once
// Fills the player's data at login. The reply to "userInfo" has some sixty fields, and some twenty requests follow it,
// all in a fixed order (Login.cpp). Each feature registers the parts that it needs, beside its own data:
//
//     PD::LoginPart gong("gong", [](const Json& data) { PD::updateGongData(data["gong"]); });
//     PD::LoginPart mail("mail_index", [](const Json&) { AM::reqMailList(); });

#include "engine/io/Json.h"

namespace PD {
struct LoginPart {  // register each name only once
    LoginPart(const char* name, void (*apply)(const Json& data));
};
void applyLogin(const Json& data);     // `data` is from the reply to "userInfo"
void applyReloaded(const Json& data);  // the same, but only applies what purchases and claims can change
}  // namespace PD
