#pragma once
// Stores the costs of a revival in the running match. The server sends one record for each mode.

#include <array>

#include "engine/io/Json.h"

namespace PD {
struct ReviveCost {
    Json data;  // `times`, `vip_video_times`, `video_times`, `spend`, `propNum`, `addition_times` ...
    // Bonuses of all revivals in this match: absorption range, kill absorption, acceleration.
    std::array<double, 3> totalAddData{};
};
inline ReviveCost endlessFuhuoData, bigFightFuhuoData, bapingFuhuoData;
}  // namespace PD
