#pragma once
// The one place where a player's record gains and loses things. Nothing falls below zero, and what is
// refused changes nothing.
//
//     Goods price{.diamonds = 60};
//     if (std::string why = charge(call.account, price); !why.empty()) return refused(402, why);
//     return ok(reward(call, {.gold = 500, .props = {{ItemId::reviveCard, 2}}}));

#include <cstdint>
#include <string>

#include "server/Goods.h"
#include "server/LocalServer.h"

// "" when it was paid, else why not, as the player reads it.
std::string charge(Json& account, const Goods& price);
// Books it and returns it as the reply's reward record: `gold`, `diamonds`, `coin`, `prop` [{id, num}]. Currencies
// among the props go to the wallet, VIP items to the ad-free time, and what would be of no use becomes something else
// (Owned.h), which its row tells as `changeId` and `changeNum`. With a call, it also tells of a dress value that
// has risen since the last reward (`dressInfo`, Dress.h).
Json reward(Json& account, int64_t now, const Goods& goods);
Json reward(Call& call, const Goods& goods);

void giveSkin(Json& account, int id);  // for good, also when it was lent. A new one raises the dress value

// The ad-free time: seconds left at `now` (in milliseconds), -1 for ever, 0 none.
int64_t vipSeconds(const Json& account, int64_t now);
void addVip(Json& account, int64_t now, int64_t seconds);  // -1: for ever
int vipLevel(const Json& account);                         // by all that was ever paid; 0: none yet
