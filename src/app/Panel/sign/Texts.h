#pragma once
// LG: what the daily sign-in says.

#include "src/app/Tools/Languages.h"

namespace LG::signTip {
inline constexpr Words di = "第";
inline constexpr Words tian = "天";
inline constexpr Words quxiaoptlq = "取消勾选，普通领取";
inline constexpr Words gouxuan = "勾选可领";
inline constexpr Words beilingqu = "倍奖励";
}  // namespace LG::signTip
