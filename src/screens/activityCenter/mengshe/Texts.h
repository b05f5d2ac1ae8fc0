#pragma once
// LG: what the cute snakes' treasure box says.

#include "src/base/texts/Languages.h"

namespace LG::actCenterTip {
inline constexpr Words keduihuanCS = "已兑换", limitOpenCount = "开启次数不足";
inline constexpr Words boxTabs[] = {"糖果兑换", "攒糖任务"};
inline constexpr Words timesLeft = "还剩%s次";
inline constexpr Words guaranteedAfter = "再开%s次必得%s";
}  // namespace LG::actCenterTip
