#pragma once
// Stores which features the server has switched on for all players. MainAssistSwitches.cpp sets them. The hall and the
// shops read them.

#include "engine/io/Json.h"

namespace PD {
inline bool shareOpen = true, addStarOpen = true, showExchangeCodeBtn = true;
inline bool zhanbuActiveOpen = false;  // the divination house
inline bool newUserBagOpen = false, oneRecharge = false, isReviveCard = false;
inline double day7AdvInterval = 0;
inline Json mode_share;  // the share card of each mode: `background`, `name`, `type`, `status`

struct ConcernWX {  // the reward for following the official account
    Json onoff;
    bool isGuide = false, isReceive = false;  // its window was opened before; the reward was claimed
};
inline ConcernWX concernWXData;

inline Json moreGameData;  // the entrance to more games: `show_status`, `games`
void setMoreGameData(Json data);
}  // namespace PD
