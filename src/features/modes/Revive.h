#pragma once
// PD: what a revive costs in the running match, one record a mode, as the server gave it.

#include <array>

#include "engine/io/Json.h"

namespace PD {
struct ReviveCost {
    Json data;  // `times`, `vip_video_times`, `video_times`, `spend`, `propNum`, `addition_times` ...
    std::array<double, 3> totalAddData{};  // gathered so far: absorption range, kill absorption, acceleration
};
inline ReviveCost endlessFuhuoData, bigFightFuhuoData, bapingFuhuoData;
}  // namespace PD
