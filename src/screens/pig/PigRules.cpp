// The farm's rules: income, levels, prices, offers and boxes. No function here sends a request.

#include <algorithm>
#include <cmath>
#include <numeric>

#include "engine/base/Clock.h"
#include "engine/base/Whole.h"
#include "engine/scene/Events.h"
#include "src/base/hub/MainScene.h"
#include "src/player/clock/GameDay.h"
#include "src/player/User.h"
#include "src/screens/pig/PigData.h"

namespace PigData {
namespace {
// Keeps the farm's state in the shared variables of `PigData` and derives income, level, offers
// and prices from them and from the table of dishes. Most limits come from `levelRules()`, the
// table row of the best grade so far, so they change as soon as `maxCurGrade` does. `initData`
// needs a filled table and board, and starts the timer that calls `calculateTimeOffset`. A dish
// placed with `updateItemData` updates the income and, at a new level, the ranges and the offer.
// The screens learn of changes through events.
constexpr int kSecondsPerPayout = 3;  // during a speed-up, the same amount is paid each second
// Added before a price is rounded down: 1.13 times 100 is 113, but gives 112.99...
constexpr double kRoundingTolerance = 1e-6;

int tickTimer = 0;  // the timer's id on the root view, or 0

bool isIn(const std::vector<int>& range, int grade) { return std::ranges::find(range, grade) != range.end(); }

// Adds one to `count`. Returns true when it reaches `needed`, and then starts again from 0.
bool countUpTo(int& count, int needed) {
    if (count < needed && ++count < needed) return false;
    count = 0;
    return true;
}

int randomOfferIndex() { return Random::between(0, std::max(1, int(homeBuyData.freeLevelUpRange.size())) - 1); }
// An index chosen for a longer range stays usable: index 4 in a range of three gives the last
// entry. An empty range gives grade 1.
int offeredGrade(int index) {
    const auto& range = homeBuyData.freeLevelUpRange;
    return range.empty() ? 1 : range[std::min(size_t(index), range.size() - 1)];
}

// Returns true if the pause has ended just now.
bool endCooldown(bool& ready, int64_t until) {
    if (ready || PD::secondsUntil(until) > 0) return false;
    ready = true;
    return true;
}
}  // namespace

// Never fails: a grade without a row gets an empty one. Don't keep the reference across a change
// of `maxCurGrade`, because it would still show the old level's row.
const FoodSundry& levelRules() {
    static const FoodSundry none{{}, 0};
    const FoodSundry* row = GD::foodSundry[maxCurGrade];
    return row ? *row : none;
}

void initData() {
    initCurentRange();
    calculateOutputPerSecond();
    checkTick();
}

// --- Time

// The timer is on the root view, so that it continues when the board replaces the loading screen.
void checkTick() {
    // A second call must not leave two timers running, which would pay the income twice.
    stopTick();
    goldCountedUntil = PD::getServerTime_Sec();
    if (MainScene::root()) tickTimer = MainScene::root()->every(outputUnitTime, [](double) { calculateTimeOffset(1); });
}

// The cleared id also switches off `calculateTimeOffset`, which returns at once without a timer.
void stopTick() {
    if (tickTimer && MainScene::root()) MainScene::root()->cancel(tickTimer);
    tickTimer = 0;
}

void calculateTimeOffset(double seconds) {
    if (!tickTimer) return;
    goldCountedUntil = PD::getServerTime_Sec();
    const auto wholeSeconds = int64_t(seconds);
    if (outputPerSecond > 0) {
        // With 10 gold per second, `gold` is 30 on each tick of one second. Normally it is paid on
        // every third tick, which makes 10 per second; during a speed-up it is paid on every tick,
        // which makes 30.
        const int64_t gold = goldIn(kSecondsPerPayout * wholeSeconds);
        ++tickTimes;
        // A speed-up runs down only while the player is at home and the farm earns something.
        // Otherwise its remaining time is kept.
        if (inHome && speedUpData.isInSpeedUp) {
            setMoney(gold, true);
            tickTimes = 0;
            speedUpData.leftTime -= wholeSeconds;
            if (speedUpData.leftTime <= 0) setSpeedUp(false);
        } else if (tickTimes >= kSecondsPerPayout) {
            setMoney(gold, true);
            tickTimes = 0;
        }
    }
    if (inHome && !leaveHome && autoHcData.isInAutoHc) {
        if (autoHcData.leftTime > wholeSeconds) autoHcData.leftTime -= wholeSeconds;
        else setAutoHc(false);
    }
    if (endCooldown(allBuyData.buyByAdEnable, allBuyData.buyByAdCDTime)) Events::dispatch(TM::UPDATE_PIG_AD_BUY_ENABLE);
    if (endCooldown(allBuyData.freeGetFoodMoneyEnable, allBuyData.freeGetFoodMoneyCDTime))
        Events::dispatch(TM::UPDATE_PIG_FREE_GET_FOODMONEY);
}

// Adds up the whole board anew, so it must run after any change to a cell. Empty cells and grades
// without a row add nothing.
void calculateOutputPerSecond() {
    outputPerSecond = 0;
    for (const Cell& cell : pigDatas)
        if (const FoodSundry* food = cell.grade > 0 ? GD::foodSundry[cell.grade] : nullptr)
            outputPerSecond += food->getCoinSpeed;
    Events::dispatch(TM::UPDATE_PIG_TICK_PER_SECOND);
}

int64_t goldIn(int64_t seconds) { return Whole::clampedProduct(outputPerSecond, seconds); }

// --- Dishes and the level

void initCurentRange() {
    // The ranges are copied from the current level's row, so `maxCurGrade` must be set first.
    // `levelTime` becomes the seconds since the previous call; the first call only starts the
    // clock.
    hcData.freeLevelUpRange = levelRules().matchTrigerLvUpRange;
    homeBuyData.freeLevelUpRange = levelRules().buyFoodRange;
    const int64_t now = Clock::seconds();
    if (levelStartTime != 0) levelTime = now - levelStartTime;
    levelStartTime = now;
}

// Cells count from 1, and other indexes are ignored, including the -1 of `getAvaliableIndex`.
void updateItemData(int index, int grade, bool withAnimi, int realGrade) {
    if (index < 1 || index > maxCount) return;
    Cell& cell = pigDatas[size_t(index)];
    cell.grade = std::min(grade, maxGrade);
    cell.realGrade = realGrade;
    const bool isNewLevel = cell.grade > maxCurGrade;
    if (isNewLevel) {
        maxCurGrade = cell.grade;
        initCurentRange();
        // A new level first offers the highest grade of its range. The random index chosen below
        // is for the purchases after that.
        homeBuyData.staticLevel = offeredGrade(int(homeBuyData.freeLevelUpRange.size()) - 1);
        homeBuyData.staticLeftTimes = levelRules().maxLvFoodRefreshTimes;
        homeBuyData.buyLevelIndex = randomOfferIndex();
    }
    // The income is up to date before any listener runs, and the dish is announced before the
    // level.
    calculateOutputPerSecond();
    Events::dispatch(TM::UPDATE_PIG_UPDATE_FOOD, Json{{"index", index}, {"withAnimi", withAnimi}});
    if (isNewLevel) Events::dispatch(TM::UPDATE_PIG_LEVEL_UP);
}

// Dishes are weighed so that two of one grade equal one of the next. At best grade 5, dishes of 4,
// 4 and 3 weigh 8 + 8 + 4 = 20 of 32, which is 0.625 and is rounded down to 0.62. The result isn't
// limited to 1.
double getExpProgress() {
    double sum = 0;
    for (const Cell& cell : pigDatas)
        if (cell.grade > 0) sum += std::exp2(cell.grade - 1);
    return std::floor(sum / std::exp2(maxCurGrade) * 100) / 100;
}

int getAvaliableIndex() {
    for (int index = 1; index <= maxCount; ++index)
        if (pigDatas[size_t(index)].grade == 0 && pigDatas[size_t(index)].status == isFree) return index;
    return -1;
}

// --- Buying

void offerRandomDish() {
    homeBuyData.staticLeftTimes = 0;
    homeBuyData.buyLevelIndex = randomOfferIndex();
    homeBuyData.staticLevel = offeredGrade(homeBuyData.buyLevelIndex);
}

// Moves the offer on after a purchase. A waiting box is used up first and leaves the offer as it
// is. With `staticLeftTimes` 2, the next two purchases both lead to the grade at `buyLevelIndex`;
// after that, each one draws a new random grade.
void buyFood() {
    if (const int box = getMaxLevelDropBox(); box > 0) return addDropBox(box, -1);
    if (homeBuyData.staticLeftTimes <= 0) return offerRandomDish();
    --homeBuyData.staticLeftTimes;
    homeBuyData.staticLevel = offeredGrade(homeBuyData.buyLevelIndex);
}

// The price grows by compound interest in ten-thousandths. A price of 100 with a coefficient of
// 1300 is 100 at first, 113 after one purchase and 127 after two (127.69 rounded down). An unknown
// grade costs 0.
int64_t getGoodBuyPrice(int grade) {
    const FoodSundry* food = GD::foodSundry[grade];
    if (!food) return 0;
    const auto& purchases = allBuyData.buyTimes;
    const int64_t bought = size_t(grade) < purchases.size() ? purchases[size_t(grade)] : 0;
    if (bought == 0) return food->buyPrice;
    return Json(std::floor(double(food->buyPrice) * std::pow(1 + food->addCoefficient / 10000.0, double(bought)) +
                           kRoundingTolerance))
        .integer();
}

void addBuyCount(int grade, int count) {
    if (grade < 1) return;
    auto& purchases = allBuyData.buyTimes;
    purchases.resize(std::max(purchases.size(), size_t(grade) + 1));
    purchases[size_t(grade)] += count;
}

// Returns true on each `needed`th purchase. Grades outside the range and purchases during the
// guide are rejected before the counting, so they don't advance it.
bool checkBuyLevel(int grade) {
    const int needed = levelRules().buyTimesTrigerLvUp;
    if (!isIn(homeBuyData.freeLevelUpRange, grade) || !guideIsOver || needed <= 0) return false;
    return countUpTo(homeBuyData.curInRangeBuyTimes, needed);
}

// Like `checkBuyLevel`, but for merges and with a limit. With 4 merges needed and a maximum of 2,
// the 4th and 8th return true; after that, nothing is counted.
bool checkHcLevel(int grade) {
    const FoodSundry& rules = levelRules();
    if (!isIn(hcData.freeLevelUpRange, grade) || !guideIsOver) return false;
    if (rules.TrigerLvUpMaxNum <= 0 || hcData.curFreeLevelUpTimes >= rules.TrigerLvUpMaxNum) return false;
    if (!countUpTo(hcData.curInRangeHcTimes, rules.matchTimesTrigerLvUp)) return false;
    ++hcData.curFreeLevelUpTimes;
    return true;
}

// --- Boxes

void recordWaitDropBox(int box) {
    auto& waiting = boxData.waitDropList;
    // This check comes first, so that a full list doesn't use up one of the remaining food boxes.
    if (waiting.size() >= BoxData::waitDropMaxCount) return;
    if (box == boxFood) {
        if (boxData.boxFoodDropLeftTimes <= 0) {
            boxData.boxFoodDropLeftTimes = 0;
            return;
        }
        --boxData.boxFoodDropLeftTimes;
    }
    // Keeps the list sorted, with equal boxes in order of arrival.
    waiting.insert(std::ranges::upper_bound(waiting, box), box);
}

// A negative `count` takes boxes away. Entries without boxes are erased, because
// `getMaxLevelDropBox` takes the last key without looking at its count.
void addDropBox(int grade, int count) {
    auto& boxes = homeBuyData.handDropBoxData;
    boxes[grade] += count;
    if (boxes[grade] <= 0) boxes.erase(grade);
}

int getMaxLevelDropBox() {
    const auto& boxes = homeBuyData.handDropBoxData;
    return boxes.empty() ? -1 : boxes.rbegin()->first;
}

int getDropBoxCount() {
    const auto& boxes = homeBuyData.handDropBoxData;
    return std::accumulate(boxes.begin(), boxes.end(), 0, [](int sum, const auto& box) { return sum + box.second; });
}

// True when no box of the grade that the current level names is held, so also without any boxes.
bool checkHaveCurLevel() { return !homeBuyData.handDropBoxData.contains(levelRules().mediumBoxOpenFood); }

bool getHandBookRedPoint() {
    for (const Json& group : pigInfoData["handbook"])
        for (const Json& entry : group["list"])
            if (entry["status"].integer() == 1) return true;
    return false;
}
}  // namespace PigData
