// The function locks, and what the black-hole guide earns. A fresh account of this server may play everything; `account
// locks.2 0` locks the team mode.

#include "server/features/UserInfo.h"
#include "server/Money.h"
#include "server/Requests.h"

namespace {
constexpr int kOpen = 4, kBlackHole = 27, kBlackHoleSkin = 17;
constexpr const char* kHowTo = "再玩几局无尽模式即可解锁";

ordered lockOf(const std::string& id, const ordered& state) {
    return {{"id", std::atoi(id.c_str())}, {"state", state}, {"desc", kHowTo}, {"unlockType", 1}};
}

ordered unlockInfo(Call& call) {
    ordered list = ordered::array();
    for (const auto& [id, state] : call.account["locks"].items()) list.push_back(lockOf(id, state));
    return {{"totalUnlock", list.empty()}, {"unlockList", list}};
}

ordered asked(Call& call) {
    ordered list = ordered::array();
    std::istringstream ids(textOf(call.params, "moduleIds"));
    for (std::string id; std::getline(ids, id, ',');)
        list.push_back(lockOf(id, call.account["locks"].value(id, kOpen)));
    return ok({{"unlockList", list}});
}

// The black-hole guide is rewarded once, at its end.
ordered moved(Call& call) {
    const std::string id = std::to_string(numberOf(call.params, "moduleId"));
    const int64_t state = numberOf(call.params, "status");
    const bool ends = state == kOpen && call.account["locks"].value(id, kOpen) != kOpen;
    call.account["locks"][id] = state;
    if (!ends || id != std::to_string(kBlackHole)) return ok();
    giveSkin(call.account, kBlackHoleSkin);
    return ok(reward(call, {.gold = 1000, .diamonds = 20, .props = {{kBlackHoleSkin, 1}}}));
}

UserInfoPart parts[] = {
    {"unlock_info", unlockInfo},
    {"guideBlackHoleReward",
     [](Call&) {
         return ordered{{{"id", kBlackHoleSkin}, {"num", 1}}};
     }},
};

Feature locks("locks", [](Replies& on) {
    on.newAccount([](ordered& account) { account["locks"] = ordered::object(); });
    on.link("guide_unlock_status", asked);
    on.link("guide_set_status", moved);
});
}  // namespace
