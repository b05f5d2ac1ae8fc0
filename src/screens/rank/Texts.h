#pragma once
// LG: texts of the rank boards.

#include "src/base/texts/Languages.h"

namespace LG {
inline constexpr Words worldRank = "全国榜", bang = "榜", dangqian = "·当前";
inline constexpr Words beijing = "北京";
// Endings that are removed from a region's name, the longest first.
inline constexpr Words rankStrchar[] = {"特别行政区", "自治区", "省", "市"};
inline constexpr Words qihuanchenggong = "切换成功";
inline constexpr Words notCleared = "未通关";
inline constexpr Words noFamilyHere = "暂无任何家族上榜", seasonToCome = "等待赛季开启";
inline constexpr Words noFamily = "无家族", joinAFamily = "请先加入一个家族", familyNotRanked = "未上榜",
                       familyMustRank = "家族在上榜后才能在结算时获得对应的排名奖励";

namespace rankData {
inline constexpr Words tip = "这里是排行榜，看看你排第几名！";
inline constexpr Words jiangciTip[] = {"第", "名"};
inline constexpr Words rewardsInRows = "赛季的奖励就写在榜单里";
}  // namespace rankData

// Says when a board is settled and who gets rewards.
struct RankTip {
    Words when, paid;
};
// At index Period - 1.
inline constexpr RankTip rankTipText[] = {
    {"每晚24点结算", "前100名都有奖励"},      {"每周日24点结算", "前100名都有奖励"},
    {"每月最后一天结算", "前100名都有奖励"},  {"总榜记录最高纪录", "继续加油"},
    {"赛季结束时结算", "名次越高，奖励越多"}, {"上赛季已结算", "看看谁最厉害"}};
inline constexpr RankTip rankTipText_zudui = {"赛季结束时结算", "名次越高，奖励越多"};

}  // namespace LG
