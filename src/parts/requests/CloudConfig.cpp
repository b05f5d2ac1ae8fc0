/*
 * Asks the server for the feature switches and the melee settings, whose replies go out as events,
 * and works out from settings already stored whether this account gets the new computer players.
 */
#include "src/parts/requests/CloudConfig.h"

#include <cmath>

#include "src/base/hub/TagMg.h"
#include "src/base/io/Log.h"
#include "src/base/settings/ParMg.h"
#include "src/base/settings/Setting.h"
#include "src/parts/requests/Machine.h"
#include "src/player/User.h"

namespace {
constexpr int kGroups = 10;  // accounts are grouped by the last character of their id
}

namespace AM {
void getCloudControlSwitchData() {
    printLog("请求云控开关相关数据");
    Machine::requestEvent("cloudControlSwitch", {}, TM::UPDATE_CLOUD, {.withAnimi = false});
}

void getBigFightBasicConfData() {
    Machine::requestEvent("big_fight_basicConf", {}, TM::UPDATE_BIGFIGHTBASICCONF, {.withAnimi = false});
}

void setNewAI() {
    if (!SET::newAiByPhp) return;
    const std::string& accid = PD::user.accid;
    if (PM.new_AI == Json("0")) PM.newAI = false;
    else if (PM.new_AI == Json("2")) PM.newAI = true;
    else {
        // The character's code is used, not its digit: an id ending in "7" has code 55 and falls
        // into group 5. With a `divide_ratio` of 60, groups 0 to 5 get the new players.
        const int group = accid.empty() ? 0 : static_cast<unsigned char>(accid.back()) % kGroups;
        PM.newAI = group < std::abs(PM.divide_ratio) / kGroups;
    }
    printLog({{"accid", accid}, {"newAI", PM.newAI}, {"new_AI", PM.new_AI}}, "setNewAI");
}
}  // namespace AM
