#pragma once
// Stores the locks that open the game's features to a new player one after another. The server keeps the state of each
// lock. Screens advance it with `setFuncState`, which also tells the server.

#include <functional>
#include <optional>
#include <string>
#include <vector>

#include "engine/io/Json.h"

class Reply;

namespace PD {
// Ids of the features, as the server knows them.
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

// Guide: unlocked, but its guide hasn't been shown yet. FirstIn: not visited yet. WaitEnd: visited (never set by this
// version). End: open for good.
struct funcLockStateEnums {
    enum : int { Locked, Guide, FirstIn, WaitEnd, End };
};
struct funcLockNotifyEnums {
    enum : int { DonotNotify, NotifyClient, NotifyServer, NotifyAll };
};

struct FuncLock {
    int lockState = funcLockStateEnums::End;
    std::string lockTip;  // tells the player what unlocks the feature
    int unlockType = 1;
};

void initLockData(const Json& unlockInfo);  // from the login's user info; dispatches no event
struct FuncChange {
    std::optional<std::string> tip;
    std::optional<int> unlockType;
    int notify = funcLockNotifyEnums::NotifyAll;
    std::function<void(const Reply&)> onReply;  // gets the server's reply, see AM::sendUntilAnswered
};
void setFuncState(int id, int state, const FuncChange& change = {});
void notifyFuncState();                  // dispatches UPDATE_FUNC_LOCK_STATE for every feature
int getFuncState(int id);                // `End` for a feature without a lock
std::string getFuncLockTip(int id);      // empty for a feature without a lock
std::vector<int> getAllFuncUnlockIds();  // features that aren't open for good yet

// Call it when the player has won a skin that was not converted into pieces. If it is the very first skin, it unlocks
// the skin house, which then opens with this skin, and returns true.
bool recordFirstSkin(int64_t skin);
}  // namespace PD

namespace AM {
// Asks the server which features have been unlocked. With `notifyPop`, the hall then opens its next pop-up.
void checkFuncLockState(bool notifyPop = false);
void showNextPop();  // lets the hall open its next pending pop-up
}  // namespace AM
