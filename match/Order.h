#pragma once
// What a player does in a match, or what is done for one, as every machine hears of it. Whole numbers only: what is obeyed
// is what was written, to the last digit.

#include <string>

#include "engine/io/Json.h"

namespace arena {
struct Order {
    enum Kind : uint8_t {
        steer,
        revive,
        steerByPlayer,    // the player's own hand steers from now on
        steerByComputer,  // nobody's does: the snake steers itself
        die,              // on a play script's word
    };
    static constexpr int kStepsPerTurn = 1024, kStraightOn = -1;  // a heading is so many steps of a turn
    static constexpr int kWholeLength = 1000;                     // a revival keeps so many thousandths of the length

    Kind kind;
    uint8_t player;  // the place among the players
    bool boost = false;
    int16_t value = 0;  // a heading, or what a revival keeps

    bool operator==(const Order&) const = default;

    // A row of the match's messages; `ticksEarly`: by how many ticks it came too soon.
    std::string toRow(int64_t tick, int early) const;
    static Order read(const Json& row);
};
}  // namespace arena
