// The farm's daily tasks, called orders in the game. Each pays food value, and the same again for an ad. The first one
// asks the player to finish a number of others.

#include <algorithm>

#include "server/Economy.h"
#include "server/features/EventHelpers.h"
#include "server/features/Farm.h"
#include "server/features/History.h"

namespace {
constexpr int kNotDue = 2;

// Returns how much of an order the player has done. `today`: the farm's counters of the day.
int64_t progressOf(const Json& today, const Json& order);

RewardState stateOf(const Json& today, const Json& order) {
    const bool paid = today["paid"][order["id"].text()].integer() > 0;
    return rewardState(paid, progressOf(today, order) >= order["need"].integer());
}

int64_t progressOf(const Json& today, const Json& order) {
    if (order["id"] != finishTasks) return today["tasks"][order["id"].text()].integer();
    return std::ranges::count_if(Economy::at("farm.orders"), [&](const Json& other) {
        return other["id"] != finishTasks && stateOf(today, other) != unmet;
    });
}

// Lists the task that counts the others first, then claimable, open and claimed tasks.
Json list(Call& call) {
    const Json& orders = Economy::at("farm.orders");
    std::vector<Json> sorted(orders.begin(), orders.end());
    std::ranges::stable_sort(sorted, {}, [&](const Json& order) {
        if (order["id"] == finishTasks) return -1;
        const RewardState state = stateOf(farmOf(call)["today"], order);
        if (state == claimable) return 0;
        return state == unmet ? 1 : 2;
    });
    Json rows = Json::list();
    for (const Json& order : sorted)
        rows.push({{"id", order["id"]},
                   {"key", order["key"]},
                   {"taskDesc", order["text"]},
                   {"foodValueReward", order["value"]},
                   {"complete", std::min(progressOf(farmOf(call)["today"], order), order["need"].integer())},
                   {"need", order["need"]},
                   {"state", stateOf(farmOf(call)["today"], order)}});
    return ok({{"taskList", rows}});
}

Json claim(Call& call) {
    const Json& orders = Economy::at("farm.orders");
    const auto order = std::ranges::find(orders, call.params["id"], [](const Json& row) { return row["id"]; });
    if (order == orders.end()) return refused(kNotDue, "没有这张订单");
    const std::string id = (*order)["id"].text();
    const int64_t timesPaid = farmOf(call)["today"]["paid"][id].integer();
    const bool isForAd = call.params["type"].integer() == 2;
    if (isForAd ? timesPaid != 1 : stateOf(farmOf(call)["today"], *order) != claimable)
        return refused(kNotDue, timesPaid ? "奖励已领取" : "这张订单还没做完");
    farmOf(call).ensure("today").ensure("paid").set(id, timesPaid + 1);
    if (isForAd) countFarmTask(call, watchAds);
    addFoodValue(call, (*order)["value"].integer());
    return ok({{"foodValue", (*order)["value"]}});
}

Json anyToClaim(Call& call) {
    return std::ranges::any_of(Economy::at("farm.orders"),
                               [&](const Json& order) { return stateOf(farmOf(call)["today"], order) == claimable; });
}

// Counts the length of the longest endless match of the day.
void countLongestMatch(Call& call, const MatchResult& match) {
    if (match.mode != arena::endless) return;
    const int64_t best = farmTaskProgress(call, endlessLength);
    if (match.length > best) countFarmTask(call, endlessLength, match.length - best);
}
Feature orders("farmOrders", [](Handlers& on) {
    farmLink(on, "pig_task", list);
    farmLink(on, "pig_task_reward", claim);
    on.farm("daily_task_tips", anyToClaim);
    on.match(countLongestMatch);
});
}  // namespace

int64_t unclaimedOrderValue(const Json& today) {
    int64_t value = 0;
    for (const Json& order : Economy::at("farm.orders"))
        if (stateOf(today, order) == claimable) value += order["value"].integer();
    return value;
}

int64_t farmTaskTarget(int task) {
    const Json& orders = Economy::at("farm.orders");
    const auto order = std::ranges::find(orders, Json(task), [](const Json& row) { return row["id"]; });
    return order == orders.end() ? 0 : (*order)["need"].integer();
}
