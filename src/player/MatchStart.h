#pragma once
// PD: what the server says as a match begins: today's best, special events, and whether the player is new to the mode.

#include "engine/io/Json.h"

namespace PD {
struct NoviceParam {
    int isNew = 0, totalPlay = 0;
};
inline NoviceParam endlessSettle_NoviceParam, surviveSettle_NoviceParam;
inline Json endlessTodayBestData;  // absent when nobody has played today
inline Json wjSpecial;             // the endless mode's special events, handed to the arena
inline int baping_notDead = 0;     // the same for screen domination: nobody dies
}  // namespace PD
