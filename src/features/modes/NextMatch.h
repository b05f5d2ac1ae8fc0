#pragma once
// PD: what the next match will be, handed from screen to screen: its map and players, what the player carries into it,
// when its results screen may show an advert, and the difficulties of the melee mode.

#include <cstdint>
#include <map>
#include <optional>
#include <string>
#include <vector>

#include "engine/base/Clock.h"
#include "engine/io/Json.h"

// The full-screen advert after a match of one mode.
struct SettleAd {
    Json dataAD;  // one or two rows to choose from
    double time = 0;
    int interval = 0, daily_limit = 0;
    int close_wallpaper = 0;  // endless mode only
    int new_no_ad = 0;        // a new player's first matches without one

    void setRows(const Json& rows);  // for the next login. An empty or absent list changes nothing
    void choose(int mold);           // 1: the second row, if there is one
};

struct FightGear {  // a difficulty of the melee mode
    explicit FightGear(const Json& row);
    int gear, target, rewardLimit;
    Json reward, levelConfig, aiAutoAddConf, adExtraReward, uiCloud;
    bool settleAd;
};

namespace PD {
// --- Room and map. `map` holds `mapID` and, after setMapData, the fields of that map's row, `mapSize` as two numbers.
inline Json map = Json::object(), userList = Json::list();
void setMap(std::optional<int64_t> mapID);
void setMapData();
void setUserList(const Json& players);
void setGameConfig(const Json& reply);  // the tables for room matches, from the server

// --- Carried into the next match. The hall's request before a match replaces or clears them, and so does a login.
inline std::optional<int64_t> gameTryOutSkinId;  // a skin on trial
inline Json gamePotentialAdd, gameThemeAdd;      // lists of `id` and `val`
inline Json gameSkinAdd, gamemMatchId;
inline int gameHelmetNum = 0, gameFireBallNum = 0, gameBombNum = 0;
inline bool forceEnterSurverGuide = false;  // the player asked for the survival tutorial
inline int enterSurverGuideState = 0;       // 1: the first survival match runs it; 2: the one that was asked for
void mergeGameThemeAdd(const Json& addList);

// What the offer of a trial skin before a match calls the modes.
namespace model_before {
inline const std::string fight = "fight", bigFight = "bigFight", pipeline = "pipeline", survival = "survival";
}

// --- Played alone: the name by which game and server know the match, from its loading on.
inline std::string matchName;
inline void renewMatchName() { matchName = std::to_string(Clock::millis()); }
void reportMatchStart();  // the server pays for what it has seen begin, and lets nobody call the player out of it

// --- Modes
inline SettleAd endlessSettle_AD, surviveSettle_AD, bigFightSettle_AD, bapingSettle_AD;
inline std::map<int, FightGear> big_fight;
inline int big_fight_RewardLimit = 0;  // rewards of the melee mode a day
void setBigFightConf(const Json& rows);
inline Json dldChangedData = Json::object();      // the melee challenge: `difficulty`, `roomId`, `aiIds` ...
inline bool IsDldNewDifficulty = false;           // its last win has opened a further difficulty
inline Json bapingData = Json::object();          // the running pipeline match, with its `roomId`
inline Json baping_Difficultys;                   // its rules, and what an advert adds to its reward
inline Json big_fight_Difficultys;                // the melee difficulties by `gear`: which are open, the best times
inline bool fightAgain = false;                   // the player goes on from the results screen
constexpr bool isOpenDldModel() { return true; }  // the melee mode
bool getIsGuided_hd();                            // the black-hole guide is over, or switched off
bool isGuideDue_hd();                             // it comes next: who has a room plays in it
}  // namespace PD
