#pragma once
// PD: the function locks. A new player meets the game's features one at a time: locked, waiting for their
// guide, waiting for the first visit, open for good. The server owns the states; screens move them forward,
// and the server is told.

#include <functional>
#include <optional>
#include <string>
#include <vector>

#include "engine/io/Json.h"

class Reply;

namespace PD {
// Exchanged with the server by number.
struct funcEnums {
    enum : int {
        GameEndless = 1,
        GameTeam,
        GameSurvive,
        ActFood,
        ActFirstRcharge,
        ActSign,
        ActPassport,
        ActVip,
        ActSnakeCarnival,
        ActLimitSkinLottery,
        ActSkinHouse,
        ActDay7Happy,
        ActMidAutumnFestival,
        ActSoulSnake,
        ActManghe,
        ActStarWelfare,
        ActActiveCenter,
        ActRank,
        ActLockHouse,
        ActXunbao,
        FuncGetSkin,
        GameDld,
        BAPING,
        BAPING2,
        UserCenter,
        FAMILY,
        DEVOUR,
        CLASSICS,
    };
};

struct funcLockStateEnums {
    enum : int { Locked, Guide, FirstIn, WaitEnd, End };
};
struct funcLockNotifyEnums {
    enum : int { DonotNotify, NotifyClient, NotifyServer, NotifyAll };
};

struct FuncLock {
    int lockState = funcLockStateEnums::End;
    std::string lockTip;  // what unlocks it, for the player
    int unlockType = 1;
};

void initLockData(const Json& unlockInfo);  // of the user-info reply; tells nobody
struct FuncChange {
    std::optional<std::string> tip;
    std::optional<int> unlockType;
    int notify = funcLockNotifyEnums::NotifyAll;
    std::function<void(const Reply&)> answered;  // by the server, as AM::insist hears it
};
void setFuncState(int id, int state, const FuncChange& change = {});
void notifyFuncState();                  // every feature's button draws itself again
int getFuncState(int id);                // `End` for a feature without a lock
std::string getFuncLockTip(int id);      // empty without one
std::vector<int> getAllFuncUnlockIds();  // the features that are not open for good

// A skin has been won, and has not become pieces. The first of all leads to the skin house: the hall points at that, and
// it begins with this skin. False: it wasn't the first.
bool recordFirstSkin(int64_t skin);
}  // namespace PD

namespace AM {
// Asks the server what has been unlocked meanwhile. `notifyPop`: the hall's next pop-up follows.
void checkFuncLockState(bool notifyPop = false);
void showNextPop();  // the hall opens the next window that waits
}  // namespace AM
