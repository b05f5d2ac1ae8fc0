#pragma once
// LG: the texts of the offers before a match.

#include "src/base/texts/Languages.h"

namespace LG {
// The survival mode's helpers: a name and what it does, one after the other.
inline constexpr Words svSkinSyText[] = {"头盔", "撞到别人也能扛一次", "技能包", "随机获得火球和炸弹"};
}  // namespace LG
