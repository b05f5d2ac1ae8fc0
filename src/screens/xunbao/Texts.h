#pragma once
// Texts of the treasure hunt.

#include "src/base/texts/Languages.h"

namespace LG {
inline constexpr Words activeTime = "活动时间：";
namespace xunbaoData {
inline constexpr Words leftTip[] = {"剩余", "次"};
inline constexpr Words chouAgain = "再来一次";
inline constexpr Words timesNotEnough = "寻宝次数不足，每天首局送1次";
inline constexpr Words tips[] = {"每次寻宝都有金币，累计满", "次，", "一路都有奖励。"};
inline constexpr Words leiji[] = {"累计", "次"};
}  // namespace xunbaoData
}  // namespace LG
