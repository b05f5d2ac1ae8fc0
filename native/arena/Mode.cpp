/*
 * Holds the table of fight modes and finds a row by its id.
 */
#include "native/arena/Mode.h"

#include <algorithm>
#include <iterator>

namespace arena {
namespace {
// Fields that a row leaves out keep the defaults from Mode.h, so changing a default there changes
// these modes, too. The initializers must follow the order in which Mode declares its fields.
constexpr Mode kModes[] = {
    {.id = endless, .revival = Revival::counted, .score = Score::length},
    {.id = survival,
     .revival = Revival::any,
     .score = Score::length,
     .snakes = 49,
     .returns = false,
     .radius = 2700,
     .closesTo = 500,
     .seconds = 300},
    {.id = melee, .revival = Revival::counted, .score = Score::kills, .radius = 1900},
    {.id = domination, .revival = Revival::counted, .score = Score::share, .snakes = 18, .radius = 1700},
    {.id = team,
     .revival = Revival::told,
     .score = Score::length,
     .contest = true,
     .snakes = 14,
     .teams = 3,
     .radius = 1800,
     .seconds = 240},
    {.id = devour,
     .revival = Revival::told,
     .score = Score::weight,
     .contest = true,
     .snakes = 11,
     .radius = 1700,
     .seconds = 180},
};
}  // namespace

// The pointer leads into the constant table, so it stays valid and the caller must not delete it.
const Mode* Mode::of(int id) {
    const auto found =
        std::find_if(std::begin(kModes), std::end(kModes), [&](const Mode& mode) { return mode.id == id; });
    return found == std::end(kModes) ? nullptr : found;
}
}  // namespace arena
