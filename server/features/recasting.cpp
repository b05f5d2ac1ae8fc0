// Recasting: a skin's slots open as it evolves. Each holds an attribute; a roll offers another one, which counts once it is
// saved.

#include <algorithm>

#include "server/Calendar.h"
#include "server/Dress.h"
#include "server/Economy.h"
#include "server/features/Prizes.h"
#include "server/features/Skins.h"
#include "server/Money.h"
#include "server/Requests.h"
#include "server/Tables.h"

namespace {
constexpr int kClosed = 1, kTooFew = 2, kNothing = 3, kDone = 4;
constexpr int kStone = 45025;
const int64_t kAdvertsADay = Economy::amount("recast.advertsADay");
constexpr int kQualities = 4, kKinds = 5, kSteps = 10;
constexpr int kChances[] = {50, 80, 95, 100};  // of the qualities, summed up
constexpr const char* kWays = "1,3";           // an advert, the revive card shop

const Json& attribute(int64_t id) { return table("skinRecasting")[std::to_string(id)]; }

// The levels at which its slots open: "1|1;1|3".
std::vector<int> slotsOf(int skin) {
    const std::string text = table("items")[std::to_string(skin)]["recasttingNum"].text();
    std::vector<int> levels;
    for (size_t at = 0; (at = text.find('|', at)) != text.npos;) levels.push_back(std::atoi(text.c_str() + ++at));
    return levels;
}

int attributeValue(int64_t id, int64_t step) {  // a value of this attribute: the lowest at 0, the highest at kSteps
    const std::vector<int64_t> ends = numbersIn(attribute(id)["values"].text());
    return int(ends.front() + ((ends.back() - ends.front()) * step + kSteps / 2) / kSteps);
}

const Json& entryOf(const Json& account, int skin, const std::string& slot) {
    return account["skins"]["holes"][std::to_string(skin)][slot];
}

// Each open slot has an attribute from the start on.
Json entries(Call& call, int skin) {
    Json open = Json::object();
    const std::vector<int> levels = slotsOf(skin);
    for (size_t i = 0; i < levels.size(); ++i) {
        if (Skins::levelOf(call.account, skin) < levels[i]) continue;
        const std::string slot = std::to_string(i + 1);
        const int first = 101 + int(skin + i) % kKinds;
        const Json& kept = entryOf(call.account, skin, slot);
        open.set(slot, kept.isObject() ? kept : Json{{"id", first}, {"picture", attributeValue(first, 0)}});
    }
    return open;
}

int64_t sumOf(const Json& open) {
    int64_t sum = 0;
    for (const auto& [slot, entry] : open.members()) sum += attribute(entry["id"].integer())["type"].integer();
    return sum;
}

struct Slot {
    int skin;
    std::string slot;
    Json entry;  // absent: that slot isn't open
};
Slot requestedSlot(Call& call) {
    const int skin = call.number("skinId");
    const std::string slot = std::to_string(call.params["res"].integer(1));
    return {skin, slot, hasAlready(call.account, skin) ? entries(call, skin)[slot] : Json()};
}
// The player decides about the offer on the screen, or knows of none.
bool sawOffer(const Call& call, const Slot& one) {
    return call.isUpToDate("upgradeId", one.entry["upgradeId"].integer()) &&
           call.isUpToDate("upgradePicture", one.entry["upgradePicture"].integer());
}
void storeEntry(Call& call, const Slot& one, const Json& entry) {
    call.account.ensure("skins").ensure("holes").ensure(std::to_string(one.skin)).set(one.slot, entry);
}

Json roll(Call& call) {
    Slot one = requestedSlot(call);
    if (Skins::canWear(call, one.skin) && !hasAlready(call.account, one.skin))
        return refused(kClosed, "体验皮肤不能进化");
    if (!one.entry.isObject()) return refused(kClosed, "解锁后才能洗练");
    if (!sawOffer(call, one)) return outOfDate();
    const int64_t price =
        Economy::ofQuality("recast.cost", int(attribute(one.entry["id"].integer())["type"].integer()));
    if (!charge(call.account, {.props = {{kStone, price}}}).empty()) return refused(kTooFew, "洗练石不足");
    const int64_t quality = 1 + (std::ranges::upper_bound(kChances, nextRandom(call, 100)) - std::begin(kChances));
    const int64_t id = 100 * quality + 1 + nextRandom(call, kKinds);
    one.entry.set("upgradeId", id).set("upgradePicture", attributeValue(id, nextRandom(call, kSteps + 1)));
    storeEntry(call, one, one.entry);
    return ok(one.entry);
}

Json save(Call& call) {
    const Slot one = requestedSlot(call);
    if (!one.entry["upgradeId"].exists()) return refused(kNothing, "没有可以保存的属性");
    if (!sawOffer(call, one)) return outOfDate();
    auto dress = [](const Json& id) { return attribute(id.integer())["totalDressNum"].integer(); };
    // A slot gives the dress value of the best that it has held, once.
    const int64_t before = one.entry["dress"].integer(dress(one.entry["id"])),
                  most = std::max(before, dress(one.entry["upgradeId"]));
    const Json entry{{"id", one.entry["upgradeId"]}, {"picture", one.entry["upgradePicture"]}, {"dress", most}};
    addDressValue(call.account, most - before);
    storeEntry(call, one, entry);
    const Json risen = takeDressGain(call);
    Json told = entry;
    return ok(told.set("holeLevel", sumOf(entries(call, one.skin)))
                  .set("dressInfo", risen.exists() ? risen : Json::object()));
}

int64_t advertsToday(Call& call) {
    const Json& recast = call.account["recast"];
    return recast["day"].integer() == gameDay(call.server.now()) ? recast["adverts"].integer() : 0;
}

Json ways(Call& call) { return ok({{"type", kWays}, {"watchAd", kAdvertsADay}, {"dailyNum", advertsToday(call)}}); }

Json advert(Call& call) {
    const int64_t seen = advertsToday(call);
    if (seen >= kAdvertsADay) return refused(kDone, "今日次数已用完");
    call.account.set("recast", {{"day", gameDay(call.server.now())}, {"adverts", seen + 1}});
    return ok(reward(call, Economy::goods("recast.advert")));
}

Feature recasting("recasting", [](Handlers& on) {
    on.link("holeConf", ways);
    on.link("upgradeEntry", roll);
    on.link("replaceEntry", save);
    on.link("seeAdExchange", advert);
});
}  // namespace

std::vector<Skins::Attribute> Skins::slotBonuses(Call& call, int skin) {
    std::vector<Attribute> adds;
    const Json open = entries(call, skin);
    for (const auto& [slot, entry] : open.members())
        adds.push_back({int(attribute(entry["id"].integer())["attribute"].integer()), entry["picture"].integer()});
    return adds;
}

void Skins::addSlots(Call& call, int skin, Json& row) {
    const Json open = entries(call, skin);
    row.set("holeEntry", open);
    row.set("holeLevel", {{"current_level", sumOf(open)}, {"max_level", kQualities * int(slotsOf(skin).size())}});
}
