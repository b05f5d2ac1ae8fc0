/*
 * Holds the festival's player-visible Chinese strings as inline constants, so the source files
 * that include them share one definition.
 */
#pragma once
// LG: the texts of the Mid-Autumn festival.

#include "src/base/texts/Languages.h"

namespace LG {
namespace moonData {
inline constexpr Words tip = "月亮一晚比一晚圆。做任务攒碎片，把小蛇请下月亮吧！";
}
namespace moonactivityTip {
inline constexpr Words wanchengQRWPZ = "这一晚还没到，再等等月亮";
inline constexpr Words qingwanchengQ = "这一晚还没到，先看看吧";
inline constexpr Words gongxiHCCG = "合成成功";
// Element 0 is the heading. The adjacent literals after it join into element 1, the whole body
// with its line breaks.
inline constexpr Words rules[] = {"活动规则",
                                  "1. 月亮渐圆的日子里，六个夜晚会依次开放。\n"
                                  "2. 每晚都有新任务，完成后可领取皮肤碎片和其他奖励。\n"
                                  "3. 碎片集齐后，点击“立即合成”就能得到皮肤；多出的碎片留在背包里。\n"
                                  "4. 部分奖励需要先看完视频，有免广告特权就能直接领取。\n"
                                  "5. 农历十八过后活动结束，没领的奖励会用邮件寄给你，要看视频的除外。"};
}  // namespace moonactivityTip
}  // namespace LG
