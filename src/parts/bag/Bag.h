#pragma once
// BD: the bag, this client's copy of what the player holds. A full load fills it, the game server's pushes keep it in
// step, and what runs out leaves it. It has a clock of its own, set by the full load.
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
inline const std::string BAG_ITEM_REFRESH_TIMEOUT = "BAG_ITEM_REFRESH_TIMEOUT";  // something has run out
}  // namespace KEY

// An entry of the bag is known by its id and its limit: one item may lie there several times, once for each limit.
struct BagItem {
    int64_t id = 0, num = 0;
    int64_t limit = -1;  // when it runs out, in seconds of the bag's clock; -1: never
    Json serialNo;
    const Item* config() const;  // null once the design data lacks it
};

void init();                // empty, then both requests
void reloadData();          // both requests
void reqPackbackShow();     // which items the backpack shows
void rquestBackPackData();  // the full load
void scheduleReload();      // the same, a little later, and until it succeeds: an answer about goods got lost
int appliedLoads(), requestedLoads();  // full loads so far, and those that were asked for
// Something was booked that began when there had been so many loads. One that was on its way at the same time has it,
// or has it not: then the bag is asked for afresh.
void reloadIfOvertaken(int loadsBefore);
void ResponsesUpdteItem(const Json& push);

int64_t getServerTime();
void setServerTime(int64_t seconds);

// In the order of the bag.
std::vector<BagItem> GetBackpackData(const std::vector<int>& kinds);
std::vector<BagItem> GetBackpackDataByType(const std::vector<int>& kinds, bool shown = true);  // in the backpack
std::vector<BagItem> GetBackpackDataByItemId(int64_t id);  // also what has a count of 0
int64_t GetBackpackCountByItemId(int64_t id);
bool ownsPermanently(int64_t id);  // and not just for a time

std::optional<int64_t> Islimit(const BagItem& item);  // seconds left, below 0 when over; none: it never runs out
bool GetBackPackItemLimit();                          // something runs out within twelve hours

struct ReviveCards {
    int64_t total = 0;                // permanent and timed
    std::optional<BagItem> expiring;  // the timed entry that runs out first
    std::string text;                 // "1天后过期(3)"; empty without one
};
ReviveCards GetReviveCardInfo();
// So many went into a revival, when so many were there that run out. Those go first, and the bag tells of them by itself.
void deductReviveCards(double count, int64_t timed);
}  // namespace BD
