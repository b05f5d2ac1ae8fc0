/*
 * Holds invitation texts, a hint for the first match and the modes' names as constants shared
 * between includers.
 */
#pragma once
// LG: the texts of team rooms.

#include "src/base/texts/Languages.h"

namespace LG::GroupInvite {
inline constexpr Words team = "来和我一起组队排位吧！", devour = "一起去黑洞里大吃一顿吧！";
}
namespace LG::teamData {
inline constexpr Words tip = "点这里，开始第一场组队排位";
}
namespace LG::season {
inline constexpr Words rankedTeams = "组队排位", blackHole = "黑洞大战";
}
