// The farm's lucky wheel. Each day has some turns for food value, a free one, and some for ads.

#include <algorithm>

#include "server/Economy.h"
#include "server/features/Farm.h"
#include "server/features/Prizes.h"

namespace {
// Runs a turn in a fixed order: choose the kind of turn, check its limit, take the payment, count
// the turn, draw a slot and grant its prize. The offer and the turn read the same counters in the
// farm's record of the day. The values of `Slot` are positions in the table of chances, so both
// must keep the same order.
enum Slot { someFood = 1, muchFood, speed, hourOfGold, dayOfGold, boxes };
enum Payment { byFoodValue = 1, byAd };
constexpr int kRefused = 2, kBoxes = 3;
constexpr int64_t kHourSeconds = 3600, kDaySeconds = 24 * kHourSeconds;

int64_t amount(std::string_view path) { return Economy::amount("farm.wheel." + std::string(path)); }
int64_t timesToday(Call& call, const char* counter) { return farmOf(call)["today"][counter].integer(); }
// Stays at 0 if the allowance drops below the turns already used, since a negative number would
// reduce the ad turns in `offer`.
int64_t freeLeft(Call& call) { return std::max<int64_t>(0, amount("freeADay") - timesToday(call, "freeTurns")); }

// Free and ad turns are reported as one number. With 1 free and 5 ad turns unused, the game gets 6
// and type 1, and after the free turn 5 and type 2.
Json offer(Call& call) {
    return ok({{"foodTurnNeed", amount("price")},
               {"foodSurTimes", amount("aDay") - timesToday(call, "foodTurns")},
               {"advSurTimes", freeLeft(call) + amount("adsADay") - timesToday(call, "adTurns")},
               {"advTurnType", freeLeft(call) ? 1 : 2}});
}

// Subtracts the chances in percent until the rest is negative. With chances of 40, 30 and 30, a
// rest of 55 becomes 15, then -15, which gives slot 2. If the chances add up to less than the
// rest, the last slot wins.
int draw(Call& call) {
    double rest = 100 * nextRandom(call);
    int slot = 0;
    for (const Json& chance : Economy::at("farm.wheel.chances")) {
        ++slot;
        if ((rest -= chance.number()) < 0) break;
    }
    return slot;
}

Json turn(Call& call) {
    const bool forFoodValue = call.params["type"].integer() == byFoodValue;
    // The request only tells whether food value pays. Otherwise the free turns are used up before
    // a turn counts as one for an ad.
    const bool isFree = !forFoodValue && freeLeft(call) > 0, isForAd = !forFoodValue && !isFree;
    const char* counter = "foodTurns";
    if (isFree) counter = "freeTurns";
    if (isForAd) counter = "adTurns";
    if (isForAd && timesToday(call, counter) >= amount("adsADay")) return refused(kRefused, "今日次数已用完");
    if (forFoodValue && timesToday(call, counter) >= amount("aDay")) return refused(kRefused, "今日次数已用完");
    // Comes after the limits, so a refused turn costs nothing.
    if (forFoodValue && !payFoodValue(call, amount("price"))) return refused(kRefused, "美食值不足");
    farmOf(call).ensure("today").addTo(counter, 1);
    countFarmTask(call, turnWheel);
    if (isForAd) countFarmTask(call, watchAds);
    const int slot = draw(call);
    // Only the drawn slot changes its amount. The others stay 0 through the grants below.
    int64_t foodValue = 0, speedUpSeconds = 0, goldSeconds = 0;
    if (slot == someFood) foodValue = amount("someFood");
    if (slot == muchFood) foodValue = amount("muchFood");
    if (slot == speed) speedUpSeconds = amount("speed");
    if (slot == hourOfGold) goldSeconds = kHourSeconds;
    if (slot == dayOfGold) goldSeconds = kDaySeconds;
    addFoodValue(call, foodValue);
    grantSpeedUp(farmOf(call), speedUpSeconds);
    // The game calculates the gold of its current table itself, and one of its next reports contains it.
    const int64_t gold = farmEarnings(farmOf(call), goldSeconds);
    grantGold(farmOf(call), gold);
    farmOf(call).addTo("wonSeconds", goldSeconds);
    Json won{{"rewardId", slot}, {"foodValue", foodValue}, {"spendTime", speedUpSeconds}, {"golds", gold}};
    if (slot == boxes) {  // the game opens them at once
        Json& farm = farmOf(call);
        // The food in the boxes depends on the farm's current level.
        won.set("boxs", grantBoxes(farm, dishRow(farm["level"].integer(1))["juniorBoxOpenFood"].integer(), kBoxes));
    }
    return ok(won);
}

Feature wheel("farmWheel", [](Handlers& on) {
    farmLink(on, "fine_food_lottery", offer);
    farmLink(on, "fine_food_turn", turn);
});
}  // namespace
