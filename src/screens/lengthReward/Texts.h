/*
 * Keeps the captions, tips and rules of the length rewards as inline constants, so that several
 * source files can include them.
 */
#pragma once
// LG: the texts of the rewards for length.

#include "src/base/texts/Languages.h"

namespace LG {
inline constexpr Words todayEndlessTotalLen = "今日总长度：", todaySurviveTotalScore = todayEndlessTotalLen;
inline constexpr Words lenRewardTips[] = {"无尽模式每局的长度累计领奖，每天0点重置",
                                          "生存模式每局的长度累计领奖，每天0点重置"};
inline constexpr Words totalLenLenthReach = "总长度达到 ", totalLenScoreReach = totalLenLenthReach;

namespace LengthReward {
inline constexpr Words wave = "第%s波奖励";
// %s gets the wave's number, which equals the login days that it needs.
inline constexpr Words mtjs = "第%s天登录后解锁这一波奖励";
inline constexpr Words tip[] = {"活动规则",
                                "1. 活动期间每登录一天，解锁一波奖励。\n"
                                "2. 无尽模式每局的长度都会累计，达到奖励下方的长度即可领取。\n"
                                "3. 部分奖励需要先看完视频；有免广告特权就能直接领取。"};
}  // namespace LengthReward
}  // namespace LG
