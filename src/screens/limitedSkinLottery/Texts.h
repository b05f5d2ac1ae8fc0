#pragma once
// LG: the texts of the wish pool.

#include "src/base/texts/Languages.h"
#include "src/parts/popups/RulesPanel.h"

namespace LG {
namespace limitedSkinLotteryData {
inline constexpr Words tips[] = {"", "，集齐", "限定皮肤"};  // each one follows one of the server's three texts
inline constexpr Words addTips[] = {"再许愿", "次必得"};
}  // namespace limitedSkinLotteryData
inline const std::vector<RulesPart> limitedSkinLotteryTip{
    {"怎么许愿", "每次许愿投下钻石，马上得到一份奖品。许愿越多，月亮升得越高。"},
    {"限定皮肤", "月亮完整升起时，送出两旁泡泡里的大奖，然后沉回水里，为下一份大奖升起。重复的装扮会变成碎片或金币。"},
    {"剩余时间", "时间到了，月亮沉回水底，许愿次数清零重来。"}};
}  // namespace LG
