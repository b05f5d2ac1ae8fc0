#pragma once
// Functions that the source files of the food farm share. The table `foodSundry` says what each dish earns and costs,
// and what each level grants. `farm` in economy.json has the limits and rewards of a day.
//
// `account.farm` holds level, gold, foodValue, site (the grades on the 12 plates), step (of the guide), today (counters
// of the day) and more.

#include "server/LocalServer.h"

Json& farmOf(Call& call);                                 // also starts the counters of a new day
const Json& dishRow(int64_t grade);                       // absent if no dish has this grade
int64_t farmEarnings(const Json& farm, int64_t seconds);  // what the dishes on the plates earn in this time
void grantSpeedUp(Json& farm, int64_t seconds);
void grantGold(Json& farm, int64_t gold);
// Adds boxes with dishes of a grade to the buy button. Returns them as the reply lists them.
Json grantBoxes(Json& farm, int64_t grade, int64_t count);
void addFoodValue(Call& call, int64_t value);
bool payFoodValue(Call& call, int64_t price);  // false if there is too little; then nothing is charged

// The tasks of the day, by their number. The server counts most of them itself. The game reports purchases, merged
// dishes, and ads for which the server grants nothing.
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
int64_t farmTaskTarget(int task);
// Returns the food value of all tasks that were finished on that day and not claimed.
int64_t unclaimedOrderValue(const Json& today);

// Registers a link of the farm. After the end of the event, it refuses all requests.
void farmLink(Handlers& on, const char* link, Json (*answer)(Call& call));
