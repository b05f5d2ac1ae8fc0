#pragma once
// LG: what the common popups say.

#include "src/app/Tools/Languages.h"

namespace LG {
namespace currency {
inline constexpr Words diamond = "钻石";
inline constexpr Words coin = "金币";
}  // namespace currency

namespace getSkinData {
inline constexpr Words tip = "点这里，去皮肤屋换上新皮肤吧！";
}  // namespace getSkinData
}  // namespace LG
