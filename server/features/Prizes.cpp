#include "server/features/Prizes.h"

#include <algorithm>
#include <functional>

#include "server/Bag.h"
#include "server/Dress.h"
#include "server/Economy.h"
#include "server/Money.h"
#include "server/Tables.h"

namespace {
uint64_t mixed(uint64_t x) {
    x += 0x9E3779B97F4A7C15ull;
    x = (x ^ (x >> 30)) * 0xBF58476D1CE4E5B9ull;
    x = (x ^ (x >> 27)) * 0x94D049BB133111EBull;
    return x ^ (x >> 31);
}

int64_t numberAt(std::string_view text, int place) {
    for (; place > 0; --place) text.remove_prefix(std::min(text.size(), text.find(',') + 1));
    return Json(std::string(text.substr(0, text.find(',')))).integer();
}

// Of pieces: what they are worth to somebody who has, or has not, what they make.
void addProgress(Call& call, Json& row, int item) {
    const int64_t whole = table("items")[std::to_string(item)]["skin"].integer();
    if (!whole) return;
    row.set("ownSkin", int(hasAlready(call.account, int(whole))));
    row.set("afterNum", propCount(call.account, item));
    row.set("comDebrisNeed", Skins::piecesNeeded(int(whole)));
}
}  // namespace

double nextRandom(Call& call) {
    Json& counted = call.account.ensure("draws");
    counted.addTo("count", 1);
    const uint64_t who = std::hash<std::string>{}(call.accid);
    return double(mixed(who ^ mixed(uint64_t(counted["count"].integer()))) >> 11) / double(1ull << 53);
}

int64_t nextRandom(Call& call, int64_t of) { return int64_t(nextRandom(call) * double(of)); }

std::vector<Prize> prizesIn(std::string_view text) {
    std::vector<Prize> prizes;
    while (!text.empty()) {
        const std::string_view one = text.substr(0, text.find(';'));
        prizes.push_back({{int(numberAt(one, 0)), numberAt(one, 1)}, numberAt(one, 2)});
        text.remove_prefix(std::min(text.size(), one.size() + 1));
    }
    return prizes;
}

Prop drawPrize(Call& call, const std::vector<Prize>& prizes) {
    int64_t all = 0;
    for (const Prize& prize : prizes) all += prize.weight;
    double left = nextRandom(call) * double(all);
    for (const Prize& prize : prizes)
        if ((left -= double(prize.weight)) < 0) return prize.item;
    return prizes.back().item;
}

Json grantPrizes(Call& call, const std::vector<Prop>& won) {
    Json list = Json::list();
    for (const Prop& prize : won) {
        const Json got = reward(call.account, call.server.now(), {.props = {prize}});
        Json row =
            got["prop"].empty() ? Json{{"id", prize.id}, {"num", prize.num}} : got["prop"][0];  // money is no prop
        addProgress(call, row, prize.id);
        list.push(std::move(row));
    }
    const Json risen = takeDressGain(call);
    return {{"prop", list}, {"dressInfo", risen.exists() ? risen : Json::object()}};
}
