#pragma once
// LG: the texts of the mystery reward. A number goes between the two parts of each.

#include "src/base/texts/Languages.h"

namespace LG::mysteryRewardData {
inline constexpr Words tipStr[] = {"本局蛇身长达 ", "，神秘奖励送给你！"};
inline constexpr Words maxBei[] = {"最高", "倍"};
}  // namespace LG::mysteryRewardData
