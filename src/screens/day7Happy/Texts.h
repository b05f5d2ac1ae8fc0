#pragma once
// LG: texts of the first seven days.

#include "src/base/texts/Languages.h"

namespace LG {
namespace day7HappyData {
inline constexpr Words tip = "七天七道彩虹！每天做三件小事，彩虹就会流进宝箱";
}
inline constexpr Words rewardsCountHere = "领取这里的任务奖励就算";
inline constexpr Words awardLotterying = "马上就揭晓啦";
}  // namespace LG
