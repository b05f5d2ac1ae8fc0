#pragma once
// The texts of common popups.

#include "src/base/texts/Languages.h"

namespace LG {
namespace currency {
inline constexpr Words diamond = "钻石";
inline constexpr Words coin = "金币";
}  // namespace currency

namespace getSkinData {
inline constexpr Words tip = "先点这里收下，再去皮肤屋换上它吧！";
}  // namespace getSkinData
}  // namespace LG
