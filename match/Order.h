#pragma once
// An order steers or revives a player's snake. In a room, the server sends each order to the games of all players.
// Orders have only whole numbers, so that all games read exactly the same values.

#include <string>

#include "engine/io/Json.h"

namespace arena {
struct Order {
    enum Kind : uint8_t {
        steer,
        revive,
        steerByPlayer,    // from now on, the player steers
        steerByComputer,  // from now on, the computer steers
        die,              // for play scripts
    };
    // Headings are whole steps of a turn. `kStraightOn` keeps the heading.
    static constexpr int kStepsPerTurn = 1024, kStraightOn = -1;
    static constexpr int kWholeLength = 1000;  // a revival keeps a share of the length in thousandths

    Kind kind;
    uint8_t player;  // index among the players
    bool boost = false;
    int16_t value = 0;  // of `steer`: the heading; of `revive`: the share of the length that is kept

    bool operator==(const Order&) const = default;

    // Returns a row of the match's messages. `early`: by how many ticks the order reached the server before its tick.
    std::string toRow(int64_t tick, int early) const;
    static Order read(const Json& row);
};
}  // namespace arena
