#pragma once
// Texts of the player's data.

#include "src/app/Tools/Languages.h"

namespace LG {
// The ranked tiers, the lowest first. A tier's full name adds its step: 黄金Ⅱ.
inline constexpr Words dwNames[] = {"青铜", "白银", "黄金", "铂金", "钻石", "星耀", "大师", "王者"};
}  // namespace LG
