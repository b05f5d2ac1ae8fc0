#pragma once
// Texts of the activity centre.

#include "src/base/texts/Languages.h"

namespace LG::actCenter {
inline constexpr Words goldDraw = "伊甸园";
inline constexpr Words dressValue = "装扮奖励";
inline constexpr Words timeShop = "时光商店";
inline constexpr Words rulesTime = "活动时间";
inline constexpr Words firstTip = "活动都在小蛇的肚子里，\n点一节看看吧！";

// The limited-time event
inline constexpr Words limitedTabs[] = {"限时兑换", "签到奖励", "任务奖励"};
inline constexpr Words swapped = "已兑换";
inline constexpr Words signedDays = "累计签到";
inline constexpr Words tooFew = "不足";

// The rewards for payments and spending
inline constexpr Words time = "活动时间：";
inline constexpr Words paidToday = "今日已充值", paidInAll = "当前已充值", spentToday = "今日已消费",
                       spentInAll = "当前已消费";
inline constexpr Words yuan = "元", diamonds = "钻石";

// The gold draw
inline constexpr Words edenRules =
    "1. 每天可以免费摇1次金苹果树。\n2. 用钻石可以摇1次，或一口气摇10次。\n3. 看视频也能摇，次数每天更新。\n4. "
    "摇下的金苹果会变成金币，运气好时翻倍！";
inline constexpr Words noAdsLeft = "今日次数已用完";
inline constexpr Words gold = "金币", doubledGold = "双倍金币";

// The time shop and the time cabin
inline constexpr Words free = "免费";
inline constexpr Words enoughPieces[] = {"皮肤碎片已集齐，快去合成吧！", "击杀特效碎片已集齐，快去合成吧！",
                                         "挂件碎片已集齐，快去合成吧！"};
inline constexpr Words cabinRules =
    "1. 小屋每天零点换一批珍藏，每件只有一份。\n2. 每天可以刷新几次，第一次免费，之后花费钻石。\n3. "
    "珍藏用钻石或时光币购买，时光币点右上角的加号获得。\n4. 活动结束后，剩下的时光币会换成金币。";

// The recharge ranking
inline constexpr Words rankTitle = "充值排行";
inline constexpr Words rankRules =
    "1. 活动期间，每充值1元获得10积分。\n2. 积分越高，排名越靠前；积分相同，先到的在前。\n3. "
    "排行榜每周一零点重新开始。\n"
    "4. 活动结束后，奖励按最终排名发放。\n5. 奖励会用邮件寄给你，记得去拿。\n6. 请适度消费，量力而行。";

// The skin night market
inline constexpr Words buyNow = "元购买";

// The space-time boxes
inline constexpr Words buy = "确定";
inline constexpr Words notQualified = "累计充值满598元，或拥有一件霓裳，就能兑换时空宝箱。";
}  // namespace LG::actCenter
