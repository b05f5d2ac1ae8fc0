/*
 * Takes the reward for the identity check from the login reply; without one, the amounts keep the
 * zeros of the reset.
 */
#include "src/player/RealName.h"

#include "src/player/Login.h"
#include "src/player/User.h"

namespace {
PD::ResetAtLogin resetState([] { PD::readNameInfo = {}; });

PD::LoginPart reward("real_name", [](const Json& data) {
    const Json& realName = data["real_name"];
    if (realName.size() == 0) return;
    PD::readNameInfo.gold = realName["gold"].number();
    PD::readNameInfo.diamonds = realName["diamonds"].number();
});
}  // namespace
