/*
 * Supplies the fixed Chinese strings of one game screen and its pop-ups as compile-time constants.
 * Strings with %d are patterns that need a number filled in before display, while those ending in
 * a colon or an x are beginnings that a value follows. The arrays hold texts chosen by position,
 * so their order is part of their meaning.
 */
#pragma once
// LG: the texts of the food farm.

#include "src/base/texts/Languages.h"

namespace LG::pig {
inline constexpr Words resourcesLoadOver = "饭菜备好了，开席！";
inline constexpr Words activeEnd = "活动已结束";
inline constexpr Words second = "秒";
// Takes two numbers, the level first and the amount second: 5 and 200 give "升到Lv.5可得200美食值". Both
// are %d, so swapped arguments would still print, with the wrong meaning.
inline constexpr Words unlockWillGet = "升到Lv.%d可得%d美食值";
inline constexpr Words haveNoPosition = "盘子都满了，先合成或卖掉一道";
inline constexpr Words haveNotEnoughGold = "铜钱不足";
inline constexpr Words foodValueNotEnough = "美食值不足";
// Several limits share this wording but have a constant each, so a change here leaves the others
// as they are.
inline constexpr Words autoHcMaxTimes = "今日次数已用完";
inline constexpr Words getFreeFoodValueMaxTimes = "今日次数已用完";
inline constexpr Words conGetFoodValueNum = "获得%d美食值";
inline constexpr Words autoHc = "自动合成";
inline constexpr Words speedUp = "收益加速";
inline constexpr Words goldIncome = "铜钱收益x";
inline constexpr Words pleaseBuyFood = "再买%d道菜";
inline constexpr Words dragFoodLevelUp = "拖到一起，变成更好的一道";
inline constexpr Words clickGotoExchange = "美食值能换好东西，去看看";
inline constexpr Words foodGuideTip = "开张大吉！送你%d美食值";
inline constexpr Words foodGuideTip2 = "做出更好的菜就有美食值，攒够了来这里换皮肤和钻石。";

// The pop-ups
inline constexpr Words leftTimes = "剩余时间：";
inline constexpr Words haveNoSpeedUpTimes = "今日次数已用完";
inline constexpr Words todayLeftTimes = "今日剩余次数：";
inline constexpr Words cdLeftTimes = "歇一歇，%d秒后再来";
inline constexpr Words foodValue = "美食值";
inline constexpr Words coin = "铜钱";
inline constexpr Words diamond = "钻石";
inline constexpr Words speedUpTime = "加速时间";
inline constexpr Words normalFoodBox = "小食盒";
inline constexpr Words ge = "个";
inline constexpr Words highBox = "看视频，换成%d个小食盒";
inline constexpr Words openSuperBoxMaxTimeWithAd = "今日次数已用完";
inline constexpr Words doubleAwardTip = "双倍奖励已领取";
inline constexpr Words buyFoodWithFoodValueMaxTimes = "今日次数已用完";
inline constexpr Words haveNoLunpanTimeWithfv = "今日次数已用完";
inline constexpr Words haveNoLunpanTimeWithad = "今日次数已用完";
inline constexpr Words pigCaixi[] = {"街边小吃", "江南点心", "巴蜀火锅", "岭南早茶", "宫廷御膳"};
// The amounts in these texts, such as 1 hour or 3 boxes, are fixed and don't follow a changed
// reward.
inline constexpr Words lunpanTip[] = {"一碗美食值", "一桌美食值", "收益加速", "1小时铜钱", "24小时铜钱", "3个小食盒"};
inline constexpr Words handbookTitle[] = {"第一席", "第二席", "第三席", "第四席"};
inline constexpr Words foodHelpTip[] = {"完成今日订单，每一张都有美食值", "转转幸运转盘，运气好能得一整桌",
                                        "看个视频，免费领一份美食值", "做出新菜就升级，升级有奖励",
                                        "桌上掉下的美食罐，点一下就能领"};
inline constexpr Words pigRule1 = "怎么玩";
inline constexpr Words pigRule2 = "两道一样的菜拖到一起，就变成更好的一道。桌上的菜每秒都会赚铜钱，菜越好，赚得越多。";
inline constexpr Words pigRule3 = "美食值";
inline constexpr Words pigRule4 = "升级、订单、图鉴、转盘和美食罐都会给美食值。攒够了，就去“兑换”里换皮肤和钻石。";
// The 2 hours are written out too, so they must be kept equal to the real limit by hand.
inline constexpr Words pigRule5 = "离开以后，菜还会继续赚钱，最多攒2小时。铜钱和美食值只在这里使用，活动结束后清零。";
inline constexpr Words activeTime = "活动时间：";
}  // namespace LG::pig
