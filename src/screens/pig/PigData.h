#pragma once
// The food farm: twelve plates, two currencies of its own, a level that is the best dish so far. The server keeps it; the
// game reckons what it earns and hands it back. All of the farm's screens read and change it here, by its rules, and are
// told by the events below, at once.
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

// A dish and, on the row of the farm's level, the rules of that level. The columns' names are the table's.
struct FoodSundry {
    FoodSundry(const Json& row, int64_t id);
    int64_t id;
    std::string name;
    int cuisineType;
    int64_t getCoinSpeed, salePrice, buyPrice, unlockReward;  // farm gold, the first each second; food value
    int addCoefficient;                                       // what each purchase adds to the price, in 1/10000
    std::vector<int> matchTrigerLvUpRange, buyFoodRange;
    int maxLvFoodRefreshTimes, matchTimesTrigerLvUp, TrigerLvUpMaxNum, buyTimesTrigerLvUp, TrigerLvUpFinalLV;
    int juniorBoxDropCd, higherBoxDropCd, foodValueDropCd;  // seconds
    int juniorBoxOpenFood, higherBoxOpenFood, higherBoxOpenjuniorBox, mediumBoxOpenFood;
    int storeCanBuyFoodMaxLv, storeCanGetFoodByWatchVideo, watchVideoGetFoodValue;
    std::vector<int> storeCanBuyFoodUseFoodValue, BuyFoodCostFoodValue;  // grades, and what each of them costs
};

namespace GD {
extern Table<FoodSundry> foodSundry;  // by grade; read anew at each way into the farm
}

namespace TM {
inline constexpr const char* UPDATE_PIG_MONEY = "UPDATE_PIG_MONEY";            // {addSatate: it has risen, count}
inline constexpr const char* UPDATE_PIG_FOOD_MONEY = "UPDATE_PIG_FOOD_MONEY";  // true: something was added or paid
inline constexpr const char* UPDATE_PIG_TICK_PER_SECOND = "UPDATE_PIG_TICK_PER_SECOND";
inline constexpr const char* UPDATE_PIG_SPEED_UP = "UPDATE_PIG_SPEED_UP";  // {addTime, newGet: it did not run before}
inline constexpr const char* UPDATE_PIG_AUTO_HC = "UPDATE_PIG_AUTO_HC";    // the same
inline constexpr const char* UPDATE_PIG_UPDATE_FOOD = "UPDATE_PIG_UPDATE_FOOD";  // {index, withAnimi}
inline constexpr const char* UPDATE_PIG_LEVEL_UP = "UPDATE_PIG_LEVEL_UP";
inline constexpr const char* UPDATE_PIG_AD_BUY_ENABLE = "UPDATE_PIG_AD_BUY_ENABLE";
inline constexpr const char* UPDATE_PIG_FREE_GET_FOODMONEY = "UPDATE_PIG_FREE_GET_FOODMONEY";
inline constexpr const char* UPDATE_PIG_TASK_REDPOINT = "UPDATE_PIG_TASK_REDPOINT";
inline constexpr const char* UPDATE_PIG_TJ_REDPOINT = "UPDATE_PIG_TJ_REDPOINT";
inline constexpr const char* UPDATE_PIG_BUY_BTN_STATE = "UPDATE_PIG_BUY_BTN_STATE";
inline constexpr const char* UPDATE_PIG_GUIDE_NEXT_STEP = "UPDATE_PIG_GUIDE_NEXT_STEP";
inline constexpr const char* UPDATE_PIG_OFFLINE_GET = "UPDATE_PIG_OFFLINE_GET";  // the farm gold
}  // namespace TM

namespace PigData {
// --- The plates, numbered 1 to 12 row by row from the top left
inline constexpr int XCount = 4, YCount = 3, maxCount = XCount * YCount;
// What lies on one: 0 nothing, 1 and up a dish of that grade, or a box.
enum BoxCode : int {
    boxFood = -1,
    boxHigh = -2,
    boxNormal = -3,
    boxShowNormal = -4,  // looks like boxNormal, holds a known dish, and opens by itself after a second
};
enum CellStatus : int {
    isFree,
    isHeld,
    isReserved
};  // held by a move or a choice; reserved for what a request will bring
struct Cell {
    int grade = 0;
    int status = isFree;
    int realGrade = 0;  // of a boxShowNormal; 0: none
};
inline std::array<Cell, maxCount + 1> pigDatas;  // by number; the first is not used

// --- The player
inline int maxGrade = 0, maxCurGrade = 1;  // the last dish there is; the farm's level
inline int64_t money = 0, foodMoney = 0;   // farm gold, food value
inline int64_t heldFoodMoney = 0;          // what holdFoodMoney keeps back
inline int64_t levelStartTime = 0, levelTime = 0;
inline constexpr int maxGuideStep = 15;
inline int curGuideStep = 0;
inline bool guideIsOver = false;

// --- Counters. What is "left" is left today, times are seconds. A boost's stand still while nobody looks.
struct HcData {  // merging
    std::vector<int> freeLevelUpRange;
    int curInRangeHcTimes = 0, curFreeLevelUpTimes = 0;
};
struct HomeBuyData {  // the board's buy button
    std::vector<int> freeLevelUpRange;
    int curInRangeBuyTimes = 0;
    std::map<int, int> handDropBoxData;  // boxes held on it: grade to count
    int staticLevel = 0, staticLeftTimes = 0;
    int buyLevelIndex = 0;  // a place in the range, from 0
};
struct AllBuyData {
    std::vector<int64_t> buyTimes;  // for gold, by grade; the first is not used
    int buyByFoodMoneyLeftTimes = 0, buyByAdLeftTimes = 0, freeGetFoodMoneyLeftTimes = 0;
    bool buyByAdEnable = true, freeGetFoodMoneyEnable = true;
    int64_t buyByAdCDTime = 0, freeGetFoodMoneyCDTime = 0;  // when the next one is there, by the server's clock
    // As the server tells them; the table's are what counts.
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
    std::vector<int> waitDropList;
    static constexpr size_t waitDropMaxCount = 6;
    static constexpr double boxNormlAutoOpenTime = 10;
    int boxFoodDropEveryTime = 0, boxFoodDropLeftTimes = 0;
    int superBoxOpenCost = 0, superBoxOpenByFoodLeftTimes = 0, superBoxOpenByAdLeftTimes = 0;
};
struct TaskData {
    int buyFoodLeftTimes = 0, hcFoodLeftTimes = 0;  // reports that the day's tasks still want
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
inline int64_t outputPerSecond = 0;
inline int tickTimes = 0;
inline int64_t goldCountedUntil =
    0;  // until when the gold is, by the server's clock: also after a sleep that nobody told of
inline int dataSyncMaxTime = 120;

enum features : int { GetFoodMoney = 1, LunPan, Tujian, SuperBox };
struct Feature {
    int level;
    bool showPop, state = false;
};
inline std::map<int, Feature> featureUnlockData;

inline Json pigInfoData;  // the farm as the server last told it
// What the server has ever granted for the table, as far as the game has heard: its reports tell that, so that they take
// back nothing whose answer is still on its way.
inline std::map<std::string, int64_t> knownGrants;
inline constexpr const char *kSpeedUp = "speed", *kAutoHc = "merge", *kGold = "gold";  // boxes by their grade
// Of it, what hasn't come to the table yet, as the wheel still turns: no report tells that it is known.
inline std::map<std::string, int64_t> unshownGrants;

// --- The board
inline PigPanel* homePanel = nullptr;
inline bool inHome = false;    // it is open, and the app in the foreground
inline bool leaveHome = true;  // it is closed, or something stands over it

void init();
void clearData();

void setMoney(int64_t count, bool add = false);
void setFoodMoney(int64_t count, bool add = false, bool noAnimi = false);
// A reward that the server has granted and the player has yet to take: as long as this is kept, foodMoney is without it.
std::shared_ptr<void> holdFoodMoney(int64_t count);
std::shared_ptr<void> holdGrant(const std::string& what, int64_t count);
void setSpeedUp(bool on, int64_t seconds = 0, bool add = false);
void setAutoHc(bool on, int64_t seconds = 0, bool add = false);

// --- The rules (PigRules.cpp)
const FoodSundry& levelRules();  // of the farm's level
void initData();                 // once the state is filled
void checkTick();
void stopTick();
void calculateTimeOffset(double seconds);
void calculateOutputPerSecond();
int64_t goldIn(int64_t seconds);  // what the dishes on the table earn in that time
void initCurentRange();
void updateItemData(int index, int grade, bool withAnimi = false, int realGrade = 0);
void offerRandomDish();  // the buy button offers a dish of its range by chance, and will the next time
void buyFood();
int64_t getGoodBuyPrice(int grade);
void addBuyCount(int grade, int count = 1);
bool checkBuyLevel(int grade);
bool checkHcLevel(int grade);
void recordWaitDropBox(int box);
int getAvaliableIndex();
void addDropBox(int grade, int count);
int getMaxLevelDropBox();
int getDropBoxCount();
bool checkHaveCurLevel();
double getExpProgress();
bool getHandBookRedPoint();

// --- The exchange with the server (PigExchange.cpp)
void fill(const Json& data);  // from "pig_getInfo"; but for the guide's step, which the loader resumes
int savedGrade(int index);    // what the server keeps of a cell: a junior box is already its dish
Json getCommonData();         // what "setInfo" and "upgrade" send; absent for a damaged board
// Hands the farm over as it is now. The last report is kept until the server has it, also when the board has gone, and
// goes again before the server is asked what was earned since.
void report(std::function<void(const Reply&)> answered);
void finishReport(std::function<void(bool known)> then);
// The app was away: the server knows what the dishes have earned, and is asked until it tells. Reports wait for that.
void handleReturn();
bool isAwaitingGold();
// After a request that nobody has answered: it may have charged and granted all the same.
void reloadFarm();
// Made as something is asked for. Its answer is no news when the server's whole account has told of it meanwhile, or will,
// since nobody had answered it: then boxes and boosts are there already, and the account is asked for once more.
class GrantRequest {
public:
    GrantRequest();
    bool isNewGrant(const Reply& reply) const;

private:
    int loadsBefore_;
};
// Reports a new level. `result` gets its reward in food value; 0 without a panel when it failed.
void upGradeToServer(Node* panel, std::function<void(int64_t foodValue)> result);
}  // namespace PigData
