#pragma once
// LG: the texts about the dress value, its levels and its ranking.

#include "src/base/texts/Languages.h"

namespace LG {
inline constexpr Words ranking = "排名 ";
inline constexpr Words upRank = "名";
inline constexpr Words dressValue = "装扮值 ", gradeReward = "级奖励";
inline constexpr Words dressValueUpTip = "再得%d装扮值，就能升级", haveFullLevel = "已达最高等级";
inline constexpr Words skinSupplyDress = "新皮肤会带来装扮值", skillSupplyDress = "新特效会带来装扮值";
inline constexpr Words dressRulesTitle = "装扮值说明";
inline constexpr Words dressRules =
    "1. 获得新的皮肤、霓裳、击杀特效、挂件和头像框，装扮值都会上升。\n"
    "2. 皮肤进化、霓裳进阶、洗练出更好的属性，装扮值也会上升。\n"
    "3. 装扮值只升不降，60级前每级都有等级奖励，之后多为每10级一份。\n"
    "4. 组队排位开始前，会比一比谁穿得最漂亮。";
}  // namespace LG
