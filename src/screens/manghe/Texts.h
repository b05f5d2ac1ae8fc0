#pragma once
// LG: the texts of the blind boxes.

#include "src/base/texts/Languages.h"

namespace LG {
inline constexpr Words todayFreeGoldTimesEnd = "今日次数已用完";
namespace mangheData {
inline constexpr Words tip = "每天都能免费开盲盒！";
inline constexpr Words ticketsTaken = "%d张";
inline constexpr Words chances[] = {"(概率:10%)", "(概率:20%)", "(概率:70%)"};  // for each tier
}  // namespace mangheData
}  // namespace LG
