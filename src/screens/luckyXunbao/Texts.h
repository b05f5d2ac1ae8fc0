/*
 * Supplies the wording that the draw's windows show, as inline constants that several sources can
 * include.
 */
#pragma once
// LG: the texts of the lucky draw.

#include "src/base/texts/Languages.h"
#include "src/parts/popups/RulesPanel.h"

namespace LG {
namespace luckyXunbao {
inline constexpr Words skipAction = "以后都直接看结果吗？";
inline constexpr Words tipStr = "等灯塔停下来再换吧";
// `%d` must be filled with a number of great prizes before display.
inline constexpr Words reChouWillGet = "抽完%d个大奖，奖池换新";
inline constexpr Words switchXunbao = "大奖全部到手！奖池换上新奖品啦。";
}  // namespace luckyXunbao
// Each part pairs a heading with its body. Adjacent literals join into one string.
inline const std::vector<RulesPart> luckyXunbaoTip{
    {"怎么抽",
     "每抽1次，灯塔照亮一个救生圈，里面的奖品归你。照到大奖时，灯光会转向船帆，再选一个大奖。运气好时，照到别的救生圈也"
     "能多得一个大奖。"},
    {"大奖",
     "船帆上的大奖每个只出一次。集满次数，必得大奖。大奖全部抽完后，奖池换上新奖品，可以反复抽到。重复的装扮会变成碎片"
     "或金币。"},
    {"剩余时间", "时间到了，次数清零重来，船帆上的大奖也重新摆好。"}};
namespace limitedSkinLotteryData {
inline constexpr Words unknowItem = "神秘奖品";
}
}  // namespace LG
