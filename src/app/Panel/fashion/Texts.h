#pragma once
// LG: the dress value, its levels and its ranking.

#include "src/app/Tools/Languages.h"

namespace LG {
inline constexpr Words ranking = "排名 ";
inline constexpr Words upRank = "名";
}  // namespace LG
