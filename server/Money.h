#pragma once
// The one place where a player's record gains and loses things. Nothing falls below zero, and what is
// refused changes nothing.
//
//     Goods price{.diamonds = 60};
//     if (std::string why = charge(call.account, price); !why.empty()) return refused(402, why);
//     return ok(reward(call, {.gold = 500, .props = {{ItemId::reviveCard, 2}}}));

#include <cstdint>
#include <string>
#include <vector>

#include "server/LocalServer.h"

class Undo;

struct Prop {
    int id = 0;
    int64_t num = 0;
};

struct Goods {
    int64_t gold = 0, diamonds = 0, coin = 0;  // coin: the activity currency
    std::vector<Prop> props;
    Goods& operator+=(const Goods& more);  // one entry for each item; currencies among them become money
};

namespace ItemId {
enum : int {
    diamonds = 4,
    gold = 6,
    vipWeek = 20,
    vipMonth = 21,
    vipForever = 22,
    reviveCard = 45001,
    ticket = 45002,
    bugle = 45011,
    vipDay = 45012,
    timedReviveCard = 45047
};
}

// "" when it was paid, else why not, as the player reads it.
std::string charge(Json& account, const Goods& price);
// Books it and returns it as the reply's reward record: `gold`, `diamonds`, `coin`, `prop` [{id, num}]. Currencies
// among the props go to the wallet, VIP items to the ad-free time, and what would be of no use becomes something else
// (Owned.h), which its row tells as `changeId` and `changeNum`. With a call, it also tells of a dress value that
// has risen since the last reward (`dressInfo`, Dress.h).
Json reward(Json& account, int64_t now, const Goods& goods);
Json reward(Call& call, const Goods& goods);

void giveSkin(Json& account, int id);  // for good, also when it was lent. A new one raises the dress value
int64_t propCount(const Json& account, int id);
// One of what runs out, which stands in `timedItems` as {id, num, limit}: the one that is over first. False: none left.
bool useTimed(Json& account, int64_t now, int id);
// What a call did to the bag, as its owner's game is told: {itemId, itemNum, extJson}.
Json bagChanges(const Undo& before, const Json& after);

int64_t gameDay(int64_t now);   // counts the days; a new one begins at midnight in China
int64_t dayStart(int64_t day);  // that midnight, in milliseconds
// The end of a pause. 0 for one that would last longer than it may: it began while the clock was ahead.
int64_t pauseEnd(int64_t until, int64_t now, int64_t longest);

// The ad-free time: seconds left at `now` (in milliseconds), -1 for ever, 0 none.
int64_t vipSeconds(const Json& account, int64_t now);
void addVip(Json& account, int64_t now, int64_t seconds);  // -1: for ever
int vipLevel(const Json& account);                         // by all that was ever paid; 0: none yet
