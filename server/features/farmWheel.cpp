// The farm's lucky wheel: some turns a day for food value, the first of the others free, the rest for an advert.

#include <algorithm>

#include "server/Economy.h"
#include "server/features/Farm.h"
#include "server/features/Prizes.h"

namespace {
enum Slot { someFood = 1, muchFood, speed, hourOfGold, dayOfGold, boxes };
enum Way { forFood = 1, forAdvert };
constexpr int kNotDue = 2, kBoxes = 3;
constexpr int64_t kHourSeconds = 3600, kDaySeconds = 24 * kHourSeconds;

int64_t amount(std::string_view path) { return Economy::amount("farm.wheel." + std::string(path)); }
int64_t timesToday(Call& call, const char* what) { return farmOf(call)["today"][what].integer(); }
int64_t freeLeft(Call& call) { return std::max<int64_t>(0, amount("freeADay") - timesToday(call, "freeTurns")); }

Json offer(Call& call) {
    return ok({{"foodTurnNeed", amount("price")},
               {"foodSurTimes", amount("aDay") - timesToday(call, "foodTurns")},
               {"advSurTimes", freeLeft(call) + amount("adsADay") - timesToday(call, "adTurns")},
               {"advTurnType", freeLeft(call) ? 1 : 2}});
}

int draw(Call& call) {
    double left = 100 * nextRandom(call);
    int slot = 0;
    for (const Json& chance : Economy::at("farm.wheel.chances")) {
        ++slot;
        if ((left -= chance.number()) < 0) break;
    }
    return slot;
}

Json turn(Call& call) {
    const bool food = call.params["type"].integer() == forFood;
    const char* counted = food ? "foodTurns" : freeLeft(call) ? "freeTurns" : "adTurns";
    if (!(food || freeLeft(call)) && timesToday(call, counted) >= amount("adsADay"))
        return refused(kNotDue, "今日次数已用完");
    if (food && timesToday(call, counted) >= amount("aDay")) return refused(kNotDue, "今日次数已用完");
    if (food && !payFoodValue(call, amount("price"))) return refused(kNotDue, "美食值不足");
    farmOf(call).ensure("today").addTo(counted, 1);
    countFarmTask(call, turnWheel);
    if (counted == std::string("adTurns")) countFarmTask(call, watchAds);
    const int slot = draw(call);
    const int64_t value = slot == someFood ? amount("someFood") : slot == muchFood ? amount("muchFood") : 0;
    const int64_t time = slot == speed ? amount("speed") : 0;
    addFoodValue(call, value);
    grantSpeedUp(farmOf(call), time);
    // The game reckons the gold by the dishes that stand there now, and tells it with one of its next reports.
    const int64_t seconds = slot == hourOfGold ? kHourSeconds : slot == dayOfGold ? kDaySeconds : 0;
    const int64_t gold = farmEarnings(farmOf(call), seconds);
    grantGold(farmOf(call), gold);
    farmOf(call).addTo("wonSeconds", seconds);
    Json won{{"rewardId", slot}, {"foodValue", value}, {"spendTime", time}, {"golds", gold}};
    if (slot == boxes) {  // the game serves them at once
        Json& farm = farmOf(call);
        won.set("boxs", grantBoxes(farm, dishRow(farm["level"].integer(1))["juniorBoxOpenFood"].integer(), kBoxes));
    }
    return ok(won);
}

Feature wheel("farmWheel", [](Handlers& on) {
    farmLink(on, "fine_food_lottery", offer);
    farmLink(on, "fine_food_turn", turn);
});
}  // namespace
