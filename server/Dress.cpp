#include "server/Dress.h"

#include <algorithm>

#include "server/Players.h"

namespace {
constexpr int64_t kPerLevel = 100;
constexpr size_t kNear = 4;  // players that are shown behind the caller

int64_t levelOf(int64_t value) { return std::clamp<int64_t>(value / kPerLevel, 1, kTopDressLevel); }

Feature dress("dress", [](Handlers& on) { on.newAccount([](Json& account) { account.set("dressUntold", 0); }); });
}  // namespace

void addDressValue(Json& account, int64_t by) {
    Json& user = account.ensure("user");
    const int64_t value = user["dress_val"].integer() + by;
    user.set("dress_val", value);
    user.set("dress_lv", levelOf(value));
    account.addTo("dressUntold", by);
}

Json dressInfo(Call& call, int64_t gained) {
    const int64_t value = call.account["user"]["dress_val"].integer(), before = value - gained;
    const Standings all = standings(call.server, "dress");
    auto ahead = [&](int64_t of) { return all.countAbove(of) - (value > of); };  // of the others

    const int64_t rank = ahead(value) + 1;
    Json near = Json::list({cardOf(call.server, call.accid)});
    for (int64_t i = rank - 1; i < all.size() && near.size() <= kNear; ++i)
        if (all[i].accid != call.accid) near.push(cardOf(call.server, all[i].accid));
    for (int i = 0; i < int(near.size()); ++i) near.item(i).set("rank", rank + i);
    return {{"add_dress", gained},
            {"dress_val", value},
            {"upgradeNeed",
             levelOf(value) < kTopDressLevel ? (std::max<int64_t>(1, value / kPerLevel) + 1) * kPerLevel : 0},
            {"dress_lv", levelOf(value)},
            {"ori_dress_lv", levelOf(before)},
            {"now_rank", rank},
            {"ori_rank", ahead(before) + 1},
            {"near_rank", near}};
}

Json takeDressGain(Call& call) {
    const int64_t gained = call.account["dressUntold"].integer();
    call.account.set("dressUntold", 0);
    return gained > 0 ? dressInfo(call, gained) : Json();
}
