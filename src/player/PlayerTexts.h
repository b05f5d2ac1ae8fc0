#pragma once
// Texts about the player's data.

#include "src/base/texts/Languages.h"

namespace LG {
// The ranked tiers, from the lowest. A full name adds the step: 黄金Ⅱ.
inline constexpr Words dwNames[] = {"青铜", "白银", "黄金", "铂金", "钻石", "星耀", "大师", "王者"};

inline constexpr Words attenSuccess = "关注成功";
inline constexpr Words newSaijiOpen = "新赛季已开启，快来领取奖励吧！";
inline constexpr Words powerWillOpen = "王者通行证即将开放，敬请期待";
inline constexpr Words withdrawn = "操作成功！请在“提现记录”中查看该订单的提现状态。";
}  // namespace LG
