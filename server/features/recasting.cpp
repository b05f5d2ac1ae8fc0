// Recasting of skins. A skin gets slots as it evolves, and each slot holds an attribute. A roll offers another
// attribute, which counts after the player has saved it.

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
constexpr int kClosed = 1, kTooFew = 2, kNothing = 3, kDone = 4;  // error codes
constexpr int kStone = 45025;                                     // an item
const int64_t kAdsADay = Economy::amount("recast.advertsADay");
constexpr int kQualities = 4, kKindsPerQuality = 5, kValueSteps = 10;
constexpr int kChances[] = {50, 80, 95, 100};  // percent, cumulative, by quality
constexpr const char* kStoneSources = "1,3";   // as the game numbers them: ads and the revive card shop

const Json& attribute(int64_t id) { return table("skinRecasting")[std::to_string(id)]; }

// Returns the levels at which the skin's slots open. The table has them behind the bars: "1|1;1|3".
std::vector<int> slotsOf(int skin) {
    const std::vector<int64_t> numbers = numbersIn(table("items")[std::to_string(skin)]["recasttingNum"].text());
    std::vector<int> levels;
    for (size_t i = 1; i < numbers.size(); i += 2) levels.push_back(int(numbers[i]));
    return levels;
}

// Returns a value of the attribute, from the lowest at step 0 to the highest at step `kValueSteps`.
int attributeValue(int64_t id, int64_t step) {
    const std::vector<int64_t> range = numbersIn(attribute(id)["values"].text());
    return int(range.front() + ((range.back() - range.front()) * step + kValueSteps / 2) / kValueSteps);
}

const Json& entryOf(const Json& account, int skin, const std::string& slot) {
    return account["skins"]["holes"][std::to_string(skin)][slot];
}

// Returns the entries of the open slots, by slot. A slot begins with an attribute of the lowest quality.
Json entries(Call& call, int skin) {
    Json openSlots = Json::object();
    const std::vector<int> levels = slotsOf(skin);
    for (size_t i = 0; i < levels.size(); ++i) {
        if (Skins::levelOf(call.account, skin) < levels[i]) continue;
        const std::string slot = std::to_string(i + 1);
        const int firstId = 101 + int(skin + i) % kKindsPerQuality;
        const Json& saved = entryOf(call.account, skin, slot);
        openSlots.set(slot, saved.isObject() ? saved : Json{{"id", firstId}, {"picture", attributeValue(firstId, 0)}});
    }
    return openSlots;
}

int64_t qualitySum(const Json& openSlots) {
    int64_t sum = 0;
    for (const auto& [slot, entry] : openSlots.members()) sum += attribute(entry["id"].integer())["type"].integer();
    return sum;
}

struct Slot {
    int skin;
    std::string slot;
    Json entry;  // absent if the slot isn't open
};
Slot requestedSlot(Call& call) {
    const int skin = call.number("skinId");
    const std::string slot = std::to_string(call.params["res"].integer(1));
    return {skin, slot, hasAlready(call.account, skin) ? entries(call, skin)[slot] : Json()};
}
// Returns false if the request shows that the player decided about another offer than the current one.
bool sawOffer(const Call& call, const Slot& target) {
    return call.isUpToDate("upgradeId", target.entry["upgradeId"].integer()) &&
           call.isUpToDate("upgradePicture", target.entry["upgradePicture"].integer());
}
void storeEntry(Call& call, const Slot& target, const Json& entry) {
    call.account.ensure("skins").ensure("holes").ensure(std::to_string(target.skin)).set(target.slot, entry);
}

Json roll(Call& call) {
    Slot target = requestedSlot(call);
    if (Skins::canWear(call, target.skin) && !hasAlready(call.account, target.skin))
        return refused(kClosed, "体验皮肤不能进化");
    if (!target.entry.isObject()) return refused(kClosed, "解锁后才能洗练");
    if (!sawOffer(call, target)) return outOfDate();
    const int64_t price =
        Economy::ofQuality("recast.cost", int(attribute(target.entry["id"].integer())["type"].integer()));
    if (!charge(call.account, {.props = {{kStone, price}}}).empty()) return refused(kTooFew, "洗练石不足");
    const int64_t quality = 1 + (std::ranges::upper_bound(kChances, nextRandom(call, 100)) - std::begin(kChances));
    const int64_t id = 100 * quality + 1 + nextRandom(call, kKindsPerQuality);
    target.entry.set("upgradeId", id).set("upgradePicture", attributeValue(id, nextRandom(call, kValueSteps + 1)));
    storeEntry(call, target, target.entry);
    return ok(target.entry);
}

Json save(Call& call) {
    const Slot target = requestedSlot(call);
    if (!target.entry["upgradeId"].exists()) return refused(kNothing, "没有可以保存的属性");
    if (!sawOffer(call, target)) return outOfDate();
    auto dressValue = [](const Json& id) { return attribute(id.integer())["totalDressNum"].integer(); };
    // A slot adds the dress value of the best attribute that it has ever held.
    const int64_t before = target.entry["dress"].integer(dressValue(target.entry["id"])),
                  best = std::max(before, dressValue(target.entry["upgradeId"]));
    const Json entry{{"id", target.entry["upgradeId"]}, {"picture", target.entry["upgradePicture"]}, {"dress", best}};
    addDressValue(call.account, best - before);
    storeEntry(call, target, entry);
    const Json dressGain = takeDressGain(call);
    Json data = entry;
    return ok(data.set("holeLevel", qualitySum(entries(call, target.skin)))
                  .set("dressInfo", dressGain.exists() ? dressGain : Json::object()));
}

int64_t adsToday(Call& call) {
    const Json& recast = call.account["recast"];
    return recast["day"].integer() == gameDay(call.server.now()) ? recast["adverts"].integer() : 0;
}

Json stoneSources(Call& call) {
    return ok({{"type", kStoneSources}, {"watchAd", kAdsADay}, {"dailyNum", adsToday(call)}});
}

Json watchAd(Call& call) {
    const int64_t watched = adsToday(call);
    if (watched >= kAdsADay) return refused(kDone, "今日次数已用完");
    call.account.set("recast", {{"day", gameDay(call.server.now())}, {"adverts", watched + 1}});
    return ok(reward(call, Economy::goods("recast.advert")));
}

Feature recasting("recasting", [](Handlers& on) {
    on.link("holeConf", stoneSources);
    on.link("upgradeEntry", roll);
    on.link("replaceEntry", save);
    on.link("seeAdExchange", watchAd);
});
}  // namespace

std::vector<Skins::Attribute> Skins::slotBonuses(Call& call, int skin) {
    std::vector<Attribute> bonuses;
    const Json openSlots = entries(call, skin);
    for (const auto& [slot, entry] : openSlots.members())
        bonuses.push_back({int(attribute(entry["id"].integer())["attribute"].integer()), entry["picture"].integer()});
    return bonuses;
}

void Skins::addSlots(Call& call, int skin, Json& row) {
    const Json openSlots = entries(call, skin);
    row.set("holeEntry", openSlots);
    row.set("holeLevel",
            {{"current_level", qualitySum(openSlots)}, {"max_level", kQualities * int(slotsOf(skin).size())}});
}
