#pragma once
// What the arena writes.

#include <string>

#include "native/arena/Mode.h"

namespace arena::texts {
inline const std::string kMe = "我", kHitBorder = "你撞到了边界", kHit = "你撞上了 ";
inline const std::string kBeat = "击败 ", kInARow = "连杀!", kAbsorbed = "击杀吸收", kSpared = "护盾挡下了一击!",
                         kSparedAtBorder = "护盾救了你,小心边界!";
inline const std::string kReached = "长度突破 ", kBest = "超越今日最佳!", kFirst = "登上第一名!", kAmong = "进入前 ",
                         kPlaces = " 名";

inline const std::string kLeaveRing = "离开红圈", kStormComes = "火球风暴要来了!", kFeastComes = "糖果雨要来了!",
                         kHelmet = "拿到头盔,能多挡一次!", kBurnt = "你被火球砸中了";
inline const std::string kKills = "击杀", kGoal = "目标", kRecord = "最佳", kBang = "啪!", kBoom = "砰!";
inline const std::string kTook = "圈地 +", kHave = "已经占下 ", kCame = "前进到 ";

inline const std::string kDragon = "金龙", kDragonComes = "金龙出现了!围住它!", kOurDragon = "我们拿下了金龙!",
                         kTheirDragon = "金龙被对手拿下了";
inline const std::string kWeLead = "我们领先了!", kOvertaken = "被反超了,加油!", kSpurt = "最后冲刺!";
inline const std::string kOurs = "我方  ", kTheirs = "对手  ";
inline const std::string kSwallowed = "你掉进了黑洞", kTon = "体重突破 1 吨!", kLastFeast = "最后 20 秒,洞口全是糖!";

inline const char* scoreName(Score score) {
    switch (score) {
        case Score::weight:
            return "体重";
        default:
            return "长度";
    }
}
}  // namespace arena::texts
