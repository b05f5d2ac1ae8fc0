#pragma once
// What the fight modes differ in: one row of data each.

#include <cstdint>

namespace arena {
enum ModeId : int { team = 1, endless = 3, survival = 4, melee = 6, domination = 8, devour = 11 };

// How a dead snake comes back.
enum class Revival : uint8_t {
    counted,  // so many times a match, on the game's word
    any,      // on the game's word
    told,     // as soon as the game tells what the revival adds
};

// What the ranking counts.
enum class Score : uint8_t { length, kills, share, weight };

struct Mode {
    ModeId id;
    Revival revival;
    Score score;
    bool contest = false;  // among the players of a room, after the dress contest
    int snakes = 30;       // computer snakes
    int teams = 0;
    bool returns = true;  // dead computer snakes are replaced
    double radius = 2300;
    double closesTo = 0;         // the border closes in to this radius; 0: it stays
    int seconds = 0;             // a match lasts; 0: until the end of the player's snake
    const char* place = "pond";  // where it takes place: a row of res/tables/places.json

    static const Mode* of(int id);  // null: no such mode
};
}  // namespace arena
