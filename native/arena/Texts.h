#pragma once
// What the arena writes.

#include <string>

#include "native/arena/Mode.h"

namespace arena::texts {
inline const std::string kMe = "我", kHitBorder = "你撞到了边界", kAbsorbed = "击杀吸收", kBeat = "击败 ",
                         kInARow = "连杀!", kReached = "长度突破 ";

inline const char* scoreName(Score score) {
    switch (score) {
        case Score::weight:
            return "体重";
        case Score::share:
            return "占屏";
        default:
            return "长度";
    }
}
}  // namespace arena::texts
