#pragma once
// LG: the texts of matches and revives.

#include "src/app/Tools/Languages.h"

namespace LG::fuhuoData {
inline constexpr Words resorveRange = "吸食范围";
inline constexpr Words killResorve = "击杀吸收";
inline constexpr Words acceleration = "加速";
inline constexpr Words alreadyAttrAdd = "已获得加成";
inline constexpr Words freeFuhuoMaxTimes = "本局免费复活次数已用完";
inline constexpr Words useFreeFuhuo = "请使用免费复活";
inline constexpr Words alreadyOverMax = "太厉害了，已超越历史最佳！";
inline constexpr Words willOverMax[] = {"再长 ", " 就能超越历史最佳"};
}  // namespace LG::fuhuoData

namespace LG::fightData {
inline constexpr Words tip = "自己";  // who has killed the player, when nobody else has
}

namespace LG::dld {  // what the arena writes in the melee mode
inline constexpr Words t1 = "击杀", t2 = "目标", t3 = "最佳";
}
