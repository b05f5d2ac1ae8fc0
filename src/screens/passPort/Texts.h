/*
 * Holds the wording of the season pass as inline constants, which several source files can include
 * without defining them twice. The arrays are sentences cut in two: the caller joins the parts
 * around a value, so their order and the spacing at the cut matter.
 */
#pragma once
// LG: the texts of the season pass.

#include "src/base/texts/Languages.h"

namespace LG::txzData {
inline constexpr Words score = "积分 ";
inline constexpr Words level = "级";
inline constexpr Words limited = "赛季大奖";
inline constexpr Words levelCanGet = "级可领";
inline constexpr Words levelAlreadyGet = "级已领";
inline constexpr Words haveNoAward = "现在还没有可以领取的奖励";
inline constexpr Words maxLevel = "已经是最高等级啦";
inline constexpr Words saijiIsOver = "赛季已结束";
inline constexpr Words toMaxTimes = "已达上限";
inline constexpr Words buy = "购买";
inline constexpr Words loadAgain = "重新加载";
inline constexpr Words now = "现在";
inline constexpr Words reaches = "升到";
// The count goes between the parts: with 3, the text reads 可领取3种普通奖励.
inline constexpr Words canGet[] = {"可领取", "种普通奖励"};
inline constexpr Words currFree = "免费换一个任务？";
inline constexpr Words willCost[] = {"花费", "钻石，换一个任务？"};
inline constexpr Words willCostDone[] = {"花费", "钻石，直接完成任务？"};
inline constexpr Words refreshSuccess = "换好啦";
inline constexpr Words exchangeLimit = "限兑 ";
inline constexpr Words willunlock = "级解锁";
inline constexpr Words royal = "王者 ";
inline constexpr Words locked = "暂未解锁";
inline constexpr Words maxlimit = "已达上限";
inline constexpr Words scoreNotEnough = "通行证币不足";
inline constexpr Words havaAlready[] = {"你已经拥有", "，还要兑换吗？"};
inline constexpr Words kingLevels = "立即升%d级  ·  ";
inline constexpr Words kingTerms = "任务积分+%d%  ·  本赛季还剩%d天";
// TXZbigAward puts the highest level between the parts. With 60, the second line reads 升到60级可获得.
inline constexpr Words willGet[] = {"王者通行证\n升到", "级可获得"};
}  // namespace LG::txzData
