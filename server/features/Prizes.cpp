/*
 * Draws prizes by weight from a random sequence of each player's own, and puts them into the
 * account. A prize text is parsed into entries, one entry is drawn from them, and the drawn items
 * are granted and described for the game. The only state of the sequence is a counter in the
 * account, so it goes on where it stopped.
 */
#include "server/features/Prizes.h"

#include <algorithm>
#include <functional>

#include "server/Bag.h"
#include "server/Dress.h"
#include "server/Economy.h"
#include "server/Money.h"
#include "server/Tables.h"

namespace {
// The mixing step of SplitMix64: inputs that differ by 1, as successive counts do, give numbers
// that look unrelated.
uint64_t scrambled(uint64_t x) {
    x += 0x9E3779B97F4A7C15ull;
    x = (x ^ (x >> 30)) * 0xBF58476D1CE4E5B9ull;
    x = (x ^ (x >> 27)) * 0x94D049BB133111EBull;
    return x ^ (x >> 31);
}

// Drops `index` fields from the front and reads up to the next comma: in "12,3,50", index 1 drops
// "12," and gives 3.
int64_t numberAt(std::string_view text, int index) {
    for (; index > 0; --index) text.remove_prefix(std::min(text.size(), text.find(',') + 1));
    return Json(std::string(text.substr(0, text.find(',')))).integer();
}

// Adds what the game shows of pieces: whether the player has the whole item, and how many pieces there are and are
// needed.
void addProgress(Call& call, Json& row, int item) {
    const int64_t wholeItem = table("items")[std::to_string(item)]["skin"].integer();
    // Only items that the table links to a skin are pieces; other rows stay as they are.
    if (!wholeItem) return;
    row.set("ownSkin", int(hasAlready(call.account, int(wholeItem))));
    row.set("afterNum", propCount(call.account, item));
    row.set("comDebrisNeed", Skins::piecesNeeded(int(wholeItem)));
}
}  // namespace

double nextRandom(Call& call) {
    Json& draws = call.account.ensure("draws");
    draws.addTo("count", 1);
    const uint64_t seed = std::hash<std::string>{}(call.accid);
    // The shift leaves 53 bits, as many as a double holds exactly, so the division by 2^53 can't
    // round up to 1.
    return double(scrambled(seed ^ scrambled(uint64_t(draws["count"].integer()))) >> 11) / double(1ull << 53);
}

int64_t nextRandom(Call& call, int64_t count) { return int64_t(nextRandom(call) * double(count)); }

std::vector<Prize> prizesIn(std::string_view text) {
    std::vector<Prize> prizes;
    while (!text.empty()) {
        const std::string_view entry = text.substr(0, text.find(';'));
        prizes.push_back({{int(numberAt(entry, 0)), numberAt(entry, 1)}, numberAt(entry, 2)});
        // Also skips the semicolon; `min` covers the last entry, which may have none.
        text.remove_prefix(std::min(text.size(), entry.size() + 1));
    }
    return prizes;
}

Prop drawPrize(Call& call, const std::vector<Prize>& prizes) {
    int64_t totalWeight = 0;
    for (const Prize& prize : prizes) totalWeight += prize.weight;
    // With weights 10, 30 and 60 and a random 0.25, `rest` starts at 25, falls to 15 and then to
    // -15, so the second prize wins.
    double rest = nextRandom(call) * double(totalWeight);
    for (const Prize& prize : prizes)
        if ((rest -= double(prize.weight)) < 0) return prize.item;
    // Reached if no subtraction got below 0, for example when all weights are 0. The list must not
    // be empty.
    return prizes.back().item;
}

Json grantPrizes(Call& call, const std::vector<Prop>& won) {
    Json list = Json::list();
    for (const Prop& prize : won) {
        // Granted one at a time, so that each prize gets its own row and a later one is judged by
        // what the earlier ones added.
        const Json rewarded = reward(call.account, call.server.now(), {.props = {prize}});
        Json row =
            // `prop` doesn't list gold and diamonds
            rewarded["prop"].empty() ? Json{{"id", prize.id}, {"num", prize.num}} : rewarded["prop"][0];
        addProgress(call, row, prize.id);
        list.push(std::move(row));
    }
    const Json dressGain = takeDressGain(call);
    return {{"prop", list}, {"dressInfo", dressGain.exists() ? dressGain : Json::object()}};
}
