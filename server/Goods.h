#pragma once
// Money and items that a player earns or pays.

#include <cstdint>
#include <vector>

struct Prop {
    int id = 0;
    int64_t num = 0;
};

struct Goods {
    int64_t gold = 0, diamonds = 0, coin = 0;  // `coin` is the currency of events
    std::vector<Prop> props;
    Goods& operator+=(const Goods& more);  // one entry per item; gold and diamonds among the items become money
};

namespace ItemId {
enum : int {
    diamonds = 4,
    gold = 6,
    vipWeek = 20,
    vipMonth = 21,
    vipForever = 22,
    dragonCoin = 50,  // for the wheel of the themed skins
    familyCoin = 64,
    defaultFrame = 41000,
    reviveCard = 45001,
    ticket = 45002,
    bugle = 45011,
    vipDay = 45012,
    stepStone = 45023,
    awakeningStone = 45024,
    timedReviveCard = 45047
};
}
