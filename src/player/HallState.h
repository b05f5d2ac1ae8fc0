#pragma once
// Stores the state of features that the hall shows: which entrances are open, and which have a red dot. The login, the
// hall's refresh and the features themselves update it.

#include <optional>
#include <string>

#include "engine/io/Json.h"

namespace TM {
inline constexpr const char* UPDATE_LENGTH_ACT = "UPDATE_LENGTH_ACT";  // PD::lengthActData has changed
}

namespace PD {
struct Entrance {
    bool onoff = false, tips = false;  // visible; with a red dot
};
inline Entrance day7Icon, moonActIcon;  // the first seven days, the Mid-Autumn festival

struct FeatureSwitches {
    bool first_rechange = false, sign = false;  // the offer for the first recharge, the daily sign-in
};
inline FeatureSwitches switches;

struct SignState {
    int sign_status = 0;    // today: 0 not signed in, 1 signed in, 2 with the double reward
    bool sign_pop = false;  // its window has been shown in this login
};
inline SignState state;

struct SkinTips {  // red dots on the tabs of the skin shop
    bool theme = false, skin = false, killSkin = false, pendant = false, niChang = false;
};
inline SkinTips skinTips;
void setSkinTips(const Json& tips);  // does nothing if `tips` is empty
// Red dots on the tabs of the relations screen.
inline bool socialAchievementTips = false, friendRelationApplyTips = false;

struct PigOpenState {  // the food farm
    enum Status { notStarted = -1, running, ended };
    int status = notStarted;
    std::string startTime, endTime;
};
inline PigOpenState pigOpenState;
void updatePigOpenState(const Json& food);
void updatePigOpenState(PigOpenState::Status status);  // also clears the times

struct RankRewards {  // the endless mode's ranking rewards that the player hasn't seen yet
    Json daily = Json::object(), week = Json::object(), month = Json::object();
};
inline RankRewards WJRankRewad;

inline int limitedSkinLotteryOpenState = 0;  // the wish pool; 1: open
inline Json lengthActData;                   // the length event; its `status` is 1 while it runs
void setLengthActData(const Json& data);     // absent: no event
inline Json specialGiftBagData;              // the day's special offer, if there is one
inline Json divinationStage;                 // the current round of the divination house
inline bool newBagStatusOpen = false;        // the packs for new players are on sale
}  // namespace PD
