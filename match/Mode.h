#pragma once
// The rules in which the game modes differ, one row of data for each mode.

#include <cstdint>

namespace arena {
// The game calls these numbers `fightModel`. `team` is the ranked teams, `devour` the black hole.
enum ModeId : int { team = 1, endless = 3, survival = 4, melee = 6, domination = 8, devour = 11 };

// How a dead snake returns to the match.
enum class Revival : uint8_t {
    limited,    // a limited number of times, if the player accepts the game's offer
    unlimited,  // as often as the player accepts the offer
    withBonus,  // as soon as the game has sent the bonus of the revival
};

// The value by which snakes are ranked.
enum class Score : uint8_t { length, kills, percent, weight };

struct Mode {
    ModeId id;
    Revival revival;
    Score score;
    bool isRoomMode = false;  // played by the members of a room, after a dress contest
    int snakes = 30;          // number of computer snakes
    int teams = 0;            // 0: everybody plays alone
    double radius = 2300;     // of the field, in points
    double foodFactor = 1;    // amount of food, compared with the endless mode
    int matchSeconds = 0;     // duration of a match; 0: it ends with the player's snake
    bool showsTime = false;   // the screen shows how long the match has lasted
    int streakSeconds = 10;   // a kill within this time after the last one continues the streak
    bool isPipe = false;      // the variant in which the player follows a spiral pipe to its centre
    // A new computer snake replaces a dead one after `respawnSeconds`, at least `spawnDistance` points from the player,
    // with a length of at most `maxLength`. The computer snakes that are neither timid nor greedy hunt.
    double respawnSeconds = 2, spawnDistance = 1250, maxLength = 2600, timidShare = 0.35, greedyShare = 0.4;
    // Shares of a dead snake's length: added to its killer, left behind as food, and kept by a computer snake of a room
    // when it revives.
    double absorbedShare = 0, droppedShare = 0.45, keptShare = 0.6;
    // Matches are easiest up to the first of these tiers, and hardest from the second on (Field::rankDifficulty). If
    // both are 0, the players' tiers don't matter.
    int lastEasyTier = 0, hardestTier = 0;
    const char* scenery = "pond";  // the arena's scenery: a row of res/tables/places.json

    static const Mode* of(int id, int variant = 0);  // null: no such mode; `variant`: of screen domination
};
}  // namespace arena
