#pragma once
// Texts of the themed skins' event.

#include "src/base/texts/Languages.h"
#include "src/parts/popups/RulesPanel.h"

namespace LG {
namespace niChangTurntable {
inline constexpr Words choujiangTip = "奖品已经全部抽完啦";
inline constexpr Words choudao = "抽到了", jiangli = " 奖励！";
inline constexpr Words duihuanbuzu = "兑换次数不足";
inline constexpr Words times = "次", unknown = "神秘奖品";
inline const std::vector<RulesPart> niChangTurntableTip{
    {"怎么抽",
     "每次抽奖消耗龙币。奖品按固定顺序送出，越往后越珍贵。抽中的奖品不会再次出现，抽完一圈，全部奖品都归你。"},
    {"抽奖消耗", "每次抽奖消耗的龙币依次为："},
    {"龙币", "用钻石可以兑换龙币，每日特惠里还能免费领取和购买。"},
    {"活动结束", "剩余的龙币会换成金币，用邮件寄给你。"}};
inline constexpr size_t pricesIn = 1;  // the prices of all draws are added to this part of the rules
inline constexpr Words piece = "个", between = "、";
inline constexpr Words buys = "￥%s 购买", limit = "今日限购%s/1";
}  // namespace niChangTurntable
namespace niChangLCLX {
// Before and after the number that the player must reach: money paid, diamonds spent, days with a login.
inline constexpr Words tipNameList[][2] = {{"累计充值", "元"}, {"累计消费", "钻石"}, {"累计登录", "天"}};
inline constexpr Words tabs[] = {"累计充值", "累计消费", "累计登录"};
inline const std::vector<RulesPart> niChangLCLXTip{
    {"活动规则",
     "活动期间累计充值、累计消费钻石、累计登录达到要求，即可领取奖励。每份奖励只能领取一次。"
     "活动结束后，没领的充值和消费奖励会用邮件寄给你，登录奖励不补发。"}};
}  // namespace niChangLCLX
namespace niChangSkin {
inline const std::vector<RulesPart> niChangSkinTip{
    {"活动规则", "活动期间进阶、觉醒霓裳，完成任务即可领取奖励。活动结束后，没领的奖励会用邮件寄给你。"}};
}  // namespace niChangSkin
namespace niChangShop {
inline constexpr Words yuanjia = "原价", dayTip = "今日限购", allTip = "活动限购";
inline const std::vector<RulesPart> niChangShopTip{
    {"活动规则", "夜市里的好货每人限购，每日限购的商品0点补货。买到的道具直接放进背包。"}};
}  // namespace niChangShop
namespace TimeBlackShop {
inline const std::vector<RulesPart> TimeBlackShopTip{
    {"活动规则", "时光夜市只摆几天，错过的好货会在这里再次出现。每日限购的商品0点补货，买到的道具直接放进背包。"}};
}  // namespace TimeBlackShop
}  // namespace LG
