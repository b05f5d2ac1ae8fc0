// The hall's functions unlock step by step, with each match and each day of login. Also rewards the guide of the black
// hole. In a play script, `account locks.2 0` locks ranked teams.

#include "server/features/Locks.h"

#include <algorithm>

#include "server/Economy.h"
#include "server/features/History.h"
#include "server/Products.h"
#include "server/Requests.h"

namespace {
enum State { locked, toGuide, open = 4 };  // `toGuide`: unlocked, with a guide to come
constexpr int kTeams = 2, kBlackHole = 27;
const Goods kBlackHoleGuide = Economy::goods("blackHoleGuide");  // a skin, for finishing the guide
// The skin house, and a function for the first won skin. The game unlocks both when the player wins a skin.
constexpr int kOpenedByGame[] = {11, 21};
constexpr int kWithoutGuide[] = {3, 7, 23, 24, 25, 28};  // these unlock without a guide

Json lockOf(Call& call, int id) {
    Json& states = call.account.ensure("locks");
    const std::string key = std::to_string(id);
    const bool isShared = call.server.options().unlockSharedModes && (id == kTeams || id == kBlackHole);
    const std::string tip = states[key].integer(open) == locked && !isShared ? unlockHint(call.account, id) : "";
    if (states[key].integer(open) == locked && tip.empty() && !std::ranges::count(kOpenedByGame, id))
        states.set(key, int(std::ranges::count(kWithoutGuide, id) ? open : toGuide));
    return {{"id", id}, {"state", states[key].integer(open)}, {"desc", tip}, {"unlockType", 1}};
}

Json unlockInfo(Call& call) {
    Json list = Json::list();
    const Json states = call.account["locks"];
    for (const auto& [id, state] : states.members()) list.push(lockOf(call, std::atoi(id.c_str())));
    return {{"totalUnlock", list.empty()}, {"unlockList", list}};
}

Json lockStates(Call& call) {
    countLogin(call);  // a new day may unlock some
    Json list = Json::list();
    for (const std::string& id : splitIds(call.params["moduleIds"])) list.push(lockOf(call, std::atoi(id.c_str())));
    return ok({{"unlockList", list}});
}

// Nothing is locked again, and no game can unlock too early. The end of the black-hole guide is rewarded once.
Json setLockState(Call& call) {
    const int function = int(call.params["moduleId"].integer());
    const std::string id = std::to_string(function);
    const int64_t state = call.params["status"].integer();
    if (state <= call.account["locks"][id].integer(open) || state > open) return ok();
    if (!isFunctionOpen(call.account, function) && !std::ranges::count(kOpenedByGame, function)) return ok();
    call.account.ensure("locks").set(id, state);
    if (state != open || id != std::to_string(kBlackHole) || call.account["blackHoleGuided"].flag()) return ok();
    call.account.set("blackHoleGuided", true);
    return ok(reward(call, kBlackHoleGuide));
}

Feature locks("locks", [](Handlers& on) {
    on.newAccount([](Json& account) {
        Json& states = account.ensure("locks");
        for (const auto& [id, matches] : Economy::at("locks").members()) states.set(id, int(locked));
        for (int id : kOpenedByGame) states.set(std::to_string(id), int(locked));
    });
    on.link("guide_unlock_status", lockStates);
    on.link("guide_set_status", setLockState);
    on.userInfo("unlock_info", unlockInfo);
    on.userInfo("guideBlackHoleReward", [](Call&) { return itemsOf({.props = kBlackHoleGuide.props}); });
});
}  // namespace

std::string unlockHint(const Json& account, int function) {
    const int64_t days = std::max<int64_t>(1, loginDaysOf(account));
    const bool tomorrow = days == 1 && Economy::at("notOnDay1").contains(function);
    const int64_t logins = tomorrow ? days : days - 1;  // with tomorrow's login, if the function opens then
    const int64_t steps = matchCountOf(account) + logins * Economy::amount("locksPerLogin");
    const int64_t left = Economy::at("locks")[std::to_string(function)].integer() - steps;
    if (left > 0) return "再玩" + std::to_string(left) + (tomorrow ? "局，明天解锁" : "局解锁");
    return tomorrow ? "明天就能解锁" : "";
}

bool isFunctionOpen(const Json& account, int function) {
    return account["locks"][std::to_string(function)].integer(open) != locked || unlockHint(account, function).empty();
}
