#pragma once
// BD: the bag, the game's copy of the player's items. A full load fills it, pushes from the game server update it, and
// expired items are removed. Its clock is set by the full load.
//
//     setText("owned", std::to_string(BD::GetBackpackCountByItemId(TM::ID_TICKET)));
//     listen(BD::KEY::BAG_ITEM_REFRESH_COUNT, [this] { showOwned(); });

#include <cstdint>
#include <optional>
#include <string>
#include <vector>

#include "engine/io/Json.h"

struct Item;

namespace BD {
namespace KEY {
inline const std::string BAG_ITEM_REFRESH_COUNT = "BAG_ITEM_REFRESH_COUNT";      // a full load or a push was applied
inline const std::string BAG_ITEM_REFRESH_TIMEOUT = "BAG_ITEM_REFRESH_TIMEOUT";  // something has expired
}  // namespace KEY

// An entry of the bag. The bag may hold an item several times, with different limits.
struct BagItem {
    int64_t id = 0, num = 0;
    int64_t limit = -1;  // when it expires, in seconds of the bag's clock; -1: never
    Json serialNo;
    const Item* config() const;  // null if the design tables lack the item
};

void init();                           // empties the bag and calls reloadData()
void reloadData();                     // sends the two requests below
void reqPackbackShow();                // loads which items the backpack shows
void rquestBackPackData();             // loads the whole bag
void scheduleReload();                 // loads the whole bag a moment later, and retries until it succeeds
int appliedLoads(), requestedLoads();  // the numbers of the last full loads that were applied, and requested
// Call this after a reply has changed the bag. `loadsBefore` is the value of appliedLoads() at the time of the request.
// If a full load was on its way in the meantime, it may lack the change, so the bag is loaded again.
void reloadIfOvertaken(int loadsBefore);
// Applies a push of the game server.
void ResponsesUpdteItem(const Json& push);

int64_t getServerTime();
void setServerTime(int64_t seconds);

// The following functions keep the order of the bag.
std::vector<BagItem> GetBackpackData(const std::vector<int>& kinds);
// Returns only the items that the backpack shows, or only the others.
std::vector<BagItem> GetBackpackDataByType(const std::vector<int>& kinds, bool shown = true);
std::vector<BagItem> GetBackpackDataByItemId(int64_t id);  // includes entries with a count of 0
int64_t GetBackpackCountByItemId(int64_t id);
bool ownsPermanently(int64_t id);  // whether the player has one that never expires

std::optional<int64_t> Islimit(const BagItem& item);  // seconds left, negative if expired; none if it never expires
bool GetBackPackItemLimit();                          // whether something expires within twelve hours

struct ReviveCards {
    int64_t total = 0;                // permanent cards and cards that expire
    std::optional<BagItem> expiring;  // the entry that expires first
    std::string text;                 // such as "1天后过期(3)"; empty if none expires
};
ReviveCards GetReviveCardInfo();
// Subtracts `count` used revive cards from PD::packet. The server uses the `timedCards` first, which expire, and pushes
// their new number itself.
void deductReviveCards(double count, int64_t timedCards);
}  // namespace BD
