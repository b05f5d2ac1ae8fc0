#pragma once
// The state and the rules of the food farm, and its exchange with the server. The player merges (`Hc`, 合成) equal dishes
// on twelve plates into better ones. The farm's level is the grade of the best dish so far. The game calculates the
// gold that the dishes earn, and reports it to the server, which stores the farm. All screens of the farm read and
// change it here, and listen to the events below.
//
//     if (PigData::getGoodBuyPrice(grade) > PigData::money) return TipMg::showTip(LG::pig::haveNotEnoughGold);
//     PigData::updateItemData(cell, grade, true);

#include <array>
#include <cstdint>
#include <functional>
#include <map>
#include <memory>
#include <string>
#include <vector>

#include "engine/io/Json.h"
#include "src/base/tables/GameData.h"

class Node;
class PigPanel;
class Reply;

// A row of the table of dishes. The members have the names of its fields. Its rules apply while the farm's level is
// this grade.
struct FoodSundry {
    FoodSundry(const Json& row, int64_t id);
    int64_t id;
    std::string name;
    int cuisineType;
    // getCoinSpeed: farm gold per second; unlockReward: food value
    int64_t getCoinSpeed, salePrice, buyPrice, unlockReward;
    int addCoefficient;  // price increase after each purchase, in 1/10000
    // grades whose merges count for a better dish, and grades that the buy button offers
    std::vector<int> matchTrigerLvUpRange, buyFoodRange;
    // In this order: purchases for which the buy button keeps the best dish of a new level; merges until a better dish
    // is offered; such offers a day; purchases until a better dish is offered; the grade of that dish.
    int maxLvFoodRefreshTimes, matchTimesTrigerLvUp, TrigerLvUpMaxNum, buyTimesTrigerLvUp, TrigerLvUpFinalLV;
    int juniorBoxDropCd, higherBoxDropCd, foodValueDropCd;  // seconds
    // grades of the dishes in the boxes; `higherBoxOpenjuniorBox`: junior boxes that an ad gives instead of the dish
    int juniorBoxOpenFood, higherBoxOpenFood, higherBoxOpenjuniorBox, mediumBoxOpenFood;
    // best grade in the shop; the grade that it sells for an ad; free food value for an ad
    int storeCanBuyFoodMaxLv, storeCanGetFoodByWatchVideo, watchVideoGetFoodValue;
    // grades sold for food value, and their prices
    std::vector<int> storeCanBuyFoodUseFoodValue, BuyFoodCostFoodValue;
};

namespace GD {
extern Table<FoodSundry> foodSundry;  // by grade; loaded each time the player enters the farm
}  // namespace GD

namespace TM {
inline constexpr const char* UPDATE_PIG_MONEY = "UPDATE_PIG_MONEY";  // {addSatate: whether gold was added, count}
// whether an amount was added or paid
inline constexpr const char* UPDATE_PIG_FOOD_MONEY = "UPDATE_PIG_FOOD_MONEY";
inline constexpr const char* UPDATE_PIG_TICK_PER_SECOND = "UPDATE_PIG_TICK_PER_SECOND";  // the income
// {addTime: seconds added, newGet: whether they started the boost}
inline constexpr const char* UPDATE_PIG_SPEED_UP = "UPDATE_PIG_SPEED_UP";
inline constexpr const char* UPDATE_PIG_AUTO_HC = "UPDATE_PIG_AUTO_HC";  // as for UPDATE_PIG_SPEED_UP
// a plate has changed: {index, withAnimi}
inline constexpr const char* UPDATE_PIG_UPDATE_FOOD = "UPDATE_PIG_UPDATE_FOOD";
inline constexpr const char* UPDATE_PIG_LEVEL_UP = "UPDATE_PIG_LEVEL_UP";
inline constexpr const char* UPDATE_PIG_AD_BUY_ENABLE = "UPDATE_PIG_AD_BUY_ENABLE";
inline constexpr const char* UPDATE_PIG_FREE_GET_FOODMONEY = "UPDATE_PIG_FREE_GET_FOODMONEY";
inline constexpr const char* UPDATE_PIG_TASK_REDPOINT = "UPDATE_PIG_TASK_REDPOINT";
inline constexpr const char* UPDATE_PIG_TJ_REDPOINT = "UPDATE_PIG_TJ_REDPOINT";  // of the handbook
inline constexpr const char* UPDATE_PIG_BUY_BTN_STATE = "UPDATE_PIG_BUY_BTN_STATE";
inline constexpr const char* UPDATE_PIG_GUIDE_NEXT_STEP = "UPDATE_PIG_GUIDE_NEXT_STEP";
inline constexpr const char* UPDATE_PIG_OFFLINE_GET = "UPDATE_PIG_OFFLINE_GET";  // gold of an absence
}  // namespace TM

namespace PigData {
// --- The plates, numbered 1 to 12 row by row from the top left
inline constexpr int XCount = 4, YCount = 3, maxCount = XCount * YCount;
// Content of a plate: 0 for nothing, the grade of a dish, or one of these boxes.
enum BoxCode : int {
    boxFood = -1,        // a jar of food value
    boxHigh = -2,        // the player chooses how to open it
    boxNormal = -3,      // a junior box, opens by itself
    boxShowNormal = -4,  // looks like boxNormal, but holds the dish `realGrade`
};
enum CellStatus : int {
    isFree,
    isHeld,     // dragged, merged or waiting for a choice of the player
    isReserved  // for the result of a request
};
struct Cell {
    int grade = 0;
    int status = isFree;
    int realGrade = 0;  // the dish in a boxShowNormal
};
inline std::array<Cell, maxCount + 1> pigDatas;  // by number; element 0 is unused

// --- The player
inline int maxGrade = 0, maxCurGrade = 1;  // grade of the best existing dish; the farm's level
inline int64_t money = 0, foodMoney = 0;   // farm gold, food value
inline int64_t heldFoodMoney = 0;          // granted, but not collected yet
// When the level was reached, and how many seconds the previous level took.
inline int64_t levelStartTime = 0, levelTime = 0;
inline constexpr int maxGuideStep = 15;
inline int curGuideStep = 0;
inline bool guideIsOver = false;

// --- Counters. `...LeftTimes`: how often something is still possible today. `leftTime`: the seconds that are left.
// Boosts are paused while the board is closed.
struct HcData {                                          // merges, and the better dishes offered after some of them
    std::vector<int> freeLevelUpRange;                   // grades whose merges count
    int curInRangeHcTimes = 0, curFreeLevelUpTimes = 0;  // merges since the last offer; offers today
};
struct HomeBuyData {                     // the buy button on the board
    std::vector<int> freeLevelUpRange;   // grades that the button offers
    int curInRangeBuyTimes = 0;          // since the last offer of a better dish
    std::map<int, int> handDropBoxData;  // boxes on the button: count by grade
    // the offered grade, and for how many purchases it stays
    int staticLevel = 0, staticLeftTimes = 0;
    int buyLevelIndex = 0;  // index of the next offer in `freeLevelUpRange`
};
struct AllBuyData {
    std::vector<int64_t> buyTimes;  // for gold, by grade; element 0 is unused
    int buyByFoodMoneyLeftTimes = 0, buyByAdLeftTimes = 0, freeGetFoodMoneyLeftTimes = 0;
    bool buyByAdEnable = true, freeGetFoodMoneyEnable = true;
    // when the next one is available, in server time
    int64_t buyByAdCDTime = 0, freeGetFoodMoneyCDTime = 0;
    // Unused: the game's own table has the same rules.
    int buyMaxLevel = 0, buyByAdLevel = 0, freeGetFoodMoneyValue = 0;
    Json buyByFoodLvels;
};
struct SpeedUpData {
    bool isInSpeedUp = false;
    int64_t leftTime = 0;
    int adLeftTimes = 0, foodLeftTimes = 0;
    static constexpr double unitTime = 1;
};
struct AutoHcData {
    bool isInAutoHc = false;
    int64_t leftTime = 0;
    int leftTimes = 0;
    static constexpr double unitTime = 1;
};
struct OfflineData {
    bool haveAward = false;
    int64_t totalAward = 0;
    static constexpr int maxTime = 2;  // hours
};
struct BoxData {
    std::vector<int> waitDropList;  // boxes that wait for a free plate
    static constexpr size_t waitDropMaxCount = 6;
    static constexpr double boxNormlAutoOpenTime = 10;
    int boxFoodDropEveryTime = 0, boxFoodDropLeftTimes = 0;  // seconds between two jars; jars left today
    int superBoxOpenCost = 0, superBoxOpenByFoodLeftTimes = 0, superBoxOpenByAdLeftTimes = 0;
};
struct TaskData {
    int buyFoodLeftTimes = 0, hcFoodLeftTimes = 0;  // purchases and merges that the day's tasks still need
};
inline HcData hcData;
inline HomeBuyData homeBuyData;
inline AllBuyData allBuyData;
inline SpeedUpData speedUpData;
inline AutoHcData autoHcData;
inline OfflineData offlineData;
inline BoxData boxData;
inline TaskData taskData;

inline constexpr double outputUnitTime = 1;
inline int64_t outputPerSecond = 0;  // income of all dishes in farm gold
inline int tickTimes = 0;            // seconds since income was last added
// The server time up to which `money` is calculated. The device may have slept since then.
inline int64_t goldCountedUntil = 0;
inline int dataSyncMaxTime = 120;  // seconds between two reports

// Free food value, lucky wheel, handbook, super food box.
enum features : int { GetFoodMoney = 1, LunPan, Tujian, SuperBox };
struct Feature {
    int level;
    bool showPop, state = false;  // whether a pop-up announces it; whether it is unlocked
};
inline std::map<int, Feature> featureUnlockData;

inline Json pigInfoData;  // the farm's record from the server
// All boxes, boost seconds and gold that the server has ever granted, as far as the game knows. Reports include these
// totals, so that the server doesn't take back grants whose replies are still on their way.
inline std::map<std::string, int64_t> knownGrants;
// Keys of `knownGrants`; boxes have their grade.
inline constexpr const char *kSpeedUp = "speed", *kAutoHc = "merge", *kGold = "gold";
// The part of `knownGrants` that reports leave out, because the wheel still turns.
inline std::map<std::string, int64_t> unshownGrants;

// --- The board
inline PigPanel* homePanel = nullptr;
inline bool inHome = false;    // whether it is open and the app in the foreground
inline bool leaveHome = true;  // whether it is closed or covered by a pop-up

void init();
void clearData();

void setMoney(int64_t count, bool add = false);
void setFoodMoney(int64_t count, bool add = false, bool noAnimi = false);
// For a reward that was granted, but not collected yet. While the returned object exists, reloads leave the reward out
// of `foodMoney`.
std::shared_ptr<void> holdFoodMoney(int64_t count);
// The same for prizes of the wheel. `key`: in `knownGrants`.
std::shared_ptr<void> holdGrant(const std::string& key, int64_t count);
void setSpeedUp(bool on, int64_t seconds = 0, bool add = false);
void setAutoHc(bool on, int64_t seconds = 0, bool add = false);

// --- The rules (PigRules.cpp)
const FoodSundry& levelRules();  // of the farm's level
void initData();                 // after `fill`
void checkTick();                // starts the timer that adds the income
void stopTick();
void calculateTimeOffset(double seconds);  // called by the timer: adds income and ends boosts
void calculateOutputPerSecond();
int64_t goldIn(int64_t seconds);  // income of the dishes in that time
void initCurentRange();           // for the farm's level
// Changes the content of a plate. A dish that is better than all before raises the level.
void updateItemData(int index, int grade, bool withAnimi = false, int realGrade = 0);
void offerRandomDish();  // on the buy button, for this and the next purchase
void buyFood();          // updates the buy button after a purchase
int64_t getGoodBuyPrice(int grade);
void addBuyCount(int grade, int count = 1);
// Count a purchase or a merge, and return whether it brings the offer of a better dish.
bool checkBuyLevel(int grade);
bool checkHcLevel(int grade);
void recordWaitDropBox(int box);  // adds a box to `waitDropList`, unless that is full
int getAvaliableIndex();          // of a free plate, or -1
// Boxes on the buy button.
void addDropBox(int grade, int count);
int getMaxLevelDropBox();
int getDropBoxCount();
bool checkHaveCurLevel();  // whether no dish from a super food box is on the buy button
double getExpProgress();   // towards the next level, 0 to 1
bool getHandBookRedPoint();

// --- The exchange with the server (PigExchange.cpp)
void fill(const Json& data);  // from the reply to "pig_getInfo", without the guide's step
int savedGrade(int index);    // as the server stores it: a junior box counts as its dish
Json getCommonData();         // parameters of "setInfo" and "upgrade"; absent if the state is damaged
// Reports the state to the server. The last report is repeated until the server answers, even after the board has
// closed. `finishReport` sends it again before the farm is loaded. `known`: whether the server has it now.
void report(std::function<void(const Reply&)> onReply);
void finishReport(std::function<void(bool known)> then);
// Called when the app returns. Asks for the gold of the absence until the server answers. Reports wait until then.
void handleReturn();
bool isAwaitingGold();
// Call this after a request that got no answer: the server may have executed it.
void reloadFarm();
// Create this object with a request for boxes or boosts. `isNewGrant` returns false if a reload of the farm has added
// the grant, or will do so.
class GrantRequest {
public:
    GrantRequest();
    bool isNewGrant(const Reply& reply) const;

private:
    int loadsBefore_;
};
// Reports a new level. `onResult` gets its reward in food value, or 0 after a failure without a panel.
void upGradeToServer(Node* panel, std::function<void(int64_t foodValue)> onResult);
}  // namespace PigData
