/*
 * Supplies the Chinese wording of the skin screens as compile-time constants, grouped in nested
 * namespaces by topic. Texts with `%s` or `%d` are patterns that a caller has to fill in; the
 * others are shown or joined as they stand. Two functions turn numbers into words, and both return
 * a usable name for numbers outside their range.
 */
#pragma once
// LG: the texts of the skin house.

#include <string>

#include "src/base/texts/Languages.h"

namespace LG {
inline constexpr Words conHcSuccess = "合成成功", yijihuo = " 已激活";
inline constexpr Words conJsSuccess = "解锁成功", xiugaiTXK = "修改展示信息";
namespace userinfoTime {
inline constexpr Words tian = "天", xiaoshi = "小时", fenzhong = "分钟";
}
inline constexpr Words jinhuapifu = "还没有可以进化的皮肤";
inline constexpr Words conJjSuccess = "进阶成功", conJxSuccess = "觉醒成功";
namespace niChangQuality {
inline constexpr Words tip = "品质属性";
// 8 and above share one name, 7 has its own, and everything lower gets the third, so 6 and 0 read
// alike.
inline std::string name(int quality) {
    if (quality >= 8) return "神裳";
    return quality == 7 ? "仙裳" : "霓裳";
}
}  // namespace niChangQuality
inline constexpr Words noJinhua = "不足，无法进化";
namespace skinHouse {
inline constexpr Words tipDevelop = "体验皮肤不能进化", evolved = "%s进化到%d级", opensAt = "进化等级达到%d级解锁",
                       opensFirst = "解锁后才能洗练";
inline constexpr Words dropBetter =
    "当前洗练属性品质高于原有品质且尚未保存，继续洗练将不会保留当前洗练属性，你确定要这样做吗?";
inline constexpr Words replace = "替换属性", continueRolling = "继续洗练", saved = "洗练属性保存成功！";
inline constexpr Words leftToday = "今日剩余%d次", usedUp = "次数已用完";
inline constexpr Words propBuzu = "材料不足";
inline constexpr Words currentAttributes = "当前属性", afterAdvancing = "进阶后", afterEvolving = "进化后",
                       unlock = "解锁", advance = "进阶", awaken = "觉醒";
inline constexpr Words untilAwakening = "距觉醒", untilTop = "还可进阶";  // followed by a number
inline constexpr Words overIn = "(%s后失效)", over = "已失效";
inline constexpr Words collected = "已收集 %d/%d", tryIt = "点这里，穿上你的新皮肤！";
inline constexpr Words outTimeDay = "剩余%d天", outTimeHour = "剩余%d小时", outTimeMinute = "剩余%d分钟";
inline constexpr Words buffOn = "buff加成中", buffOff = "未获得buff的加成", buffWaits = "等待下赛季开启";
}  // namespace skinHouse
// Returns the name of a place where the player gets pieces. `number` is a source of AM::jumpSkinDebrisPanel.
inline std::string way(int64_t number) {
    // The position is the source number, so a new place goes at the end: 0 gives "盲盒" and 16 gives
    // "长度活动".
    static constexpr const char* kAll[]{"盲盒",     "生存长度奖励", "中秋活动",   "赛季通行证", "许愿池",
                                        "中华美食", "霓裳转盘",     "霓裳盛典",   "免广告特权", "自选宝箱",
                                        "一元特惠", "排行榜",       "新春烟花会", "皮肤夜市",   "主播码",
                                        "签到",     "长度活动"};
    // The lower bound is tested too because `number` is signed; -1 and 17 both get the general
    // name.
    return number >= 0 && number < int64_t(std::size(kAll)) ? kAll[number] : "限时活动";
}
}  // namespace LG
