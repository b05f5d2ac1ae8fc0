/*
 * Chinese wordings as shared constants, some whole sentences and some fragments to be joined with
 * a name or number, plus a lookup from the kind of score to its noun.
 */
#pragma once
// The arena's own texts. match/Texts.h has those that a match announces.

#include <string>

#include "match/Mode.h"

namespace arena::texts {
inline const std::string kHitBorder = "你撞到了边界", kHit = "你撞上了 ";
inline const std::string kBeat = "击败 ", kInARow = "连杀！", kAbsorbed = "击杀吸收", kSpared = "护盾挡下了一击！",
                         kSparedAtBorder = "护盾救了你，小心边界！", kSparedAtHole = "护盾救了你，小心黑洞！";
// `kAmong` and `kPlaces` enclose a number: 进入前 + 3 + 名 reads "into the top 3".
inline const std::string kReached = "长度突破", kBest = "超越今日最佳！", kFirst = "登上第一名！", kAmong = "进入前",
                         kPlaces = "名";

inline const std::string kBurnt = "你被火球砸中了", kSwallowed = "你掉进了黑洞";
inline const std::string kKills = "击杀", kGoal = "目标", kRecord = "最佳", kBang = "啪!", kBoom = "砰!";
inline const std::string kMissing = "还差", kMore = "个！";
// `kDone` starts mid-phrase and needs a count before it, as in 5杀达成！
inline const std::string kDone = "杀达成！", kCrossed = "冲线！", kTheyCrossed = "对手冲线了", kTimeIsUp = "时间到！",
                         kArrived = "到达终点！", kFilled = "霸屏成功！";
inline const std::string kOurs = "我方  ", kTheirs = "对手  ";

inline const char* scoreName(Score score) {
    switch (score) {
        case Score::weight:
            return "体重";
        // Every score other than weight reads as length, including values added to the enum later.
        default:
            return "长度";
    }
}
}  // namespace arena::texts
