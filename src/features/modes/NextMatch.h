#pragma once
// Stores data about the next match that screens pass on to each other: its map and players, the player's skin and
// bonuses, the difficulty, and the ad on its results screen.

#include <cstdint>
#include <map>
#include <optional>
#include <string>
#include <vector>

#include "engine/base/Clock.h"
#include "engine/io/Json.h"

// The full-screen ad after a match of one mode.
struct SettleAd {
    Json dataAD;                        // one or two rows; each login chooses one of them
    double time = 0;                    // shortest match with an ad, in seconds
    int interval = 0, daily_limit = 0;  // matches for each ad; ads a day
    int close_wallpaper = 0;            // not 0: no live wallpaper is offered; endless mode only
    int new_no_ad = 0;                  // number of a new player's first matches without an ad

    void setRows(const Json& rows);  // used from the next login on; an empty list changes nothing
    void choose(int mold);           // takes the second row if `mold` is 1 and there is one, else the first
};

struct FightGear {  // a difficulty of the melee mode
    explicit FightGear(const Json& row);
    int gear, target, rewardLimit;
    Json reward, levelConfig, aiAutoAddConf, adExtraReward, uiCloud;
    bool settleAd;
};

namespace PD {
// --- Room and map. `map` holds `mapID`. `setMapData` adds the fields of the map's table row, with `mapSize` as two
// numbers.
inline Json map = Json::object(), userList = Json::list();
void setMap(std::optional<int64_t> mapID);
void setMapData();
void setUserList(const Json& players);
void setGameConfig(const Json& reply);  // replaces tables by those that the server sent for room matches

// --- What the player takes into the next match. A login clears it, and so does the hall's request before a match.
inline std::optional<int64_t> gameTryOutSkinId;  // the skin on trial
inline Json gamePotentialAdd, gameThemeAdd;      // bonuses: lists of `id` and `val`
inline Json gameSkinAdd, gamemMatchId;
inline int gameHelmetNum = 0, gameFireBallNum = 0, gameBombNum = 0;
inline bool forceEnterSurverGuide = false;  // the player wants to play the survival tutorial again
// The running survival match is a tutorial: 1 the automatic one, 2 one that the player asked for.
inline int enterSurverGuideState = 0;
void mergeGameThemeAdd(const Json& addList);

// Names of the modes in requests for a skin on trial.
namespace model_before {
inline const std::string fight = "fight", bigFight = "bigFight", pipeline = "pipeline", survival = "survival";
}

// --- Solo matches. The game names each match when it loads, and sends this name in requests about the match.
inline std::string matchName;
inline void renewMatchName() { matchName = std::to_string(Clock::millis()); }
// Tells the server that a match begins. It only rewards matches that it has seen begin, and blocks invitations during
// them.
void reportMatchStart();

// --- Modes
inline SettleAd endlessSettle_AD, surviveSettle_AD, bigFightSettle_AD, bapingSettle_AD;
inline std::map<int, FightGear> big_fight;
inline int big_fight_RewardLimit = 0;  // rewards a day in the melee mode
void setBigFightConf(const Json& rows);
inline Json dldChangedData = Json::object();  // the chosen melee match: `difficulty`, `roomId`, `aiIds` ...
inline bool IsDldNewDifficulty = false;       // the last win has unlocked the next melee difficulty
inline Json bapingData = Json::object();      // the running match of screen domination or the pipe, with its `roomId`
inline Json baping_Difficultys;               // rules and rewards of that match
inline Json big_fight_Difficultys;            // rows of the melee difficulties, by `gear`: unlocked or not, best times
inline bool fightAgain = false;               // the player has tapped "play again" on the results screen
constexpr bool isOpenDldModel() { return true; }  // whether the melee mode is open
bool getIsGuided_hd();                            // the black-hole guide is over, or switched off
bool isGuideDue_hd();                             // the next black-hole match is the guide
}  // namespace PD
