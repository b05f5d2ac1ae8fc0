#pragma once
// What the draws have in common: chance, and how a prize gets to its winner.

#include <string_view>
#include <vector>

#include "server/LocalServer.h"
#include "server/Owned.h"

// Chance for a player's next draw: from 0 up to 1, and the same again for the same player's same draw.
double nextRandom(Call& call);
int64_t nextRandom(Call& call, int64_t of);  // from 0 up to `of` - 1

struct Prize {
    Prop item;
    int64_t weight = 1;
};
std::vector<Prize> prizesIn(std::string_view text);  // "id,count,weight;id,count,weight"
Prop drawPrize(Call& call, const std::vector<Prize>& prizes);

bool isWishPoolOnly(int item, int64_t now);  // a skin of the wish pool's season: no box and no shop has it meanwhile

// Each prize as an entry of its own, in this order, as the game shows what was won: `prop` and `dressInfo`. What is of no
// use to the player comes as something else (Owned.h).
Json grantPrizes(Call& call, const std::vector<Prop>& won);
