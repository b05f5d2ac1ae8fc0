/*
 * Keeps each account's dress value with the level derived from it, and reports how a gain has
 * changed level and rank. `addDressValue` also adds each gain to `dressUntold`. `takeDressGain`
 * empties that counter and hands the sum to `dressInfo`, which finds the state before the gain by
 * subtraction.
 */
#include "server/Dress.h"

#include <algorithm>

#include "server/Players.h"

namespace {
constexpr int64_t kPointsPerLevel = 100;
constexpr size_t kPlayersBelow = 4;  // players to show below the caller

// 250 points are level 2. Fewer than 100 points are still level 1, and 30000 or more stay at level
// 300.
int64_t levelOf(int64_t value) { return std::clamp<int64_t>(value / kPointsPerLevel, 1, kTopDressLevel); }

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
    const Standings board = standings(call.server, "dress");
    // Counts the other players with more than this many points.
    auto countAhead = [&](int64_t points) { return board.countAbove(points) - (value > points); };

    const int64_t rank = countAhead(value) + 1;
    Json near = Json::list({publicDataOf(call.server, call.accid)});
    // `rank - 1` is the index of the first player who isn't ahead, so players who tie with the
    // caller are listed too.
    for (int64_t i = rank - 1; i < board.size() && near.size() <= kPlayersBelow; ++i)
        if (board[i].accid != call.accid) near.push(publicDataOf(call.server, board[i].accid));
    for (int i = 0; i < int(near.size()); ++i) near.item(i).set("rank", rank + i);
    // `upgradeNeed` is a total, not a remainder: 300 at 250 points, and 200 at 50 points.
    return {
        {"add_dress", gained},
        {"dress_val", value},
        {"upgradeNeed",
         levelOf(value) < kTopDressLevel ? (std::max<int64_t>(1, value / kPointsPerLevel) + 1) * kPointsPerLevel : 0},
        {"dress_lv", levelOf(value)},
        {"ori_dress_lv", levelOf(before)},
        {"now_rank", rank},
        {"ori_rank", countAhead(before) + 1},
        {"near_rank", near}};
}

Json takeDressGain(Call& call) {
    const int64_t gained = call.account["dressUntold"].integer();
    call.account.set("dressUntold", 0);
    return gained > 0 ? dressInfo(call, gained) : Json();
}
