/*
 * Keeps the wording of the results as constants, so that screens refer to a text by name. `theme`
 * and `placeScore` contain `%s` and must be formatted before they are shown.
 */
#pragma once
// LG: the texts of the results.

#include "src/base/texts/Languages.h"

namespace LG::finishData {
inline constexpr Words timesMaxLimit = "今日奖励次数已达上限";
inline constexpr Words lengthNotEnough = "再长一点，就有奖励啦", scoreNotEnough = lengthNotEnough;
inline constexpr Words claimed = "奖励已翻倍领取";
inline constexpr Words sendDataFailed = "网络异常，成绩上传失败";
inline constexpr Words theme = "皮肤屋 · %s";
inline constexpr Words lupingtip = "精彩对局已录制，点击保存吧~";
// Matches with other players
inline constexpr Words rank[] = {"我们队拿到了第", "名"};
inline constexpr Words add1Star = "胜利！段位加1颗星", add0Star = "下一局，目标第一名！";
inline constexpr Words unpaid = "大半局你都不在，这局没有奖励";
inline constexpr Words finish1tip[] = {"长度 ", "击杀 "}, finish11tip = "体重 ";
inline constexpr Words time = "游戏时长";
inline constexpr Words exitTeamTip = "停留太久，已离开队伍";
inline constexpr Words rules = "排位规则";
// The numbers are plain text, so a change to the length of 4000 or to the stars must be repeated
// here by hand.
inline constexpr Words ruleText =
    "三队同场，五名队员的长度加起来先到4000的队伍获胜；时间到时，总长度最长的队伍获胜。\n"
    "第一名加1颗星，第二名不变，第三名扣1颗星。\n"
    "倒下会失去一半长度。拿下金龙，全队都会变强。";
inline constexpr Words score = "本局得分", placeScore = "第 %s 名", dressScore = "装扮值加成", mvpScore = "MVP得分";
}  // namespace LG::finishData
