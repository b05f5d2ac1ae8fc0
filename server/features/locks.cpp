// The function locks, and what the black-hole guide earns. A fresh account of this server may play everything; `account
// locks.2 0` locks the team mode.

#include "server/features/UserInfo.h"
#include "server/Money.h"
#include "server/Requests.h"

namespace {
constexpr int kOpen = 4, kBlackHole = 27, kBlackHoleSkin = 17;
constexpr const char* kHowTo = "再玩几局无尽模式即可解锁";

Json lockOf(const std::string& id, const Json& state) {
    return {{"id", std::atoi(id.c_str())}, {"state", state}, {"desc", kHowTo}, {"unlockType", 1}};
}

Json unlockInfo(Call& call) {
    Json list = Json::list();
    for (const auto& [id, state] : call.account["locks"].members()) list.push(lockOf(id, state));
    return {{"totalUnlock", list.empty()}, {"unlockList", list}};
}

Json asked(Call& call) {
    Json list = Json::list();
    std::istringstream ids(call.params["moduleIds"].text());
    for (std::string id; std::getline(ids, id, ',');)
        list.push(lockOf(id, call.account["locks"][id].integer(kOpen)));
    return ok({{"unlockList", list}});
}

// The black-hole guide is rewarded once, at its end.
Json moved(Call& call) {
    const std::string id = std::to_string(call.params["moduleId"].integer());
    const int64_t state = call.params["status"].integer();
    const bool ends = state == kOpen && call.account["locks"][id].integer(kOpen) != kOpen;
    call.account.put("locks").set(id, state);
    if (!ends || id != std::to_string(kBlackHole)) return ok();
    giveSkin(call.account, kBlackHoleSkin);
    return ok(reward(call, {.gold = 1000, .diamonds = 20, .props = {{kBlackHoleSkin, 1}}}));
}

UserInfoPart parts[] = {
    {"unlock_info", unlockInfo},
    {"guideBlackHoleReward",
     [](Call&) {
         return Json::list({{{"id", kBlackHoleSkin}, {"num", 1}}});
     }},
};

Feature locks("locks", [](Replies& on) {
    on.newAccount([](Json& account) { account.set("locks", Json::object()); });
    on.link("guide_unlock_status", asked);
    on.link("guide_set_status", moved);
});
}  // namespace
