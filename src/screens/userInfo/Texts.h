/*
 * Holds the wording of the profile's windows as constants, grouped in namespaces by the window or
 * feature that uses them. Some are whole messages, while others are pieces that the calling code
 * joins with a number or a name, so their spaces, signs and order are part of how they work. Being
 * inline, they can be included by several source files without clashing.
 */
#pragma once
// Texts of the profile.

#include "src/base/texts/Languages.h"

namespace LG {
inline constexpr Words signHolder = "写下你的个性签名";
inline constexpr Words male = "男", female = "女";
inline constexpr Words locationModifySuccess = "地区修改成功", ageModifySuccess = "年龄修改成功",
                       genderModifySuccess = "性别修改成功";
inline constexpr Words ageCannotBeNil = "请输入年龄";
// Both are beginnings: the value is meant to follow the plus sign or the colon directly.
inline constexpr Words zbValueAdd = "装扮值+", useTime = "使用时间：";
inline constexpr Words auditFailure = "未通过", inAudit = "审核中";
inline constexpr Words cannotUseWithAuditFailed = "图片没有通过审核，换一张试试吧",
                       cannotUseInAudit = "图片还在审核，通过后就能使用";
inline constexpr Words titleShowSuc = "称号已展示", titleUnShowSuc = "称号已取下";
inline constexpr Words gongShowSuc = "铜锣已开启", gongUnShowSuc = "铜锣已关闭";
// The texts with %d need a number formatted into them: 3 gives "第3名" and "全服第3名".
inline constexpr Words season = "赛季", rankWithNum = "第%d名", notInRank1 = "未上榜", rankWithNum1 = "全服第%d名";
inline constexpr Words changeHeadTip = "用自己的照片做头像，审核通过后才能使用";

inline constexpr Words noPlayer = "虚位以待";

namespace userinfoTip {
inline constexpr Words xiugaiTXK = "修改头像框";
inline constexpr Words inviteCode = "邀请码 ";
inline constexpr Words sui = "岁";
inline constexpr Words wuweizhi = "未知";
inline constexpr Words xiugaiCG = "修改成功";
inline constexpr Words cancelFocus = "取消关注TA吗？", unfollow = "取消关注", goBack = "返回";
// The order matters: first the notice that a block has been lifted, then the question asked before
// blocking.
inline constexpr Words addBlackTip[] = {"已取消屏蔽", "屏蔽后将不再收到该玩家的消息，确定屏蔽吗？"};
// The two halves enclose a level: 5 gives "对方装扮等级未达到5级，暂时不能私聊". The next pair works alike for the
// player's own level.
inline constexpr Words otherZbNotEnough[] = {"对方装扮等级未达到", "级，暂时不能私聊"};
inline constexpr Words selfZbNotEnough[] = {"你的装扮等级未达到", "级，暂时不能私聊"};
inline constexpr Words youTo = "你向", giftSent = "礼物送出啦", selectGift = "请先选择礼物";
inline constexpr Words jinbibuzu = "金币不足", liwubuzu = "背包里的礼物不够了";
inline constexpr Words mlValueAdd = "魅力值+", activeGet = "活动获得";
inline constexpr Words spotGuardTip = "不能点亮自己的守护之心", shouhuzhiZJ = "守护值增加";
inline constexpr Words noLover = "拍档会自己出现在这里，先去亲密关系里找一位吧",
                       noEveryrelation = "还没有亲密关系，先去结识新人吧";
inline constexpr Words cancelshowSucceed = "已取消展示", showSucceed = "展示成功";
inline constexpr Words guardTitle = "守护值", noOwnGuards = "还没有人守护你";
inline constexpr Words shouhuzhiTip =
    "给玩家送礼物，或点亮TA的守护之心，都会提升你对TA的守护值。\n\n守护值最高的玩家会出现在TA的名片上。";
inline constexpr Words yuyinBFL = "语音播放 ";
// The 8 is written into the text, so it doesn't follow if the limit is changed in code.
inline constexpr Words chenghaoDSX = "最多展示8个称号", yongjiuYX = "永久有效", xiaoyu1XS = "不足1小时";
inline constexpr Words tian = "天", xiaoshi = "小时";
// Endings for timeAgo, which puts the number right before them, as in "3小时前". justNow stands
// alone, without a number.
inline constexpr Words tianqian = "天前", xiaoshiqian = "小时前", fenzhongqian = "分钟前", miaoqian = "秒前",
                       justNow = "刚刚";
inline constexpr Words shenheWTG = "图片没有通过审核", zhengzaiSH = "图片正在审核", zhengzaiSHZ = "审核结束后才能删除";
inline constexpr Words starring = "今晚主演  ", arrives = " 驾到！";
inline constexpr Words thinkAgain = "我再想想";
inline constexpr Words charmTitle = "魅力值";
inline constexpr Words charmRule =
    "收到礼物会提升魅力值。\n\n魅力值越高，名片上的爱心越闪亮。\n\n魅力值还会计入魅力榜，所有玩家都能看到。";
}  // namespace userinfoTip

namespace skinData {
// The wardrobe uses these as tab titles and adds the number of items in brackets.
inline constexpr Words skin = "皮肤", niSkin = "霓裳", killEffect = "击杀", pandant = "挂件";
}

namespace homePage {
inline constexpr Words pb = "屏蔽", qxpb = "取消屏蔽";
inline constexpr Words jbTitle = "举报 ", jbMax = "补充说明最多50个字", jbSubmit = "举报已提交，感谢你的反馈";
}  // namespace homePage
}  // namespace LG
