#pragma once
// PD: what the hall's entrances show of single features: which are open, which carry a red dot. The login and the
// hall's refresh fill it, and so do the features themselves.

#include <optional>
#include <string>

#include "engine/io/Json.h"

namespace TM {
inline constexpr const char* UPDATE_LENGTH_ACT = "UPDATE_LENGTH_ACT";  // PD::lengthActData has come afresh
}

namespace PD {
struct Entrance {
    bool onoff = false, tips = false;  // shown; with a red dot
};
inline Entrance day7Icon, moonActIcon;  // the seven-day event, the moon palace

struct FeatureSwitches {
    bool first_rechange = false, sign = false;  // the first recharge's offer, the sign-in
};
inline FeatureSwitches switches;

struct SignState {
    int sign_status = 0;    // today: 0 not yet, 1 signed, 2 signed with the double reward
    bool sign_pop = false;  // its window has opened by itself
};
inline SignState state;

struct SkinTips {  // red dots of the skin shop's tabs
    bool theme = false, skin = false, killSkin = false, pendant = false, niChang = false;
};
inline SkinTips skinTips;
void setSkinTips(const Json& tips);                                          // an empty record changes nothing
inline bool socialAchievementTips = false, friendRelationApplyTips = false;  // red dots of the social entrance

struct PigOpenState {  // the food farm's event
    enum Status { notStarted = -1, running, ended };
    int status = notStarted;
    std::string startTime, endTime;
};
inline PigOpenState pigOpenState;
void updatePigOpenState(const Json& food);
void updatePigOpenState(PigOpenState::Status status);  // its times are over

struct RankRewards {  // of the endless mode: reward records still to be shown
    Json daily = Json::object(), week = Json::object(), month = Json::object();
};
inline RankRewards WJRankRewad;

inline int limitedSkinLotteryOpenState = 0;  // 1: the wish pool is open
inline Json lengthActData;                   // the length activity; `status` 1: it runs
void setLengthActData(const Json& data);     // absent: none
inline Json specialGiftBagData;              // the special offer's goods; absent: no offer
inline Json divinationStage;                 // of the divination house
inline bool newBagStatusOpen = false;        // the newcomer's packs are on sale
}  // namespace PD
