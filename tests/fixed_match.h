#pragma once
// Plays the same match on every machine, once for each room mode. The hash of the results is the same only for programs
// that play by the same rules.

#include "match/Field.h"

// Returns the seats of a room. All players have the same rank, which by default is high enough to make the computer
// snakes play better.
inline Json seatsOf(const arena::Mode& mode, const Json& rankId = 30113) {
    Json battle = Json::list();
    for (int i = 0; i <= mode.snakes; ++i)
        battle.push({{"accid", std::to_string(i)},
                     {"teamId", mode.teams ? i % mode.teams + 1 : 1},
                     {"skinId", 1 + i % 5},
                     {"rankId", rankId},
                     {"nickname", "n"}});
    return battle;
}

// Returns the hash of the matches. Four players steer at random, die, revive, and sometimes let the computer steer.
inline uint32_t hashOfFixedMatch() {
    using arena::Order;
    uint32_t hash = 0;
    for (const arena::ModeId id : {arena::team, arena::devour}) {
        const arena::Mode& mode = *arena::Mode::of(id);
        const auto field = arena::Field::ofRoom(mode, seatsOf(mode), Json::list({"3", "0", "7", "8"}), 7);
        arena::Chance dice(5);
        while (!field->isDecided()) {
            if (field->world().ticks() % 12 == 0) {
                Order order{Order::steer, uint8_t(dice.below(4))};
                order.value = int16_t(dice.below(Order::kStepsPerTurn));
                order.boost = dice.happens(0.2);
                const int event = dice.below(40);
                if (event == 0) order.kind = Order::steerByComputer;
                if (event == 1) order.kind = Order::steerByPlayer;
                if (!field->snakeOf(field->players()[order.player]).alive) {
                    order.kind = Order::revive;
                    order.value = 800;
                }
                field->obey(order);
            }
            field->tick();
        }
        hash = hash * 31 + field->hash();
    }
    return hash;
}
