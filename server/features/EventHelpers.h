#pragma once
// What events share: how they count what a player does, how they pay and sell, and how they read what is typed.

#include <functional>
#include <string>
#include <vector>

#include "server/features/Activities.h"
#include "server/features/Prizes.h"

// What a player has done since something began for them. `counts` is a figure of the account that only grows, such as
// "endless.played". `begun` keeps its first state, which is taken when it is first asked for; `already`: so much of it
// counts all the same, as today does for days.
inline int64_t doneSince(const Json& account, Json& begun, const std::string& counts, int64_t already = 0) {
    const int64_t now = account.at(counts).integer();
    if (!begun.has(counts)) begun.set(counts, now - already);
    return now - begun[counts].integer();
}
inline int64_t initialCount(const std::string& counts) { return counts == "history.days" ? 1 : 0; }

// What a record counts anew each day: its member `today`, which is empty when a day begins.
Json& todaysRecord(Json& record, int64_t now);

// Where a reward stands, as most lists of the game number it.
enum RewardState { unmet, claimed, claimable };
inline RewardState rewardState(bool isClaimed, bool isMet) { return isClaimed ? claimed : isMet ? claimable : unmet; }

// What is left of coins whose time is over becomes gold, which comes by mail.
struct ExpiredCoin {
    int item;
    int64_t gold;  // for each
};
void refundExpiredCoins(Call& call, const std::vector<ExpiredCoin>& coins, const std::string& title,
                        const std::string& content);
Goods withCoinsAsGold(const Goods& goods,
                      const std::vector<ExpiredCoin>& coins);  // what still has to be handed out, without them

// A reward as one list, with gold and diamonds among it: "6,200;45001,1".
std::vector<Prop> rewardIn(std::string_view text);

std::string itemName(int64_t item);  // without its kind, which stands behind it in brackets

// An event's packs, as economy.json lists them ("name", "price", "goods"), are sold for money from this product on. `count`
// and `refuse` get its number as text.
void sellPacks(const CentreEvent& event, const Json& packs, int firstProduct,
               void (*count)(Call& call, const std::string& product) = nullptr,
               std::string (*refuse)(Call& call, const std::string& product) = nullptr);
Json packRows(const Json& packs, int firstProduct);  // as the game lists them: id, index, name, price, prop

// Typed by a player, to be read in one line: of so many bytes at most, neither empty nor with signs that control.
bool isValidLine(const Json& text, size_t most);
