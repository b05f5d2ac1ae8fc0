#pragma once
// The design tables and the maps of the classic mode's stages.

#include "src/base/tables/GameData.h"
#include "src/screens/four/FourBoard.h"

struct ClassicStage {
    ClassicStage(const Json& row, int64_t id);
    int64_t id, nextLevel;  // nextLevel: 0 for the last stage
    int passPoint;          // the highest possible score; the run ends when it is reached
    std::string picture;
    FourBoard::Rules rules;  // without `step` and `length`, which the server sends
};

namespace FourData {
extern Table<ClassicStage> classicStage;
extern Table<PlainRow> classicChapter;
FourMap map(int64_t stage);  // converts to false if the stage has no readable map
}  // namespace FourData
