// The farm's state: how it begins, and the four amounts that tell who changes them.

#include "src/screens/pig/PigData.h"

#include <algorithm>

#include "engine/base/Whole.h"
#include "engine/scene/Events.h"
#include "src/base/texts/Text.h"
#include "src/screens/pig/PigTool.h"

namespace {
std::vector<int> grades(const Json& text) {
    std::vector<int> all;
    for (const auto& piece : AM::splitStrI(text.text())) all.push_back(int(piece.value_or(0)));
    return all;
}
std::vector<int> withoutZeros(std::vector<int> all) {
    std::erase(all, 0);
    return all;
}

// Of a boost: how long it still runs, and whether this has begun it.
template <class Boost>
void grant(Boost& boost, bool& runs, const char* event, bool on, int64_t seconds, bool add) {
    const int64_t added = on && add ? seconds : 0;
    runs = on;
    boost.leftTime = !on ? 0 : add ? boost.leftTime + seconds : seconds;
    Events::dispatch(event, Json{{"addTime", added}, {"newGet", boost.leftTime == added}});
}

std::shared_ptr<void> hold(int64_t& held, int64_t count) {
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
      matchTrigerLvUpRange(withoutZeros(grades(row["matchTrigerLvUpRange"]))),
      buyFoodRange(withoutZeros(grades(row["buyFoodRange"]))),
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
      storeCanBuyFoodUseFoodValue(grades(row["storeCanBuyFoodUseFoodValue"])),
      BuyFoodCostFoodValue(grades(row["BuyFoodCostFoodValue"])) {}

namespace PigData {
void init() {
    homePanel = nullptr;
    inHome = false;
    leaveHome = true;
    pigInfoData = {};
    clearData();
}

void clearData() {
    stopTick();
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
    featureUnlockData = {{GetFoodMoney, {.level = 6, .showPop = true}},
                         {LunPan, {.level = 5, .showPop = true}},
                         {Tujian, {.level = 4, .showPop = true}},
                         {SuperBox, {.level = 4, .showPop = false}}};
}

void setMoney(int64_t count, bool add) {
    money = add ? Whole::clampedSum(money, count) : count;
    Events::dispatch(TM::UPDATE_PIG_MONEY, Json{{"addSatate", add && count > 0}, {"count", count}});
}

void setFoodMoney(int64_t count, bool add, bool noAnimi) {
    foodMoney = add ? Whole::clampedSum(foodMoney, count) : count;
    if (add && count > 0 && !noAnimi) PigTool::playFoodMoneyAnimi();
    Events::dispatch(TM::UPDATE_PIG_FOOD_MONEY, add);
}

std::shared_ptr<void> holdFoodMoney(int64_t count) { return hold(heldFoodMoney, count); }
std::shared_ptr<void> holdGrant(const std::string& what, int64_t count) { return hold(unshownGrants[what], count); }

void setSpeedUp(bool on, int64_t seconds, bool add) {
    grant(speedUpData, speedUpData.isInSpeedUp, TM::UPDATE_PIG_SPEED_UP, on, seconds, add);
}

void setAutoHc(bool on, int64_t seconds, bool add) {
    grant(autoHcData, autoHcData.isInAutoHc, TM::UPDATE_PIG_AUTO_HC, on, seconds, add);
}
}  // namespace PigData
