#pragma once
// LG: texts of the backpack and of its chests.

#include "src/base/texts/Languages.h"

namespace LG::backPack {
inline constexpr Words nothing = "暂无任何%s哦~";
inline constexpr Words details = "查看详情";
inline constexpr Words runOut = "道具已过期";
inline constexpr Words daysLeft = "%s天%s小时道具失效";
inline constexpr Words hoursLeft = "%s小时%s分道具失效";
inline constexpr Words soonOver = "后道具失效";

inline constexpr Words chooseOne = "请选择一种";
inline constexpr Words noMore = "达到最大上限";
inline constexpr Words chooseAmong = "请在如下奖励中选择";
inline constexpr Words pieces = "个";
}  // namespace LG::backPack
