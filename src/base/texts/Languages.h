/*
 * Holds the Chinese texts as constant pointers, some of them whole sentences and others pieces to
 * be joined with names or numbers. Texts with "%d" or "%s" are patterns to fill, and those with
 * "%(" have the form that AM::removePattern reads. A nested namespace may reuse an outer name for
 * another word. Text.cpp takes its date words and the units of large numbers from here.
 */
#pragma once
// LG: the texts that the player reads. This header has those that several features use. Other texts are in a Texts.h
// beside their screens, in the same namespace. `AM::formatText` replaces "%d" and "%s".

namespace LG {
using Words = const char* const;

inline constexpr Words exitGame = "确定退出游戏?";
inline constexpr Words ljfwq = "正在连接服务器...";
inline constexpr Words diamondbuzu = "钻石不足";
inline constexpr Words coinbuzu = "金币不足";
inline constexpr Words huobibuzu = "货币不足";
inline constexpr Words chargeFailed = "这次没有付款";
inline constexpr Words ci = "次";
// In removePattern "%" makes the next character literal, so this one takes "(皮肤)" out of a name.
// formatText would leave the "%(" as it stands.
inline constexpr Words skinSplitStr = "%(皮肤%)";
inline constexpr Words killSplitStr = "%(击杀%)";
inline constexpr Words niChangSplitStr = "%(霓裳%)";
inline constexpr Words niChangChestSplitStr = "%(霓裳宝箱%)";
inline constexpr Words guajianSplitStr = "%(挂件%)";
inline constexpr Words guajianSplitStr2 = "挂件";
inline constexpr Words choujiangBuyTip = "买%d次";
inline constexpr Words alreadyHave = "已拥有";
inline constexpr Words convertTip = "转为";
inline constexpr Words todayFreeChouOver = "您的今日免费抽取次数已经用完，请明日再来";
inline constexpr Words reChouWillGet = "再抽%d次，必得稀有奖励";
// The "s" after "%d" is the unit: 15 gives "15s之内".
inline constexpr Words willNotRecept = "%ds之内不接受则默认拒绝邀请";
inline constexpr Words selfCancelMatchTip = "您取消了匹配";
// The blank in front parts it from a name; getFormatLogicStr would strip it.
inline constexpr Words somebodyCancelMatchTip = " 取消了匹配";
inline constexpr Words otherCancelMatchTip = "其他人取消了匹配";
inline constexpr Words matchCanceledTip = "匹配已取消";
inline constexpr Words otherInSettle = "队友还在结算中，请稍等一下喔~";
inline constexpr Words saijiInSettle = "等待下赛季开启，请稍后再来";
inline constexpr Words targetAlreadyInTeam = "对方已经在队伍中了，不能重复邀请";
inline constexpr Words getConfiglNul = "对局配置加载失败，请稍后再试";
inline constexpr Words saijiInfoGetFailed = "获取赛季奖励信息失败";
inline constexpr Words cancelInviteWithTip = "婉拒了您的邀请，并表示：";
inline constexpr Words waitRotateOver = "请等待转动结束";
inline constexpr Words legentSkin = "传说皮肤";
inline constexpr Words cannotFindSkin = "没有找到皮肤";
inline constexpr Words cannotFindAttr = "没有找到潜能";
inline constexpr Words changeTip = "换一换";
inline constexpr Words nohudong = "你最近和Ta没有往来哦";
inline constexpr Words inputCodeError = "您输入的邀请码有误，请检查后重新输入";
inline constexpr Words skinConvertTip = "已经拥有该皮肤,转换为";
inline constexpr Words collectNCount = "集齐%d个：";
inline constexpr Words notUnLock = "暂未解锁";
inline constexpr Words notInRank = "未上榜";
inline constexpr Words weizhi = "未知";  // for an unknown place
// Ends in a comma, as readNameTip2 goes on with the sentence. The two literals join without a
// blank, in the middle of the word "获得".
inline constexpr Words readNameTip1 =
    "根据国家新闻出版署颁布的《关于防止未成年人沉迷网络游戏工作的通知》，未实名认证的用户不得使用游戏服务。为了您可以获"
    "得正常的游戏体验，请尽快实名认证，";
inline constexpr Words readNameTip2 = "并领取我们为您准备的实名认证大礼包！";
inline constexpr Words copyGZHName = "Morvane官方";
inline constexpr Words exchangeOver = "该奖励本时段已兑换结束";

// fmSystemTime puts year, monty and mday behind its numbers. fromatDDHHMMSS has its own "天", "时",
// "分" and "秒", so a change here doesn't reach it.
inline constexpr Words year = "年";
inline constexpr Words monty = "月";
inline constexpr Words mday = "日";
// For a number of days, where mday is a day of the month.
inline constexpr Words day = "天";
inline constexpr Words hour = "小时";
inline constexpr Words littleHour = "时";
inline constexpr Words minute = "分";
inline constexpr Words second = "秒";
inline constexpr Words minuteAgo = "分钟前";
inline constexpr Words ganggang = "刚刚";
inline constexpr Words forever = "永久";
inline constexpr Words confirm = "确定";
inline constexpr Words cancel = "取消";
inline constexpr Words gameIsOver = "你离开太久，本局游戏已经结束";
inline constexpr Words exitWithNoDo = "对局已结束或房间已解散";
inline constexpr Words otherVersion = "游戏和服务器版本不同，都更新后才能同场对战";
inline constexpr Words beRefuseInvite = "对方拒绝了你的邀请";
inline constexpr Words inviteSuccess = "邀请已发送";
inline constexpr Words otherSide = "对方";
inline constexpr Words loginChatRsp = "聊天服登录返回";
inline constexpr Words lupingStart = "开始录屏";
inline constexpr Words lupingEnd = "录屏已结束";
inline constexpr Words xiugainicheng = "修改昵称";
inline constexpr Words setBattleSuccess = "出战成功";
inline constexpr Words setSuccess = "设置成功";
inline constexpr Words buySuccess = "购买成功";
inline constexpr Words activityNotOpen = "活动暂未开放";
inline constexpr Words willCome = "敬请期待";
inline constexpr Words activeNotStart = "活动尚未开始，敬请期待";
inline constexpr Words activeAlreadyEnd = "活动已结束";
inline constexpr Words getByCode = "通过主播码获得";
inline constexpr Words getByEvents = "运营活动产出";
inline constexpr Words serverDataLoadFailed = "数据加载失败，请稍后再试";
inline constexpr Words resourceIsLoading = "资源加载中，请稍候";
// Inside userinfoTip this name is hidden by another ge, "份".
inline constexpr Words ge = "个";

// The attributes that a skin changes in a match. `kind` is the value's unit: 1 none, 2 percent, 3 hundredths of a
// percent, 4 milliseconds.
struct Attribute {
    // Equals the place in propAttribute, from 0 to 10.
    int id;
    Words name;
    // With kind 3, 150 is 1.5 percent; with kind 4, 1500 is 1.5 seconds. Kinds 1 to 3 agree with
    // valueType in TaskKeys.h, but 4 means Nothing there.
    int kind;
};
inline constexpr Attribute propAttribute[] = {{0, "装扮值", 1},   {1, "初始长度", 1},     {2, "长度加成", 3},
                                              {3, "金币加成", 3}, {4, "击杀加成", 3},     {5, "加速消耗减少", 3},
                                              {6, "吸收范围", 2}, {7, "无敌时间", 4},     {8, "复活长度", 3},
                                              {9, "护盾时间", 4}, {10, "生存长度加成", 3}};

namespace limiteStr {
inline constexpr Words AlbumTitle = "申请相册权限";
inline constexpr Words AlbumContent =
    "我们将申请访问您的相册来满足您账号的更换头像和上传图片的需求，请允许我们访问您的相册";
inline constexpr Words SpeechTitle = "申请录音权限";
inline constexpr Words SpeechContent =
    "我们将申请使用您的麦克风来满足您录制语音签名和游戏内语音沟通的需求，请允许我们使用您的麦克风";
// The same words as in GPD, but as char pointers: == between two of them compares addresses, not
// letters.
inline constexpr Words TYPE_SHOW = "show";
inline constexpr Words TYPE_CLICK = "click";
inline constexpr Words TYPE_CLOSE = "close";
inline constexpr Words ENTRYTYPE_PAGE = "page";
inline constexpr Words ACTID_MORVANE = "morvane";
}  // namespace limiteStr

namespace loginTip {
inline constexpr Words fwqyc = "服务器开小差了，请稍后再试";
inline constexpr Words fwqycCWM = "服务器异常，错误码：";
inline constexpr Words fwqycLJFM = "网络连接失败，请检查网络后重试";
inline constexpr Words fwqycSB = "获取服务器失败，请重试";
// formatText puts a value in place of "%s"; without one the gap closes.
inline constexpr Words noServer = "连不上服务器%s，正在重试";
}  // namespace loginTip

// The words between sender, receiver, gift and number in a gift's banner.
namespace playGiftTip {
inline constexpr Words gives = "送给";
inline constexpr Words pieces = "个";
// Starts with its own comma, so it joins directly to what comes before.
inline constexpr Words cheer = "，快来围观！";
}  // namespace playGiftTip

namespace userinfoTip {
inline constexpr Words fasongLW = "发送礼物通知";
inline constexpr Words ninxiang = "向你";
inline constexpr Words zengsongle = "送了";
inline constexpr Words ge = "份";
inline constexpr Words shouhuzhiTS = "，守护值+";
inline constexpr Words xiugaiTX = "修改头像";
}  // namespace userinfoTip

namespace soulSnakeData {
// Not in order of size: "厘米" and "千米" come after "光年". An index stands for a fixed unit, so a new
// one belongs at the end.
inline constexpr Words length[] = {"米", "万米", "亿米", "光秒", "光年", "厘米", "千米"};
}  // namespace soulSnakeData

namespace palyerDataTip {
// formatValue adds these words and also compares them with para.sign, so a caller's sign must be
// exactly one of them; any other gives the number without a unit.
inline constexpr Words wan = "万";
inline constexpr Words yi = "亿";
}  // namespace palyerDataTip

namespace oneYuanRecharge {
inline constexpr Words overTip = "活动已结束";
}
}  // namespace LG
