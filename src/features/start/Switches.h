#pragma once
// PD: the feature flags, which the server switches on and off for everybody. The app-wide hub writes these when the
// cloud-control reply arrives; the hall and the shops read them.

#include "engine/io/Json.h"

namespace PD {
inline bool shareOpen = true, addStarOpen = true, showExchangeCodeBtn = true;
inline bool zhanbuActiveOpen = false;  // the divination house
inline bool newUserBagOpen = false, oneRecharge = false, isReviveCard = false;
inline double day7AdvInterval = 0;
inline Json mode_share;  // the share card of each mode: `background`, `name`, `type`, `status`

struct ConcernWX {  // following the official account
    Json onoff;
    bool isGuide = false, isReceive = false;  // its window was opened once; its reward was taken
};
inline ConcernWX concernWXData;

inline Json moreGameData;  // the door to further games: `show_status`, `games`
void setMoreGameData(Json data);
}  // namespace PD
