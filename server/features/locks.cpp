// The hall's functions unlock step by step, with each match and each day of login. Also rewards the guide of the black
// hole. In a play script, `account locks.2 0` locks ranked teams.

#include "server/features/Locks.h"

#include <algorithm>

#include "server/Economy.h"
#include "server/features/History.h"
#include "server/Products.h"
#include "server/Requests.h"

namespace {
const Goods kBlackHoleGuide = Economy::goods("blackHoleGuide");  // a skin, for finishing the guide
// The game unlocks these when the player wins the first skin.
constexpr int kUnlockedByGame[] = {FunctionId::skinHouse, FunctionId::firstSkin};
constexpr int kWithoutGuide[] = {FunctionId::survival,   FunctionId::pass,       FunctionId::pipe,
                                 FunctionId::domination, FunctionId::userCentre, FunctionId::classic};

void setLockState(Call& call, int function, LockState state) {
    call.account.ensure("locks").set(std::to_string(function), int(state));
}

Json lockOf(Call& call, int function) {
    const bool isLocked = lockStateOf(call.account, function) == LockState::locked,
               isShared = call.server.options().unlockSharedModes &&
                          (function == FunctionId::rankedTeams || function == FunctionId::blackHole);
    const std::string hint = isLocked && !isShared ? unlockHint(call.account, function) : "";
    if (isLocked && hint.empty() && !std::ranges::count(kUnlockedByGame, function))
        setLockState(call, function,
                     std::ranges::count(kWithoutGuide, function) ? LockState::open : LockState::unlocked);
    return {{"id", function}, {"state", int(lockStateOf(call.account, function))}, {"desc", hint}, {"unlockType", 1}};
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
Json storeReportedState(Call& call) {
    const int function = int(call.params["moduleId"].integer());
    const auto state = LockState(call.params["status"].integer());
    if (state <= lockStateOf(call.account, function) || state > LockState::open) return ok();
    if (!isUnlocked(call.account, function) && !std::ranges::count(kUnlockedByGame, function)) return ok();
    setLockState(call, function, state);
    if (state != LockState::open || function != FunctionId::blackHole || call.account["blackHoleGuided"].flag())
        return ok();
    call.account.set("blackHoleGuided", true);
    return ok(reward(call, kBlackHoleGuide));
}

Feature locks("locks", [](Handlers& on) {
    on.newAccount([](Json& account) {
        Json& states = account.ensure("locks");
        for (const auto& [id, matches] : Economy::at("locks").members()) states.set(id, int(LockState::locked));
        for (int id : kUnlockedByGame) states.set(std::to_string(id), int(LockState::locked));
    });
    on.link("guide_unlock_status", lockStates);
    on.link("guide_set_status", storeReportedState);
    on.userInfo("unlock_info", unlockInfo);
    on.userInfo("guideBlackHoleReward", [](Call&) { return itemsOf({.props = kBlackHoleGuide.props}); });
});
}  // namespace

LockState lockStateOf(const Json& account, int function) {
    return LockState(account["locks"][std::to_string(function)].integer(int(LockState::open)));
}

std::string unlockHint(const Json& account, int function) {
    const int64_t days = std::max<int64_t>(1, loginDaysOf(account));
    const bool tomorrow = days == 1 && Economy::at("notOnDay1").contains(function);
    const int64_t logins = tomorrow ? days : days - 1;  // with tomorrow's login, if the function opens then
    const int64_t steps = matchCountOf(account) + logins * Economy::amount("locksPerLogin");
    const int64_t left = Economy::at("locks")[std::to_string(function)].integer() - steps;
    if (left > 0) return "再玩" + std::to_string(left) + (tomorrow ? "局，明天解锁" : "局解锁");
    return tomorrow ? "明天就能解锁" : "";
}

bool isUnlocked(const Json& account, int function) {
    return lockStateOf(account, function) != LockState::locked || unlockHint(account, function).empty();
}
