#pragma once
// Stores data that the server sends for the start of a match: the day's best player, special events, and whether the
// player is new to the mode.

#include "engine/io/Json.h"

namespace PD {
struct NoviceParam {
    int isNew = 0, totalPlay = 0;
};
inline NoviceParam endlessSettle_NoviceParam, surviveSettle_NoviceParam;
inline Json endlessTodayBestData;  // absent if nobody has played today
inline Json wjSpecial;             // the endless mode's special events, passed on to the arena
inline int baping_notDead = 0;     // seconds at the start of a screen domination match in which nobody can die
}  // namespace PD
