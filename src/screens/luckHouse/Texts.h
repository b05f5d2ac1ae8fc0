/*
 * Holds the strings as inline constants, so that several source files can include the header and
 * still share one definition of each.
 */
#pragma once
// LG: the texts of the divination house.

#include "src/base/texts/Languages.h"

namespace LG {
inline constexpr Words divinationNotEnough = "占卜币不足，做任务就能得";
inline constexpr Words toadyZbTimesOver = "今日次数已用完";
inline constexpr Words demonName = "捣蛋鬼";
inline constexpr Words getDivinationCoin = "获得%d个占卜币";
inline constexpr Words soldOut = "售罄";
inline constexpr Words wzrySkin = "限定皮肤", legendSkin = "传说皮肤", jdCard = "豪华礼包";
namespace lhData {
inline constexpr Words qi = "期";
}
}  // namespace LG
