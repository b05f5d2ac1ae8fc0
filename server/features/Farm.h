#pragma once
// The food farm, as its screens share it. What a dish earns and costs and what a level brings stand in the game's own
// table, foodSundry; what the farm gives a day in "farm" of economy.json.
//
// `account.farm`: level, gold, foodValue, site [12 grades], step (of the guide), today {counts by name} ...

#include "server/LocalServer.h"

Json& farmOf(Call& call);                                 // up to date: a new day has begun its counts anew
const Json& dishRow(int64_t grade);                       // absent beyond the last
int64_t farmEarnings(const Json& farm, int64_t seconds);  // what its dishes earn in that time
void grantSpeedUp(Json& farm, int64_t seconds);
void grantGold(Json& farm, int64_t gold);
Json grantBoxes(Json& farm, int64_t grade, int64_t count);  // for the buy button. Gives what the answer says of them
void addFoodValue(Call& call, int64_t more);
bool payFoodValue(Call& call, int64_t price);  // false: there is too little, and nothing is taken

// The day's tasks by their number: those that the farm counts itself, and those that the game reports. Of adverts it reports those
// for which nothing is granted here.
enum FarmTask : int {
    finishTasks = 1,
    enterFarm,
    mergeDishes,
    buyDishes,
    turnWheel,
    speedUps,
    mergeAll,
    watchAds,
    endlessLength
};
void countFarmTask(Call& call, int task, int64_t times = 1);
int64_t farmTaskProgress(Call& call, int task);
int64_t farmTaskTarget(int task);                // (farmOrders.cpp)
int64_t unclaimedOrderValue(const Json& today);  // the food value of those that were finished on that day

// A link of the farm: it says that the event is over, once it is.
void farmLink(const Handlers& on, const char* link, Json (*answer)(Call& call));

// What the farm's own replies tell besides the state: "handbook", "daily_task_tips".
struct FarmPart {
    FarmPart(const char* field, Json (*value)(Call& call));
};
