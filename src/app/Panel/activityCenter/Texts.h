/*
 * Constant wording for the activity centre's pages; inline lets several sources include it and
 * still share one definition of each text.
 */
#pragma once
// LG: what the activity centre says.

#include "src/app/Tools/Languages.h"

namespace LG::actCenter {
inline constexpr Words goldDraw = "伊甸园";
inline constexpr Words dressValue = "装扮奖励";
inline constexpr Words timeShop = "时光商店";
// The wording speaks of events inside a little snake, whose segments are tapped to look at them.
inline constexpr Words firstTip = "活动都在小蛇的肚子里，点一节看看吧！";

// The limited-time event
inline constexpr Words limitedTabs[] = {"限时兑换", "签到奖励", "任务奖励"};
inline constexpr Words swapsLeft = "可兑换次数";
inline constexpr Words signedDays = "累计签到";
inline constexpr Words tooFew = "不足";

// The gold draw
inline constexpr Words edenRules =
    "1. 每天可以免费摇1次金苹果树。\n2. 用钻石可以摇1次，或一口气摇10次。\n3. 看视频也能摇，次数每天更新。\n4. 摇下的金苹果会变成金币，运气好时翻倍！";
inline constexpr Words noAdvertsLeft = "今日次数已用完";
inline constexpr Words gold = "金币", doubledGold = "双倍金币";
}  // namespace LG::actCenter
