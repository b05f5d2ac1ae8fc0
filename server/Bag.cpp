/*
 * Counts a player's items and finds what has changed by comparing two states of the account.
 * `bagChanges` gets the older state from the `Undo` and turns both into maps by item and expiry
 * time. `useTimed` leaves a used-up row in place with a count of 0, which the comparison then
 * reports.
 */
#include "server/Bag.h"

#include <cstdlib>
#include <map>
#include <utility>

#include "engine/io/Undo.h"

namespace {
// Returns the item counts by item and expiry time (in seconds), which is -1 for items that don't expire.
std::map<std::pair<int64_t, int64_t>, int64_t> bagCounts(const Json& account) {
    std::map<std::pair<int64_t, int64_t>, int64_t> counts;
    for (const auto& [id, num] : account["bag"].members()) counts[{std::atoll(id.c_str()), -1}] = num.integer();
    for (const Json& item : account["timedItems"])
        counts[{item["id"].integer(), item["limit"].integer()}] = item["num"].integer();
    const Json& skins = account["skins"];
    for (const Json& skin : skins["owned"]) {
        // `until` is in milliseconds, but the key needs seconds. 0 means that the skin doesn't
        // expire.
        const int64_t until = skins["until"][skin.text()].integer() / 1000;
        // A skin that is also in the bag keeps the count from there.
        if (!propCount(account, int(skin.integer()))) counts[{skin.integer(), until ? until : -1}] = 1;
    }
    return counts;
}
}  // namespace

int64_t propCount(const Json& account, int id) { return account["bag"][std::to_string(id)].integer(); }

bool useTimed(Json& account, int64_t now, int id) {
    Json& timed = account.ensure("timedItems");
    Json* first = nullptr;
    for (int i = 0; i < int(timed.size()); ++i) {
        const int64_t limit = timed[i]["limit"].integer();
        // `limit` is in seconds and `now` in milliseconds. An item is already expired at the very
        // moment of its limit.
        if (timed[i]["id"].integer() != id || timed[i]["num"].integer() <= 0 || limit * 1000 <= now) continue;
        if (!first || limit < (*first)["limit"].integer()) first = &timed.item(i);
    }
    if (first) first->addTo("num", -1);
    return first;
}

Json bagChanges(const Undo& undo, const Json& after) {
    const Json before = undo.before({"bag", "timedItems", "skins"});
    Json changes = Json::list();
    if (!before.exists()) return changes;
    const auto countsBefore = bagCounts(before), countsAfter = bagCounts(after);
    auto addChange = [&](const std::pair<int64_t, int64_t>& entry, int64_t num) {
        const auto& [id, limit] = entry;
        changes.push({{"itemId", id},
                      {"itemNum", num},
                      {"extJson", limit < 0 ? "" : "{\"expirationTime\":" + std::to_string(limit) + "}"}});
    };
    // An item whose expiry moves from 100 to 200 gives two changes: 0 for the old time here, and
    // its count for the new time below.
    for (const auto& [entry, num] : countsBefore)
        if (!countsAfter.contains(entry)) addChange(entry, 0);
    for (const auto& [entry, num] : countsAfter)
        if (const auto found = countsBefore.find(entry); found == countsBefore.end() || found->second != num)
            addChange(entry, num);
    return changes;
}
