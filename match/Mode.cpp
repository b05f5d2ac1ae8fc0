#include "match/Mode.h"

#include <algorithm>
#include <iterator>

namespace arena {
namespace {
constexpr Mode kModes[] = {
    {.id = endless, .revival = Revival::limited, .score = Score::length},
    {.id = survival,
     .revival = Revival::unlimited,
     .score = Score::length,
     .snakes = 19,
     .radius = 1700,
     .foodFactor = 0.3,
     .showsTime = true,
     .timid = 0.5,
     .greedy = 0.35,
     .place = "lava"},
    {.id = melee,
     .revival = Revival::limited,
     .score = Score::kills,
     .snakes = 24,
     .radius = 900,
     .showsTime = true,
     .streakSeconds = 4,
     .respawnSeconds = 1,
     .spawnDistance = 500,
     .longest = 300,
     .place = "comic"},
    {.id = domination,
     .revival = Revival::limited,
     .score = Score::percent,
     .snakes = 8,
     .radius = 800,
     .spawnDistance = 500,
     .place = "paper"},
    {.id = domination,
     .revival = Revival::limited,
     .score = Score::percent,
     .snakes = 24,
     .radius = 1900,
     .foodFactor = 0.3,
     .isPipe = true,
     .longest = 300,
     .timid = 0.6,
     .place = "steel"},
    {.id = team,
     .revival = Revival::withBonus,
     .score = Score::length,
     .isRoomMode = true,
     .snakes = 14,
     .teams = 3,
     .radius = 1700,
     .foodFactor = 0.8,
     .matchSeconds = 300,
     .keptShare = 1},
    {.id = devour,
     .revival = Revival::withBonus,
     .score = Score::weight,
     .isRoomMode = true,
     .snakes = 39,
     .radius = 2500,
     .foodFactor = 0.4,
     .matchSeconds = 240,
     .absorbed = 0.3,
     .droppedShare = 0.3,
     .keptShare = 0.4,
     .place = "space"},
};
constexpr int kPipe = 2;
}  // namespace

const Mode* Mode::of(int id, int variant) {
    const auto found = std::find_if(std::begin(kModes), std::end(kModes), [&](const Mode& mode) {
        return mode.id == id && mode.isPipe == (id == domination && variant == kPipe);
    });
    return found == std::end(kModes) ? nullptr : found;
}
}  // namespace arena
