// The farm's initial state, and the functions that change amounts and boosts and dispatch their events.

#include "src/screens/pig/PigData.h"

#include <algorithm>

#include "engine/base/Whole.h"
#include "engine/scene/Events.h"
#include "src/base/texts/Text.h"
#include "src/screens/pig/PigTool.h"

namespace {
// A part that isn't a number becomes 0 and keeps its place: 3, an unreadable part and 5 give {3,
// 0, 5}. The lists of grades and prices for food value belong together by position, so no entry
// may drop out.
std::vector<int> parseNumbers(const Json& text) {
    std::vector<int> numbers;
    for (const auto& number : AM::splitStrI(text.text())) numbers.push_back(int(number.value_or(0)));
    return numbers;
}
// For lists of grades without a partner list, where positions don't matter. Here 0 would stand for
// a dish that doesn't exist.
std::vector<int> withoutZeros(std::vector<int> numbers) {
    std::erase(numbers, 0);
    return numbers;
}

// Starts, extends or ends a boost.
template <class Boost>
void setBoost(Boost& boost, bool& isRunning, const char* event, bool on, int64_t seconds, bool add) {
    const int64_t added = on && add ? seconds : 0;
    isRunning = on;
    if (!on) boost.leftTime = 0;
    else boost.leftTime = add ? boost.leftTime + seconds : seconds;
    // Dispatched last, so that listeners find the new state. When time is added, `newGet` is true
    // if none was left before: 0 + 60 equals the 60 added, but 30 + 60 doesn't.
    Events::dispatch(event, Json{{"addTime", added}, {"newGet", boost.leftTime == added}});
}

// Adds `count` while the returned object exists.
std::shared_ptr<void> hold(int64_t& held, int64_t count) {
    // The pointer is null, but it still owns its deleter, which runs when the last copy is gone.
    // Don't test the result for null: it looks empty while it holds. `held` is kept by reference
    // and must outlive all copies.
    held += count;
    return {nullptr, [&held, count](std::nullptr_t) { held -= count; }};
}
}  // namespace

namespace GD {
Table<FoodSundry> foodSundry{""};
}

FoodSundry::FoodSundry(const Json& row, int64_t id)
    : id(id),
      name(row["name"].text()),
      cuisineType(int(row["cuisineType"].integer())),
      getCoinSpeed(row["getCoinSpeed"].integer()),
      salePrice(row["salePrice"].integer()),
      buyPrice(row["buyPrice"].integer()),
      unlockReward(row["unlockReward"].integer()),
      addCoefficient(int(row["addCoefficient"].integer())),
      matchTrigerLvUpRange(withoutZeros(parseNumbers(row["matchTrigerLvUpRange"]))),
      buyFoodRange(withoutZeros(parseNumbers(row["buyFoodRange"]))),
      maxLvFoodRefreshTimes(int(row["maxLvFoodRefreshTimes"].integer())),
      matchTimesTrigerLvUp(int(row["matchTimesTrigerLvUp"].integer())),
      TrigerLvUpMaxNum(int(row["TrigerLvUpMaxNum"].integer())),
      buyTimesTrigerLvUp(int(row["buyTimesTrigerLvUp"].integer())),
      TrigerLvUpFinalLV(int(row["TrigerLvUpFinalLV"].integer())),
      juniorBoxDropCd(int(row["juniorBoxDropCd"].integer())),
      higherBoxDropCd(int(row["higherBoxDropCd"].integer())),
      foodValueDropCd(int(row["foodValueDropCd"].integer())),
      juniorBoxOpenFood(int(row["juniorBoxOpenFood"].integer())),
      higherBoxOpenFood(int(row["higherBoxOpenFood"].integer())),
      higherBoxOpenjuniorBox(int(row["higherBoxOpenjuniorBox"].integer())),
      mediumBoxOpenFood(int(row["mediumBoxOpenFood"].integer())),
      storeCanBuyFoodMaxLv(int(row["storeCanBuyFoodMaxLv"].integer())),
      storeCanGetFoodByWatchVideo(int(row["storeCanGetFoodByWatchVideo"].integer())),
      watchVideoGetFoodValue(int(row["watchVideoGetFoodValue"].integer())),
      storeCanBuyFoodUseFoodValue(parseNumbers(row["storeCanBuyFoodUseFoodValue"])),
      BuyFoodCostFoodValue(parseNumbers(row["BuyFoodCostFoodValue"])) {}

namespace PigData {
// Also forgets the board and the server's record, which `clearData` leaves alone.
void init() {
    homePanel = nullptr;
    inHome = false;
    leaveHome = true;
    pigInfoData = {};
    clearData();
}

// Leaves `heldFoodMoney` and `unshownGrants` as they are. Objects from `hold` may still exist and
// subtract their count later: after a reset to 0, releasing 50 would give -50.
void clearData() {
    // First, so that the timer doesn't add income to the emptied farm.
    stopTick();
    // The number of rows serves as the best grade, so the table must be loaded before this call.
    maxGrade = int(GD::foodSundry.size());
    maxCurGrade = 1;
    money = foodMoney = levelStartTime = levelTime = outputPerSecond = 0;
    curGuideStep = tickTimes = 0;
    guideIsOver = false;
    pigDatas = {};
    hcData = {};
    homeBuyData = {};
    allBuyData = {};
    speedUpData = {};
    autoHcData = {};
    offlineData = {};
    boxData = {};
    taskData = {};
    dataSyncMaxTime = 120;
    // Replaces the whole map, so all features are locked again until their `state` is set.
    featureUnlockData = {{GetFoodMoney, {.level = 6, .showPop = true}},
                         {LunPan, {.level = 5, .showPop = true}},
                         {Tujian, {.level = 4, .showPop = true}},
                         {SuperBox, {.level = 4, .showPop = false}}};
}

void setMoney(int64_t count, bool add) {
    // With `add`, `count` is a change, negative for a payment; without it, the new balance. The
    // event passes it on unchanged, and `addSatate` is true only for a gain: -100 gives false.
    money = add ? Whole::clampedSum(money, count) : count;
    Events::dispatch(TM::UPDATE_PIG_MONEY, Json{{"addSatate", add && count > 0}, {"count", count}});
}

void setFoodMoney(int64_t count, bool add, bool noAnimi) {
    foodMoney = add ? Whole::clampedSum(foodMoney, count) : count;
    if (add && count > 0 && !noAnimi) PigTool::playFoodMoneyAnimi();
    // Sends `add` itself, so a payment made with `add` also dispatches true. `noAnimi` suppresses
    // only the animation, not the event.
    Events::dispatch(TM::UPDATE_PIG_FOOD_MONEY, add);
}

std::shared_ptr<void> holdFoodMoney(int64_t count) { return hold(heldFoodMoney, count); }
// `[]` creates a missing entry with 0. The reference that `hold` keeps stays valid when other keys
// are added to the map, but erasing this entry would break it.
std::shared_ptr<void> holdGrant(const std::string& key, int64_t count) { return hold(unshownGrants[key], count); }

void setSpeedUp(bool on, int64_t seconds, bool add) {
    // The flag is passed separately because it has a different name in each boost's struct.
    setBoost(speedUpData, speedUpData.isInSpeedUp, TM::UPDATE_PIG_SPEED_UP, on, seconds, add);
}

void setAutoHc(bool on, int64_t seconds, bool add) {
    setBoost(autoHcData, autoHcData.isInAutoHc, TM::UPDATE_PIG_AUTO_HC, on, seconds, add);
}
}  // namespace PigData
