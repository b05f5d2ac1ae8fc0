#pragma once
// LG: texts of the offers before a match.

#include "src/base/texts/Languages.h"

namespace LG {
// Helpers in the survival mode: each name is followed by its description.
inline constexpr Words svSkinSyText[] = {"头盔", "撞到别人也能扛一次", "技能包", "随机获得火球和炸弹"};
}  // namespace LG
