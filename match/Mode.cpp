#include "match/Mode.h"

#include <algorithm>
#include <iterator>

namespace arena {
namespace {
constexpr Mode kModes[] = {
    {.id = endless, .revival = Revival::counted, .score = Score::length},
    {.id = survival,
     .revival = Revival::any,
     .score = Score::length,
     .snakes = 19,
     .radius = 1700,
     .food = 0.3,
     .showsTime = true,
     .timid = 0.5,
     .greedy = 0.35,
     .place = "lava"},
    {.id = melee,
     .revival = Revival::counted,
     .score = Score::kills,
     .snakes = 24,
     .radius = 900,
     .showsTime = true,
     .streakSeconds = 4,
     .gone = 1,
     .away = 500,
     .longest = 300,
     .place = "comic"},
    {.id = domination,
     .revival = Revival::counted,
     .score = Score::share,
     .snakes = 8,
     .radius = 800,
     .away = 500,
     .place = "paper"},
    {.id = domination,
     .revival = Revival::counted,
     .score = Score::share,
     .snakes = 24,
     .radius = 1900,
     .food = 0.3,
     .winding = true,
     .longest = 300,
     .timid = 0.6,
     .place = "steel"},
    {.id = team,
     .revival = Revival::told,
     .score = Score::length,
     .contest = true,
     .snakes = 14,
     .teams = 3,
     .radius = 1700,
     .food = 0.8,
     .seconds = 300,
     .kept = 1},
    {.id = devour,
     .revival = Revival::told,
     .score = Score::weight,
     .contest = true,
     .snakes = 39,
     .radius = 2500,
     .food = 0.4,
     .seconds = 240,
     .absorbed = 0.3,
     .remains = 0.3,
     .kept = 0.4,
     .place = "space"},
};
constexpr int kPipe = 2;
}  // namespace

const Mode* Mode::of(int id, int variant) {
    const auto found = std::find_if(std::begin(kModes), std::end(kModes), [&](const Mode& mode) {
        return mode.id == id && mode.winding == (id == domination && variant == kPipe);
    });
    return found == std::end(kModes) ? nullptr : found;
}
}  // namespace arena
