#pragma once
// Helpers for events: they count what a player does, pay and sell, and check what players type.

#include <functional>
#include <string>
#include <vector>

#include "server/features/Activities.h"
#include "server/features/Prizes.h"

// Returns how much a counter of the account has grown since an event began for the player. `counter`: the path of a
// number that only grows, such as "endless.played". `startValues`: a record that keeps the counter's value from the
// first call on. `initial`: the result of the first call.
inline int64_t countSince(const Json& account, Json& startValues, const std::string& counter, int64_t initial = 0) {
    const int64_t now = account.at(counter).integer();
    if (!startValues.has(counter)) startValues.set(counter, now - initial);
    return now - startValues[counter].integer();
}
// Returns `initial` for `countSince`: when a counter of days starts, today is already counted.
inline int64_t initialCount(const std::string& counter) { return counter == "history.days" ? 1 : 0; }

// Returns `record.today`, which becomes empty when a new day begins.
Json& todaysRecord(Json& record, int64_t now);

// The state of a reward. Most lists of the game use these numbers.
enum RewardState { unmet, claimed, claimable };
inline RewardState rewardState(bool isClaimed, bool isMet) {
    if (isClaimed) return claimed;
    return isMet ? claimable : unmet;
}

// Coins of an event that has ended. Their owner gets gold for them.
struct ExpiredCoin {
    int item;
    int64_t gold;  // for each coin
};
// Takes all such coins from the player, and sends the gold by mail.
void refundExpiredCoins(Call& call, const std::vector<ExpiredCoin>& coins, const std::string& title,
                        const std::string& content);
// Returns the same goods with gold in place of such coins.
Goods withCoinsAsGold(const Goods& goods, const std::vector<ExpiredCoin>& coins);

// Returns the items of a reward such as "6,200;45001,1". Gold and diamonds are items, too.
std::vector<Prop> rewardIn(std::string_view text);

std::string itemName(int64_t item);  // without the item's kind, which follows in brackets

// Sells an event's packs for money. `packs`: a list from economy.json with the fields "name", "price" and "goods". The
// first pack becomes the product with the number `firstProduct`, the others follow. `onSold` is called before the
// player gets a pack. `refusalReason` returns why a player may not buy it, or "". Both get the product's number as
// text.
void addPacks(const CentreEvent& event, const Json& packs, int firstProduct,
              void (*onSold)(Call& call, const std::string& product) = nullptr,
              std::string (*refusalReason)(Call& call, const std::string& product) = nullptr);
Json packRows(const Json& packs, int firstProduct);  // as the game lists them: {id, index, name, price, prop}

// Returns true if a text that a player typed fits in one line: it has at most `maxBytes` bytes and no control
// characters, and it isn't blank.
bool isValidLine(const Json& text, size_t maxBytes);
