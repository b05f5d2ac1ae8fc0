#pragma once
// LG: what the themed skins' event says.

#include "src/app/Tools/Languages.h"

namespace LG {
namespace niChangTurntable {
inline constexpr Words choujiangTip = "奖品已经全部抽完啦";
inline constexpr Words choudao = "抽到了", jiangli = " 奖励！";
inline constexpr Words congratulations = "恭喜";
inline constexpr Words duihuanbuzu = "兑换次数不足";
inline constexpr Words times = "次", unknown = "神秘奖品";
inline constexpr Words title = "霓裳转盘";
// The time of the event, and the prices of all draws, are put in.
inline constexpr Words rules =
    "1. 活动时间：%s。\n2. 每次抽奖消耗龙币，抽中的奖品不会再次出现，%s次必得全部奖品。\n3. "
    "每次抽奖消耗的龙币依次为：%s。\n4. "
    "龙币可用钻石兑换，也可在每日特惠里领取和购买。\n5. 活动结束后，剩余龙币会换成金币。";
inline constexpr Words piece = "个", between = "、";
inline constexpr Words freely = "免费领取", buys = "￥%s 购买", limit = "今日限购%s/1";
}  // namespace niChangTurntable
namespace niChangLCLX {
// Before and after what is to be reached: paid, spent, days.
inline constexpr Words tipNameList[][2] = {{"累计充值", "元"}, {"累计消费", "钻石"}, {"累计登录", "天"}};
inline constexpr Words tabs[] = {"累计充值", "累计消费", "累计登录"};
inline constexpr Words title = "霓裳盛典";
inline constexpr Words rules =
    "1. 活动时间：%s。\n2. 活动期间累计充值、累计消费钻石、累计登录达到要求，即可领取对应奖励。\n3. "
    "每份奖励只能领取一次，活动结束后不再补发。";
}  // namespace niChangLCLX
namespace niChangSkin {
inline constexpr Words title = "霓裳任务";
inline constexpr Words rules =
    "1. 活动时间：%s。\n2. 活动期间进阶、觉醒霓裳，完成任务即可领取奖励。\n3. 活动结束后，未领取的奖励不再保留。";
}  // namespace niChangSkin
namespace niChangShop {
inline constexpr Words yuanjia = "原价", dayTip = "今日限购", allTip = "活动限购";
inline constexpr Words title = "霓裳夜市", timeTitle = "时光夜市";
inline constexpr Words rules =
    "1. 活动时间：%s。\n2. 夜市里的好货先到先得，每日限购的商品0点补货。\n3. 买到的道具直接放进背包。";
}  // namespace niChangShop
}  // namespace LG
