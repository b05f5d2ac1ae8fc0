/*
 * Fixed lines for the results: rewards used up, results too low to earn any, a doubled reward, a
 * failed upload and a recording to save.
 */
#pragma once
// LG: the texts of the results.

#include "src/app/Tools/Languages.h"

namespace LG::finishData {
inline constexpr Words timesMaxLimit = "今日奖励次数已达上限";
inline constexpr Words lengthNotEnough = "长度不足，再接再厉哦~";
inline constexpr Words scoreNotEnough = "分数再高一点，就有奖励啦";
inline constexpr Words claimed = "奖励已翻倍领取";
inline constexpr Words sendDataFailed = "网络异常，成绩上传失败";
inline constexpr Words lupingtip = "精彩对局已录制，点击保存吧~";
}  // namespace LG::finishData
