/*
 * Supplies the wording of the shop's offers as compile-time constants, grouped in nested
 * namespaces by the offer they serve. Some entries are whole messages, others are fragments that a
 * screen joins with numbers or with differently coloured words. A changed fragment therefore has
 * to be read together with its neighbours in the code that joins them. Entries with `%s` are
 * templates whose gap is filled when they are shown.
 */
#pragma once
// LG: texts of the shop and its offers.

#include "src/base/texts/Languages.h"

namespace LG {
inline constexpr Words propnotEnough = "不足";
inline constexpr Words isbuy = "购买缺少的";
inline constexpr Words buyThem = "个吗？";

namespace shopColorCashData {
inline constexpr Words exchangeTip = "兑换成功";
inline constexpr Words exchange = "兑换钻石", canExchange = "可换%s钻石";
}  // namespace shopColorCashData

namespace firstRechangeTip {
inline constexpr Words xinyiPF = "先选一条喜欢的小蛇吧";
inline constexpr Words fuwuqiSJYC = "数据加载失败，请稍后再试";
}  // namespace firstRechangeTip

namespace oneYuanRecharge {
inline constexpr Words lqTip = "现在还没有可以领取的奖励";
inline constexpr Words unlocks = "元解锁";
inline constexpr Words worth = "价值";
inline constexpr Words diamonds = "钻";
}  // namespace oneYuanRecharge

namespace vipPrivilege {
inline constexpr Words yuan = "元";
inline constexpr Words dailyGift = "每日礼包";
inline constexpr Words levelGift = "等级礼包";
}  // namespace vipPrivilege

// VIP time, during which the player sees no ads.
inline constexpr Words vipNoSpecialAward = "暂无\n免广告特权";
inline constexpr Words vipAndroidTip = "特权期内，不看广告也能领奖励。订阅会自动续费，手机设置里随时可取消";
inline constexpr Words yuanjia = "原价%s元";

namespace vipData {
inline constexpr Words loneVip = "永久免广告";
inline constexpr Words tequan = "特权";
inline constexpr Words dingyue = "已订阅";
inline constexpr Words moneyDingyue = "元订阅";
inline constexpr Words moneyBuy = "元购买";
inline constexpr Words askPrice = "刷新价格";
inline constexpr Words renews = "自动续费";
inline constexpr Words once = "一次购买";
inline constexpr Words alreadyDingyue = "你已经订阅啦";
}  // namespace vipData

namespace vipFreeTip {
inline constexpr Words huaweiVipTitle = "订阅说明";
inline constexpr Words huaweiVipTip = "订阅会在到期前24小时内自动续费。想取消的话，在手机设置的“管理订阅”里关闭即可。";
inline constexpr Words xufeiTitle = "自动续费条款";
inline constexpr Words xufeiTip =
    "到期前24小时内按当前价格自动续费，可随时在手机设置里取消。取消后，已付费的时间仍然有效。";
inline constexpr Words xufeiTip2 = "请先同意自动续费条款";
// Follows the time left on a line of its own, so it can't stand as a sentence alone.
inline constexpr Words houguoqi = "后过期";
// Starts a sentence that continues with `jijiangDQ` or `yidaoqi`, then `daoqiWFXS`, `mianGG`,
// `detequanhe`, `lingquJL` and `qingJSCL`.
inline constexpr Words nindeTQ = "你的特权";
inline constexpr Words jijiangDQ = "即将到期";
inline constexpr Words yidaoqi = "已经到期";
inline constexpr Words daoqiWFXS = "，包括";
inline constexpr Words mianGG = "免广告";
inline constexpr Words detequanhe = "和";
inline constexpr Words lingquJL = "每日礼包";
inline constexpr Words qingJSCL = "。不续也能照常玩";
inline constexpr Words claim = "领取";
inline constexpr Words claimed = "已领取";
inline constexpr Words rareSkins = "绝版皮肤";
inline constexpr Words chooseOne = "选1";
// Follows the share of the price that remains, in tenths: 7.5 means 75% of the old price.
inline constexpr Words discount = "折";
inline constexpr Words chestInMail = "自选宝箱已用邮件寄给你";
}  // namespace vipFreeTip
}  // namespace LG
