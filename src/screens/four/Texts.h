/*
 * Holds the classic mode's texts, where an array has the pieces that go around inserted values.
 */
#pragma once
// LG: the texts of the classic mode.

#include "src/base/texts/Languages.h"

namespace LG::four {
inline constexpr Words locked = "通关前一关/章后解锁！";
inline constexpr Words limitBegins = "开始挑战极限";
inline constexpr Words noStage = "这一关还没有开放";
inline constexpr Words stage[] = {"第", "关"};
inline constexpr Words chapter[] = {"第", "章"};
inline constexpr Words toReach = "分数达到";
inline constexpr Words score = "得分：";
inline constexpr Words unranked = "未上榜";
inline constexpr Words ownRank = "我的排名：";
inline constexpr Words power = "体力";
// Takes two strings, one on each side of the colon.
inline constexpr Words powerAt = "%s:%s时 可领取";
inline constexpr Words powerClaimed = "体力领取成功";
inline constexpr Words powerBought = "体力购买成功";
inline constexpr Words buysLeft[] = {"今日还可购买", "次"};
// With 120 points missing, the pieces give 还差120分即可进入排行榜，坚持住！
inline constexpr Words toBoard[] = {"还差", "分即可进入排行榜，坚持住！"};
// Takes two values: the missing points, then the rank to overtake.
inline constexpr Words toOvertake[] = {"还差", "分即可超越挑战榜第", "名，坚持就是胜利！"};
inline constexpr Words history = "你创造了历史！请努力下去，让它成为永恒的传奇!";
inline constexpr Words claimed = "已领取";
}  // namespace LG::four
