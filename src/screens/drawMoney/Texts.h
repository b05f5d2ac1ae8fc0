/*
 * Holds the texts of the ticket draws in two groups: rules, privacy and task hints in the first
 * namespace, and the labels and tips of the exchange, payee and record windows in the second.
 * Placeholders such as %d are filled in by the calling code, so a changed text must keep their
 * number and order.
 */
#pragma once
// LG: texts of the ticket draws.

#include "src/base/texts/Languages.h"

namespace LG::playGameAndAttentionToPlane {
inline constexpr Words doneToday = "今日已全部完成", stillToDo = "还可完成%d次";
inline constexpr Words drawNilTips = "这一期的奖票不能兑换", drawNilMoneyTips = "这一期暂不支持提现";
inline constexpr Words privacy = "隐私协议";
inline constexpr Words wujin_yinsixieyi =
    "提现时需要填写姓名和收款账号，只用于把这一笔钱付给你，不会保存在手机里，也不会给别人看。\n\n"
    "未满18岁，请先和家长商量，再由家长帮你填写。";
// Both names share one text, so an edit above changes both.
inline constexpr Words yaoqing_yinsixieyi = wujin_yinsixieyi;
// The numbers are part of the texts. After inserting or removing a rule, the following ones need
// new numbers.
inline constexpr Words rules[] = {  // of the draw for matches
    "1. 每天第一次抽奖免费，之后每次用1张电影票。", "2. 每天完成无尽模式的任务，就能领电影票。",
    "3. 抽到的奖票可以兑换钻石，每一档都有次数。", "4. 胶片停在哪一格，就得到哪一格的奖品，奖品马上到账。",
    "5. 活动结束后，剩下的奖票会换成金币，用邮件寄给你。"};
inline constexpr Words rulesT[] = {  // of the draw for friends
    "1. 每天第一次抽奖免费，之后每次用1张电影票。", "2. 每天关注新朋友，就能领电影票。",
    "3. 抽到的奖票可以提现，每一档都有次数。", "4. 提现要填写姓名和收款账号，审核后到账，进度在提现记录里看。",
    "5. 活动结束后，剩下的奖票会换成金币，用邮件寄给你。"};
}  // namespace LG::playGameAndAttentionToPlane

namespace LG::drawMoney {
// perDiamond and perYuan are appended directly to the ratio: a ratio of 10 reads "10奖票=1钻石".
inline constexpr Words mine = "我的", perDiamond = "奖票=1钻石", perYuan = "奖票=1元", soFar = "已累计 ",
                       expected = "预计可得 ";
inline constexpr Words notice = "说明";
inline constexpr Words withdrawDesc1 =
    "奖票够了就能兑换，每一档的次数每期都会重置。兑换后马上到账，在提现记录里可以查看。";
inline constexpr Words withdrawDesc2 =
    "奖票够了就能提现，每一档的次数每期都会重置。提现审核后到账，进度在提现记录里查看。";
inline constexpr Words chooseOneGear = "先选一档吧", noTimes = "这一档的次数用完啦";
// confirm() in MoneyExchangeDiamond uses its flag isMoney_ as the index, so the order must stay.
inline constexpr Words ticketNotEnough[] = {"奖票不足，再去抽几次吧",
                                            "奖票不足，再去抽几次吧"};  // for diamonds, for money
inline constexpr Words wxCommissionRate = "手续费%d%", withdrawOk = "提现%d元";
inline constexpr Words shortTime = "刚刚", remain = "剩余", nameEmpty = "请填写姓名", accountEmpty = "请填写收款账号";
inline constexpr Words yuan = "元";
}  // namespace LG::drawMoney
