#pragma once
// Charges and rewards players.
//
//     Goods price{.diamonds = 60};
//     if (std::string why = charge(call.account, price); !why.empty()) return refused(402, why);
//     return ok(reward(call, {.gold = 500, .props = {{ItemId::reviveCard, 2}}}));

#include <cstdint>
#include <string>

#include "server/Goods.h"
#include "server/LocalServer.h"

// Takes the price from the account and returns "". If the player can't pay, changes nothing and returns the reason, in
// words for the player.
std::string charge(Json& account, const Goods& price);
// Adds goods to the account and returns the reward record of the reply: `gold`, `diamonds`, `coin` and `prop`, a list
// of {id, num}. Gold and diamonds among the items go to the wallet, and VIP items extend the ad-free time. An item that
// the player can't use is replaced (Owned.h). Its row then also has `changeId` and `changeNum`. With a call, the record
// also has `dressInfo` if the dress value has risen since the last reward (Dress.h). Each rise is reported only once. If
// the game doesn't get the record now, or doesn't read its `dressInfo`, pass the account instead. Then the next reward
// reports the rise.
Json reward(Json& account, int64_t now, const Goods& goods);
[[nodiscard]] Json reward(Call& call, const Goods& goods);

void giveSkin(Json& account, int id);  // for good, even if it was lent before; a new skin raises the dress value

// The ad-free time that is left at `now` (in milliseconds), in seconds. -1 means forever, 0 none.
int64_t vipSeconds(const Json& account, int64_t now);
void addVip(Json& account, int64_t now, int64_t seconds);  // -1 means forever
int vipLevel(const Json& account);  // depends on the total of all payments; 0 for a player who has never paid
