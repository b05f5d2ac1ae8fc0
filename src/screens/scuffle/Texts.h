#pragma once
// LG: texts of the melee mode.

#include "src/base/texts/Languages.h"

namespace LG::SurviveData {
inline constexpr Words killCountTitle = "击杀达到 ";
inline constexpr Words unlockTips1 = "新难度“", unlockTips2 = "”已解锁！";
inline constexpr Words FinishTips1 = "热身完毕，再来一局！";
inline constexpr Words FinishTips2 = "今日奖励次数已达上限";
}  // namespace LG::SurviveData
