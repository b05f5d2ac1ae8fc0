/*
 * Holds the hall's wording as constants, grouped by the part of the hall that shows them.
 */
#pragma once
// LG: the hall's texts.

#include "src/base/texts/Languages.h"

namespace LG {
inline constexpr Words hightestScore = "最高纪录 ";
inline constexpr Words SCRankingReward = "嘉年华排行奖励";
inline constexpr Words devourSeason = "第%s赛季";

namespace hallTip {
inline constexpr Words yuePMJL = "无尽月榜奖励", zhouPMJL = "无尽周榜奖励", riPMJL = "无尽日榜奖励";
inline constexpr Words di = "第", saiji = "赛季";
}  // namespace hallTip

namespace reviveShop {
// The space at the end separates the label from the number that ReviveShop appends, as in "今日可领取
// 3". `later` follows the time of the countdown instead.
inline constexpr Words claimsLeft = "今日可领取 ", claimedAll = "今日已领取完", later = "后可领取";
inline constexpr Words exchangesLeft = "今日可兑换 ", exchangedAll = "今日已兑换完";
inline constexpr Words purchasesLeft = "今日可购买 ", yuan = "元";
}  // namespace reviveShop

namespace hallData {
inline constexpr Words tip = "新皮肤到手啦，快来皮肤屋换上吧！";
}
}  // namespace LG
