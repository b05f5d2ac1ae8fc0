/*
 * Keeps the food farm's texts as inline constants, so that many sources can include them. Texts
 * with %d are patterns to be filled in before they are shown.
 */
#pragma once
// LG: what the food farm says.

#include "src/app/Tools/Languages.h"

namespace LG::pig {
inline constexpr Words resourcesLoadOver = "饭菜备好了，开席！";
inline constexpr Words activeEnd = "活动已结束";
inline constexpr Words second = "秒";
// Takes two numbers in this order: the level, then the food value gained.
inline constexpr Words unlockWillGet = "升到Lv.%d可得%d美食值";
inline constexpr Words haveNoPosition = "盘子都满了，先合成或卖掉一道";
inline constexpr Words haveNotEnoughGold = "铜钱不足";
inline constexpr Words foodValueNotEnough = "美食值不足";
inline constexpr Words autoHcMaxTimes = "今日次数已用完";
inline constexpr Words getFreeFoodValueMaxTimes = "今日次数已用完";
inline constexpr Words conGetFoodValueNum = "获得%d美食值";
inline constexpr Words autoHc = "自动合成";
inline constexpr Words speedUp = "收益加速";
// Ends in x so that the factor can follow directly.
inline constexpr Words goldIncome = "铜钱收益x";
inline constexpr Words pleaseBuyFood = "再买%d道菜";
inline constexpr Words dragFoodLevelUp = "拖到一起，变成更好的一道";
inline constexpr Words clickGotoExchange = "美食值能换好东西，去看看";
// PigGuidePanel fills in its foodValue_ here.
inline constexpr Words foodGuideTip = "开张大吉！送你%d美食值";
inline constexpr Words foodGuideTip2 = "做出更好的菜就有美食值，攒够了来这里换皮肤和道具。";
}  // namespace LG::pig
