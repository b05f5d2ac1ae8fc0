#pragma once
// LG: the texts of the carnival.

#include "src/base/texts/Languages.h"

namespace LG::carnival {
inline constexpr Words activeClosed = "活动还没开始，敬请期待";
inline constexpr Words activeOver = "许愿已结束";
inline constexpr Words activeOverAndExchange = "积分赛已结束，快去兑换好物吧";
inline constexpr Words scExchangeNotice[] = {"恭喜 ", " 兑换了 "};
inline constexpr Words scActiveTime[] = {"第", "期 ("};
inline constexpr Words scRankTip[] = {"上榜就有欢乐币，名次越高越多\n", "第1名赢得本期大奖", "！"};
inline constexpr Words scHelpTip[] = {
    "做任务攒积分，积分越多排名越高。\n积分赛结束后，上榜的人按名次获得欢乐币，登录就到账。\n\n",
    "欢乐币可以在商店兑换好物，没花完的下一期还能用。\n\n",
    "实物奖品要填写收货信息，审核后寄出，进度在订单里看。每期每种实物限兑1件。\n\n"
    "每天还能许愿，看看大家最想要什么。",
    "每日任务：完成后领取积分，每天0点刷新。\n\n"
    "冲榜任务：登上前一天的榜单，积分自动到账，不用领取。\n\n"
    "积分决定名次：上榜就有欢乐币，拿它去商店换好物。积分赛结束后，积分不再增加。"};
inline constexpr Words integral = "积分 ";
inline constexpr Words noPlayer = "虚位以待";
inline constexpr Words jinxingzhong = "进行中", huodongJS = "活动已结束", todayyiDC = "今日已完成",
                       lingquCG = "积分+%d";
inline constexpr Words wishNumberTip = "今天还能许愿%d次", haveNoWishTimes = "今天的愿望许完啦",
                       thankForWish = "愿望收到啦！";
inline constexpr Words diamond = "钻石", coin = "金币", happyCoin = "欢乐币";
inline constexpr Words exchangeTip[] = {"花费", "\n兑换", "？"};
inline constexpr Words notInEnough = "%s不足";
inline constexpr Words changeItemSuccessTip = "兑换成功，包裹进度在订单里看";
inline constexpr Words modifyAddrLicenceTip = "请先勾选同意";
inline constexpr Words pleaseInputReceiverName = "请填写收货人", pleaseInputReceiverPhone = "请填写手机号",
                       pleaseInputReceiverAddr = "请填写地址";
}  // namespace LG::carnival

namespace LG::ordertip {
inline constexpr Words shouhuoren = "收货人：", lianxidizhi = "地址：", lianxidianhua = "手机号：";
inline constexpr Words shenhezhong = "审核中", fahuozhong = "发货中", jujue = "已拒绝", yiwancheng = "已完成";
inline constexpr Words xiugaiCG = "地址已修改", canshuCW = "收货信息不完整", jlbcx = "没有找到这个订单",
                       jlbxxxg = "这个订单不能再修改了", xiugaiSB = "修改失败，请稍后再试";
inline constexpr Words sureCG = "已确认收货", noSureSH = "包裹还在路上，收到再确认吧", sureSB = "确认失败，请稍后再试";
}  // namespace LG::ordertip

namespace LG {
// When the way of a parcel can't be shown: no such order; not sent yet; no news from the carrier yet; any other
// failure. The last text is for a parcel whose state isn't in wuliuStateData.
inline constexpr Words wuliuChaxuntip[] = {"没有找到这个订单", "包裹还没有寄出", "快递公司还没有消息，稍后再看看",
                                           "物流查询失败，请稍后再试", "运输中"};
struct ParcelState {
    Words key, name;
};
inline constexpr ParcelState wuliuStateData[] = {
    {"COLLECTED", "已揽收"}, {"TRANSPORT", "运输中"}, {"DELIVERING", "派送中"}, {"SIGNED", "已签收"}};
}  // namespace LG
