#pragma once
// PD: what a login brings. The "userInfo" reply holds some sixty fields, and some twenty requests follow it, all in one
// order (Login.cpp). Each feature takes its own part, beside its own data:
//
//     PD::LoginPart gong("gong", [](const Json& data) { PD::updateGongData(data["gong"]); });
//     PD::LoginPart mail("mail_index", [](const Json&) { AM::reqMailList(); });

#include "engine/io/Json.h"

namespace PD {
struct LoginPart {  // several may take the same one
    LoginPart(const char* name, void (*take)(const Json& data));
};
void applyLogin(const Json& data);     // the `data` of the reply
void applyReloaded(const Json& data);  // only what purchases and claims change, of a record that came afresh
}  // namespace PD
