#pragma once
// What the fight modes differ in: one row of data each.

#include <cstdint>

namespace arena {
enum ModeId : int { team = 1, endless = 3, survival = 4, melee = 6, domination = 8, devour = 11 };

// How a dead snake comes back.
enum class Revival : uint8_t {
    limited,    // so many times a match, on the game's word
    unlimited,  // on the game's word
    withBonus,  // as soon as the game tells what the revival adds
};

// What the ranking counts.
enum class Score : uint8_t { length, kills, percent, weight };

struct Mode {
    ModeId id;
    Revival revival;
    Score score;
    bool isRoomMode = false;  // among the players of a room, after the dress contest
    int snakes = 30;          // computer snakes
    int teams = 0;
    double radius = 2300;
    double foodFactor = 1;   // how much lies about, against the endless mode
    int matchSeconds = 0;    // a match lasts; 0: until the end of the player's snake
    bool showsTime = false;  // that has been played
    int streakSeconds = 10;  // the next kill of a row comes within them
    bool isPipe = false;     // the variant in which the way leads through a pipe
    // The computer snakes that come in the place of the dead: how soon, how far from the player, how long at most; and
    // which share of all is timid and greedy.
    double respawnSeconds = 2, spawnDistance = 1250, longest = 2600, timid = 0.35, greedy = 0.4;
    // Of a dead snake's length: what its killer has at once, what lies about, and what a computer snake of a room comes
    // back with.
    double absorbed = 0, droppedShare = 0.45, keptShare = 0.6;
    const char* place = "pond";  // where it takes place: a row of res/tables/places.json

    static const Mode* of(int id, int variant = 0);  // null: no such mode
};
}  // namespace arena
