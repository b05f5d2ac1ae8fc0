// Loads the server's switches for all players and the difficulties of the melee mode, until both have arrived. Some
// switches are on if they read as 1, others if they are exactly 0 or the text "1". Most stay unchanged if the reply
// lacks them.

#include <map>

#include "engine/scene/Events.h"
#include "src/base/hub/MainAssist.h"
#include "src/base/hub/MainScene.h"
#include "src/base/hub/MessageHandlers.h"
#include "src/base/hub/TagMg.h"
#include "src/base/io/Log.h"
#include "src/base/settings/ParMg.h"
#include "src/features/modes/NextMatch.h"
#include "src/features/start/Switches.h"
#include "src/parts/requests/CloudConfig.h"
#include "src/player/User.h"

namespace {
constexpr double kRetrySeconds = 3;
// Values of the tracking permission: with a reward, or for the review of an app store.
constexpr int kWithReward = 1, kForReview = 3;

bool isOne(const Json& value) { return value.number() == 1; }
bool isZero(const Json& value) { return value.isNumber() && value.number() == 0; }

void chooseOpponents(const Json& reply) {
    const LoginParameters defaults;
    PM.new_AI = defaults.new_AI;
    if (!reply.isSet()) return;
    if (reply["new_AI"].isSet()) PM.new_AI = reply["new_AI"];
    PM.divide_ratio = reply["divide_ratio"].number(defaults.divide_ratio);
}

struct Switch {
    const char* path;  // "object.field" in the reply
    void (*apply)(const Json& value);
    bool appliesWhenAbsent = false;
};
const Switch kSwitches[] = {
    {"ab_endless_settle", [](const Json& v) { PD::endlessSettle_AD.setRows(v); }},
    {"ab_survival_settle", [](const Json& v) { PD::surviveSettle_AD.setRows(v); }},
    {"big_fight_settle",
     [](const Json& v) {
         PD::bigFightSettle_AD.setRows(v);
         PD::bapingSettle_AD.setRows(v);
     }},
    {"mode_share", [](const Json& v) { PD::mode_share = v; }},
    {"real_name_popup.popup_type", [](const Json& v) { PD::user.realName_popup = int(v.integer()); }, true},
    {"wx_gift_bag", [](const Json& v) { PD::concernWXData.onoff = v["onoff"]; }},
    {"divine_activity.status", [](const Json& v) { PD::zhanbuActiveOpen = isOne(v); }},
    {"seven_day_carnival.advInterval", [](const Json& v) { PD::day7AdvInterval = v.number(); }},
    {"share_info.close_status", [](const Json& v) { PD::shareOpen = isZero(v); }},
    {"hall_entrance.star_task_status", [](const Json& v) { PD::addStarOpen = isZero(v); }},
    {"gift_bag.button_show_new", [](const Json& v) { PD::showExchangeCodeBtn = isOne(v); }},
    {"new_user_bag_switch.button_show", [](const Json& v) { PD::newUserBagOpen = isOne(v); }},
    {"yi_yuan.show_status", [](const Json& v) { PD::oneRecharge = isOne(v); }},
    {"resurrection.status", [](const Json& v) { PD::isReviveCard = isOne(v); }},
    {"new_AI", chooseOpponents, true},
    {"purchase_privileges.type", [](const Json& v) { PD::user.vipPanelShowState = int(v.integer()); }},
    {"purchase_privileges.week_type", [](const Json& v) { PD::user.vipPanelBuyWeekType = int(v.integer()); }},
    {"purchase_privileges.month_type", [](const Json& v) { PD::user.vipPanelBuyMonthType = int(v.integer()); }},
    {"more_games", [](const Json& v) { PD::setMoreGameData(v); }, true},
    {"invite_activity.show", [](const Json& v) { PM.inviteShowYunkong = v == Json("1"); }, true},
    {"auth_tracker_activity",
     [](const Json& v) {
         PM.tracking.trackingAuthorizedStatus = v.number() == kWithReward;
         PM.tracking.audit_trackingAuthorizedStatus = v.number() == kForReview;
     }},
};

// Returns the reply, or nothing if it is unreadable or a refusal. In that case it calls `request` again after a while.
// Only one retry is pending at a time, even after several logins.
Json readOrRetry(const Event& event, const char* note, const char* missing, void (*request)()) {
    static std::map<void (*)(), int> retryTimers;
    int& retryTimer = retryTimers[request];
    MainScene::root()->cancel(retryTimer);
    const Json reply = Json::parse(event.value.text());
    if (reply.isObject() && reply["code"].integer() == 0) {
        AM::printLog(reply, note);
        return reply;
    }
    AM::printLog(missing);
    retryTimer = MainScene::root()->after(kRetrySeconds, request);
    return {};
}

void onSwitches(const Event& event) {
    const Json reply =
        readOrRetry(event, "收到云控开关相关数据", "没有拉取到云控数据，3s后重新拉取", AM::getCloudControlSwitchData);
    if (!reply.exists()) return;
    for (const Switch& entry : kSwitches) {
        const Json& value = reply.at(entry.path);
        const bool isPresent = value.exists() && !value.isNull();
        if (isPresent || entry.appliesWhenAbsent) entry.apply(isPresent ? value : Json());
    }
    AM::setNewAI();  // the login calls it again once it knows the account
}

void onMeleeSettings(const Event& event) {
    const Json reply = readOrRetry(event, "收到大乱斗云控数据", "没有拉取到大乱斗云控数据，3s后重新拉取",
                                   AM::getBigFightBasicConfData);
    if (reply.exists()) PD::setBigFightConf(reply["data"]);
}

MainAssist::Service service("MainAssistSwitches", [] {
    Events::listen(MainScene::root(), TM::UPDATE_CLOUD, onSwitches);
    Events::listen(MainScene::root(), TM::UPDATE_BIGFIGHTBASICCONF, onMeleeSettings);
});
}  // namespace
