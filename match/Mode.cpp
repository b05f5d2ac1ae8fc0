/*
 * Holds the rules of the modes as a constant table and finds the row for an id and a variant. A
 * row names just the fields that differ from the defaults in Mode.h, so a changed default reaches
 * the rows that leave it out. The table lasts as long as the program, so a field can keep a
 * reference to its row.
 */
#include "match/Mode.h"

#include <algorithm>
#include <iterator>

namespace arena {
namespace {
// Initializers must follow the order of the fields in Mode. Defaults count too: the pipe's timid
// share of 0.6 and the default greedy share of 0.4 leave no hunters.
constexpr Mode kModes[] = {
    {.id = endless, .revival = Revival::limited, .score = Score::length},
    {.id = survival,
     .revival = Revival::unlimited,
     .score = Score::length,
     .snakes = 19,
     .radius = 1700,
     .foodFactor = 0.3,
     .showsTime = true,
     .timidShare = 0.5,
     .greedyShare = 0.35,
     .scenery = "lava"},
    {.id = melee,
     .revival = Revival::limited,
     .score = Score::kills,
     .snakes = 24,
     .radius = 900,
     .showsTime = true,
     .streakSeconds = 4,
     .respawnSeconds = 1,
     .spawnDistance = 500,
     .maxLength = 300,
     .scenery = "comic"},
    {.id = domination,
     .revival = Revival::limited,
     .score = Score::percent,
     .snakes = 8,
     .radius = 800,
     .spawnDistance = 500,
     .scenery = "paper"},
    {.id = domination,
     .revival = Revival::limited,
     .score = Score::percent,
     .snakes = 24,
     .radius = 1900,
     .foodFactor = 0.3,
     .isPipe = true,
     .maxLength = 300,
     .timidShare = 0.6,
     .scenery = "steel"},
    {.id = team,
     .revival = Revival::withBonus,
     .score = Score::length,
     .isRoomMode = true,
     .snakes = 14,
     .teams = 3,
     .radius = 1700,
     .foodFactor = 0.8,
     .matchSeconds = 300,
     .keptShare = 1,
     .lastEasyTier = 30106,
     .hardestTier = 30125},
    {.id = devour,
     .revival = Revival::withBonus,
     .score = Score::weight,
     .isRoomMode = true,
     .snakes = 39,
     .radius = 2500,
     .foodFactor = 0.4,
     .matchSeconds = 240,
     .absorbedShare = 0.3,
     .droppedShare = 0.3,
     .keptShare = 0.4,
     .lastEasyTier = 30101,
     .hardestTier = 30121,
     .scenery = "space"},
};
constexpr int kPipeVariant = 2;  // in the game's numbers
}  // namespace

// Domination has two rows: variant 2 finds the pipe, any other number the plain one. Other ids
// ignore the variant.
const Mode* Mode::of(int id, int variant) {
    const auto found = std::find_if(std::begin(kModes), std::end(kModes), [&](const Mode& mode) {
        return mode.id == id && mode.isPipe == (id == domination && variant == kPipeVariant);
    });
    return found == std::end(kModes) ? nullptr : found;
}
}  // namespace arena
