#pragma once
// A match of each kind of room, played by the same dice on every machine: what it comes to tells whether two programs
// play by the same rules, to the last digit.

#include "match/Field.h"

// All on one step of the ladder: high enough, unless told, that it counts for how the others play.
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

// Four players steer at random, fall, come back, and are away now and then.
inline uint32_t fixedMatch() {
    using arena::Order;
    uint32_t all = 0;
    for (const arena::ModeId id : {arena::team, arena::devour}) {
        const arena::Mode& mode = *arena::Mode::of(id);
        const auto field = arena::Field::ofRoom(mode, seatsOf(mode), Json::list({"3", "0", "7", "8"}), 7);
        arena::Chance dice(5);
        while (!field->decided()) {
            if (field->world().ticks() % 12 == 0) {
                Order order{Order::steer, uint8_t(dice.below(4))};
                order.value = int16_t(dice.below(Order::kStepsPerTurn));
                order.boost = dice.happens(0.2);
                const int what = dice.below(40);
                if (what == 0) order.kind = Order::steerByComputer;
                if (what == 1) order.kind = Order::steerByPlayer;
                if (!field->snakeOf(field->players()[order.player]).alive)
                    order.kind = Order::revive, order.value = 800;
                field->obey(order);
            }
            field->tick();
        }
        all = all * 31 + field->hash();
    }
    return all;
}
