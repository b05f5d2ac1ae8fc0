#pragma once
// LG: the texts of the mail window.

#include "src/base/texts/Languages.h"

namespace LG::mail {
inline constexpr Words cannotDelMail = "附件还没有领取，不能删除哦~";

// The windows that choose items from chests
inline constexpr Words choose = "自选宝箱";
inline constexpr Words browse = "宝箱预览";
inline constexpr Words owned = "你拥有";
inline constexpr Words ownedChests = "个自选宝箱，";
inline constexpr Words chooseAmong = "请在如下奖励中选择";
inline constexpr Words pieces = "个";
inline constexpr Words noChest = "你尚未拥有此类自选宝箱";
inline constexpr Words anyItem = "道具";
}  // namespace LG::mail
