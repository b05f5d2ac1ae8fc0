#pragma once
// The stages of the classic mode, as far as the server does not send them itself.

#include "src/base/tables/GameData.h"
#include "src/screens/four/FourBoard.h"

struct ClassicStage {
    ClassicStage(const Json& row, int64_t id);
    int64_t id, nextLevel;  // nextLevel: 0 after the last
    int passPoint;          // the top score, which ends a run
    std::string picture;
    FourBoard::Rules rules;  // but for the step time and the length at the start
};

namespace FourData {
extern Table<ClassicStage> classicStage;
extern Table<PlainRow> classicChapter;
FourMap map(int64_t stage);  // none for a stage without a file that can be read
}  // namespace FourData
