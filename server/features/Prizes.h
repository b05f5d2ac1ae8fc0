#pragma once
// Draws prizes at random and grants them.

#include <string_view>
#include <vector>

#include "server/LocalServer.h"
#include "server/Owned.h"

// Returns a player's next random number, from 0 up to 1. It depends only on the player's id and on how many there were
// before.
double nextRandom(Call& call);
int64_t nextRandom(Call& call, int64_t count);  // from 0 to `count` - 1

struct Prize {
    Prop item;
    int64_t weight = 1;
};
std::vector<Prize> prizesIn(std::string_view text);  // "id,count,weight;id,count,weight"
Prop drawPrize(Call& call, const std::vector<Prize>& prizes);

// true for the wish pool's skins of this season, which no other draw or shop offers
bool isWishPoolOnly(int item, int64_t now);

// Grants prizes. Returns `prop`, with an entry for each prize in this order, and `dressInfo`, as the game expects them.
// A prize that the player can't use is replaced (Owned.h).
Json grantPrizes(Call& call, const std::vector<Prop>& won);
