#pragma once
// Questions about matches that screens outside of them ask, too.

#include <cstdint>
#include <string>

namespace FightTool {
// Segment 1 is the head; `bEnd`: it is the last one. An unknown skin looks like skin 1.
int getSkinBody(int64_t id, int index, bool bEnd);  // the number of the picture
// The segment's picture, or its animation ("spine/...") where the skin has one.
std::string getSkinImg(int64_t id, int index, bool bEnd);
}  // namespace FightTool
