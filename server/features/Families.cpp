/*
 * Keeps the families of players and residents: creates them on first use, ranks them by score and
 * adds up their bonuses. A family lives in a shared record, which `readFamily` reads and
 * `writableFamily` opens for changes. Opening one also marks it in `AllFamilies`, a cache of names
 * and rankings, which updates marked families before the next query. For families with residents,
 * the cache keeps just the players' part of a score; `familiesByMetric` adds the residents' part
 * at each query. `replyWith` wraps the handlers of requests: it undoes the changes of a refused
 * request and repeats the stored answer of a known one.
 */
#include "server/features/Families.h"

#include <algorithm>
#include <cmath>
#include <iterator>
#include <set>
#include <tuple>

#include "engine/io/Undo.h"
#include "native/Messages.h"
#include "server/Bag.h"
#include "server/features/FamilyMembers.h"
#include "server/features/PeriodEnds.h"
#include "server/NumberedReplies.h"
#include "server/Players.h"
#include "server/Tables.h"

namespace {
constexpr int kWithoutFamilyOneIn = 10;  // of this many residents, one has no family
// The styles of families: icons 1 to 9, frames 10 to 18, colours 19 to 27.
constexpr int kIcons = 9, kFirstFrame = 10, kFirstColor = 19;
using namespace FamilyPosition;

// Levels count from 1, the list from 0.
const Json& levelOf(const Json& family) { return familyLevels()[familyLevel(family) - 1]; }

// Returns the residents with whom each family starts, by the family's number, the most active first.
const std::vector<std::vector<std::string>>& initialMembers() {
    static const auto all = [] {
        std::vector<std::pair<int64_t, Resident>> order;
        for (Resident who{1}; who.number <= kResidents; ++who.number)
            order.emplace_back(who.allTimeScore("activity"), who);
        // Sorting all residents before they are split up leaves each family's list sorted, too.
        // Equal scores stay in the order of the residents' numbers.
        std::ranges::stable_sort(order, std::ranges::greater{}, &std::pair<int64_t, Resident>::first);
        // One more than there are families: index 0 takes the residents without a family.
        std::vector<std::vector<std::string>> families(table("residents")["families"].size() + 1);
        for (const auto& [activity, who] : order) families[size_t(initialFamilyOf(who))].push_back(who.accid());
        return families;
    }();
    return all;
}

// Builds a family from its number and the random picks of that number. Its members come from
// `initialMembers`, whose order decides their positions.
Json newResidentFamily(int number) {
    const Json& names = table("residents")["families"][number - 1];
    const Resident random{number};
    Json family = newFamily(names[0].text(), names[1].text(),
                            Json::list({1 + number * 4 % kIcons,  // neighbours on the lists look different
                                        kFirstFrame + random.pick("frame", kIcons),
                                        kFirstColor + (number * 2 + number / kIcons) % kIcons}));
    const std::vector<std::string>& members = initialMembers()[size_t(number)];
    // Here `level` is an index into the list, so it is one less than what `familyLevel` returns
    // later. It rises until the family has room for its members, or the list ends.
    int level = 1 + random.pick("level", 4);
    while (level + 1 < int(familyLevels().size()) &&
           familyLevels()[level]["members"].integer() < int64_t(members.size()))
        ++level;
    // The experience has to lie between the needs of this level and the next, because
    // `familyLevel` derives the level from it. The last level has no next one, so a span of 1000
    // stands in.
    const int64_t from = familyLevels()[level]["needs"].integer(),
                  to = familyLevels()[level + 1]["needs"].integer(from + 1000);
    family.set("exp", from + (to - from) * random.pick("exp", 100) / 100);
    family.set("isAgree", random.pick("asks", 2) == 1);
    if (!random.pick("well dressed", 4)) family.set("dressLv", random.pick("dress", 3) == 0 ? 30 : 10);
    // Both are the place after the last one of their kind, counted from the leader at 0. With 2
    // deputies and 4 elders they are 3 and 7: places 1 and 2 are deputies, 3 to 6 elders.
    const int64_t deputies = 1 + familyLevels()[level]["deputies"].integer(),
                  elders = deputies + familyLevels()[level]["elders"].integer();
    const auto positionAt = [&](int64_t place) {
        if (place == 0) return leader;
        if (place < deputies) return deputy;
        return place < elders ? elder : member;
    };
    for (size_t i = 0; i < members.size(); ++i) family.ensure("members").set(members[i], positionAt(int64_t(i)));
    return family;
}

// `enterLists` below builds the same name from the keys of the account's scores. If the two
// differ, the players' work is missing from the sums.
std::string workListName(const std::string& id, Period period, int64_t number) {
    constexpr const char* kPeriods[] = {"day", "week", "month"};
    return "family " + id + " " + kPeriods[int(period)] + " " + std::to_string(number);
}

// The period is a template parameter because a metric's `playersValue` is called with just the
// server, the id and the period's number.
template <Period period>
int64_t playersWork(LocalServer& server, const std::string& id, int64_t number) {
    return server.rankedList(workListName(id, period, number)).sum();
}

// Caches names and rankings. Families that were opened for writing are updated before the next query.
struct AllFamilies {
    explicit AllFamilies(LocalServer& server) {
        const int64_t last =
            std::max(server.sharedRecord("families")["last"].integer(), int64_t(table("residents")["families"].size()));
        // Marks all families, so that the first query reads each of them and fills the cache.
        for (int64_t number = 1; number <= last; ++number) changed.insert(std::to_string(number));
    }
    struct MetricRanking {
        const FamilyMetric* metric;
        std::vector<FamilyScore> withoutResidents;  // the best first
        std::map<std::string, int64_t> ofPlayers;   // the players' part, for families with residents
    };
    static bool ranksAbove(const FamilyScore& a, const FamilyScore& b) {
        const auto rank = [](const FamilyScore& family) {
            // At equal scores the shorter id comes first, which sorts ids as numbers: "9" before
            // "10".
            return std::tuple(-family.score, family.id.size(), family.id);
        };
        return rank(a) < rank(b);
    }
    void add(LocalServer& server, MetricRanking& ranking, int64_t number, const std::string& id) const {
        const FamilyScore entry{id, ranking.metric->playersValue(server, id, number)};
        // Families with residents are left unsorted here, since their full score is known only at
        // the query. The others are inserted in their place, so their list stays sorted.
        if (idsWithResidents.contains(id)) ranking.ofPlayers[id] = entry.score;
        else
            ranking.withoutResidents.insert(std::ranges::upper_bound(ranking.withoutResidents, entry, ranksAbove),
                                            entry);
    }
    void applyChanges(LocalServer& server) {
        // The set is emptied before the loop: `readFamily` may create a family and mark it again,
        // and such marks wait for the next call.
        for (const std::string& id : std::exchange(changed, {})) {
            const Json& family = readFamily(server, id);
            const auto members = family["members"].members();
            names.erase(id);
            idsWithResidents.erase(id);
            // A family without members gets no name. It then counts as no family for `isFamily`,
            // and drops out of the rankings.
            if (members.size() > 0) names[id] = family["name"].text();
            if (std::ranges::any_of(members, [](const auto& one) { return bool(Resident::byId(one.first)); }))
                idsWithResidents.insert(id);
            for (auto& [key, ranking] : rankings) {
                // The old entry goes first, because the new score may belong in another place, or
                // the family may have gained or lost its residents.
                std::erase_if(ranking.withoutResidents, [&id](const FamilyScore& one) { return one.id == id; });
                ranking.ofPlayers.erase(id);
                if (names.contains(id)) add(server, ranking, key.second, id);
            }
        }
    }
    const MetricRanking& rankingFor(LocalServer& server, const FamilyMetric& metric, int64_t number) {
        constexpr int64_t kPastPeriods = 1;
        const auto [found, isNew] = rankings.try_emplace({metric.name, number}, MetricRanking{&metric, {}, {}});
        if (isNew) {
            for (const auto& [id, name] : names) add(server, found->second, number, id);
            // A new period drops the metric's old rankings: the first query for day 101 keeps day
            // 100 and removes day 99. The entry in `found` stays valid, since erasing from a
            // `std::map` doesn't move the others.
            std::erase_if(rankings, [&](const auto& entry) {
                return entry.first.first == metric.name && entry.first.second < number - kPastPeriods;
            });
        }
        return found->second;
    }

    std::set<std::string> changed, idsWithResidents;  // ids of families
    std::map<std::string, std::string> names;
    std::map<std::pair<std::string, int64_t>, MetricRanking> rankings;  // by metric and period
};
AllFamilies& allFamilies(LocalServer& server) {
    AllFamilies& families = server.runtimeState<AllFamilies>();
    families.applyChanges(server);
    return families;
}

Feature families("residents' families", [](Handlers& on) {
    on.enterLists([](const Json& account, const EnterList& enter) {
        const std::string id = familyIdOf(account);
        // Residents stay off these lists, because `familiesByMetric` adds their scores separately;
        // they would count twice.
        if (id.empty() || Resident::byId(account["accid"].text())) return;
        for (const auto& [period, entry] : account["scores"]["activity"].members())
            enter("family " + id + " " + period + " " + entry[0].text(), entry[1].integer());
    });
    on.newResident([](Json& account, const Resident& who) {
        if (const int family = initialFamilyOf(who)) account.set("familyId", std::to_string(family));
        account.ensure("family").set("joined", true);
    });
});
}  // namespace

const Json& familyLevels() { return table("families")["levels"]; }
int64_t limitOf(const Json& family, const char* what) { return levelOf(family)[what].integer(); }

// Families with low numbers get more residents.
int initialFamilyOf(const Resident& who) {
    // The power pulls the random number towards 0. With 20 families, 0.5 becomes about 0.38 and
    // gives family 8, so half of the residents with a family share the first eight. The number
    // stays below 1, so the result can't pass the last family.
    constexpr int kSteps = 1000;
    constexpr double kSkew = 1.4;
    if (!who.pick("alone", kWithoutFamilyOneIn)) return 0;
    const double random = who.pick("family", kSteps) / double(kSteps);
    return 1 + int(double(table("residents")["families"].size()) * std::pow(random, kSkew));
}

Json newFamily(const std::string& name, const std::string& notice, const Json& styles) {
    return {{"name", name},
            {"notice", notice},
            {"styles", styles},
            {"isAgree", false},
            {"approves", {{"2", true}, {"3", true}}},
            {"dismisses", {{"2", {{"3", false}, {"4", true}}}, {"3", {{"4", false}}}}},
            {"dressLv", 0},
            {"exp", 0},
            {"members", Json::object()},
            {"requests", Json::list()}};
}

std::function<void(Call&)> replyWith(Json (*reply)(Call&)) {
    return [reply](Call& call) {
        closeEndedPeriods(call);  // not undone by a refusal
        const std::string requestId = call.params["requestId"].text();
        // A request that comes again gets its first answer, and `reply` doesn't run twice.
        if (const Json stored = numberedReply(call, requestId); stored.exists())
            return call.answer(call.messageId, stored["data"]);
        try {
            // The answer is stored only after `reply` has returned. A refusal skips that and
            // undoes the changes, so the same request can be tried again.
            call.server.undoIfThrows([&] {
                const Json body = reply(call);
                storeNumberedReply(call, requestId, ok(body));
                call.answer(call.messageId, body);
            });
        } catch (const Refusal& refusal) {
            // The correction goes out before the error message.
            if (refusal.correctionId) call.answer(refusal.correctionId, refusal.correction);
            call.answer(Messages::SYSTEM_ERROR,
                        {{"code", refusal.code}, {"info", refusal.why}, {"cmdIndex", call.messageId}});
        }
    };
}

Json& writableFamily(LocalServer& server, const std::string& id) {
    // Takes the state directly, not through `allFamilies`: that would apply the changes, which
    // reads families and can lead back here.
    std::set<std::string>& changed = server.runtimeState<AllFamilies>().changed;
    changed.insert(id);
    // A query may have cached the family before its changes are undone. Marking it again makes the
    // next query read the restored record.
    server.whenUndone([&changed, id] { changed.insert(id); });
    Json& family = server.shared("family " + id);
    const int64_t number = Json(id).integer();
    if (!family.exists()) {
        // The numbers of the table belong to the residents' families, which come complete with
        // members. Any other id begins as an empty object, for the caller to fill.
        if (number >= 1 && number <= int64_t(table("residents")["families"].size()))
            family = newResidentFamily(int(number));
        else family = Json::object();
    }
    return family;
}

// Reading can also write: a family without a record is created and marked as changed.
const Json& readFamily(LocalServer& server, const std::string& id) {
    const Json& stored = server.sharedRecord("family " + id);
    return stored.exists() ? stored : writableFamily(server, id);
}

std::string familyIdOf(const Json& account) { return account["familyId"].text(); }

// Marks the family as changed even if the caller only reads it. Throws a refusal if the player has
// no family.
Json& ownFamily(Call& call) {
    if (familyIdOf(call.account).empty()) throw Refusal{"你还没有家族", kSilentRefusal};
    return writableFamily(call.server, familyIdOf(call.account));
}

bool isFamily(LocalServer& server, const std::string& id) { return allFamilies(server).names.contains(id); }
const std::map<std::string, std::string>& familyNames(LocalServer& server) { return allFamilies(server).names; }

// Index `level` in the list is the next level. If the levels need 0, 100 and 300, then 150
// experience reaches the second but not the third, and the result is 2. Past the last level it
// stops at the list's size.
int familyLevel(const Json& family) {
    int level = 1;
    while (level < int(familyLevels().size()) && family["exp"].integer() >= familyLevels()[level]["needs"].integer())
        ++level;
    return level;
}

std::vector<FamilyScore> familiesByActivity(LocalServer& server, Period period) {
    return familiesByActivity(server, period, server.now());
}
std::vector<FamilyScore> familiesByActivity(LocalServer& server, Period period, int64_t at) {
    // Static, because the cached ranking keeps a pointer to its metric. The same holds for any
    // metric passed to `familiesByMetric`. The name is the key in the cache, so two metrics
    // mustn't share one.
    static constexpr FamilyMetric kMetrics[] = {{"day", playersWork<Period::day>}, {"week", playersWork<Period::week>}};
    return familiesByMetric(server, kMetrics[period == Period::week], periodAt(period, at),
                            residentScores(server, "activity", period, at));
}

std::vector<FamilyScore> familiesByMetric(LocalServer& server, const FamilyMetric& metric, int64_t number,
                                          const std::vector<int64_t>& residentValues) {
    const AllFamilies::MetricRanking& ranking = allFamilies(server).rankingFor(server, metric, number);
    std::vector<FamilyScore> withResidents, all;
    for (const auto& [id, ofPlayers] : ranking.ofPlayers) {
        FamilyScore& family = withResidents.emplace_back(FamilyScore{id, ofPlayers});
        // `residentValues` is indexed by the resident's number less one, so it needs a value for
        // each resident, from the same period as `number`.
        for (const auto& [accid, position] : readFamily(server, id)["members"].members())
            if (const Resident who = Resident::byId(accid)) family.score += residentValues[size_t(who.number) - 1];
    }
    std::ranges::sort(withResidents, AllFamilies::ranksAbove);
    // Both lists must be sorted by `ranksAbove` for the merge; the cached one already is.
    std::ranges::merge(withResidents, ranking.withoutResidents, std::back_inserter(all), AllFamilies::ranksAbove);
    return all;
}

Json familyStyles(const Json& family, const char* const (&types)[3]) {
    Json styles = Json::list();
    for (int i = 0; i < 3; ++i) styles.push({{"type", Json(types[i])}, {"val", family["styles"][i].text()}});
    return styles;
}

Json familyCard(LocalServer& server, const std::string& id) {
    const Json& family = readFamily(server, id);
    return {{"familyIndex", id},
            {"familyName", family["name"]},
            {"styles", familyStyles(family, {"ICON", "ICON_FRAME", "BOTTOM_COLOR"})}};
}

// The game expects the start length as it is, the reach in percent, and the rest in hundredths of a percent.
Json familyBonuses(Call& call, FamilyBonusKind kind) {
    constexpr int kStartLength = 1, kReach = 6, kHundredths = 100;
    const std::string id = familyIdOf(call.account);
    if (id.empty()) return Json::list();
    FamilyBonus bonus;
    auto add = [&bonus](const FamilyBonus& added) {
        for (auto [attribute, value] : added) bonus[attribute] += value;
    };
    // Two exclusions instead of two matches: a kind that is neither `permanent` nor `season` gets
    // both parts.
    if (kind != FamilyBonusKind::permanent) add(seasonBonus(call.server, id));
    if (kind != FamilyBonusKind::season) {
        add(totemBonus(call.server, id));
        // The table has whole percents, so they are multiplied by 100 to match the other bonuses;
        // the start length isn't a percentage and stays as it is.
        for (const auto& [attribute, value] : levelOf(ownFamily(call))["adds"].members())
            bonus[std::stoi(attribute)] += value.integer() * (std::stoi(attribute) == kStartLength ? 1 : kHundredths);
    }
    Json list = Json::list();
    // The reach is rounded once, after adding up: 500 from the level and 160 from the totem make
    // 660, which is sent as 7.
    for (auto [attribute, value] : bonus)
        list.push({{"id", attribute}, {"val", attribute == kReach ? (value + kHundredths / 2) / kHundredths : value}});
    return list;
}

// A key is the last place of its step, and the first match wins, so the steps must come in rising
// order. With the keys 1, 3 and 10, place 2 gets step 3, while place 11 and place 0 get the empty
// value. That one is static because a reference is returned.
const Json& ladderStep(const Json& ladder, int64_t place) {
    static const Json kNothing{};
    if (place > 0)
        for (const auto& [last, step] : ladder.members())
            if (place <= std::stoi(last)) return step;
    return kNothing;
}

void addFamilyWork(Call& call, int64_t work) {
    addSeasonWork(call, work);
    addScore(call.account, "activity", work, call.server.now());
    // Opening the family also marks it, so the cached rankings take in the new work. The player
    // must have a family, or this throws.
    ownFamily(call).addTo("exp", work);
}

void sendToFamily(Call& call, const Json& family, int messageId, const Json& body) {
    for (const auto& [accid, position] : family["members"].members())
        if (accid != call.accid && !Resident::byId(accid)) call.push(accid, messageId, body);
}

// Amounts of zero or less get no row, so empty goods give an empty list.
Json messageItems(const Goods& goods) {
    Json items = Json::list();
    auto add = [&items](int64_t id, int64_t num) {
        if (num > 0) items.push({{"itemId", id}, {"itemNum", num}});
    };
    add(ItemId::gold, goods.gold);
    add(ItemId::diamonds, goods.diamonds);
    for (const Prop& prop : goods.props) add(prop.id, prop.num);
    return items;
}

void grant(Call& call, const std::string& accid, const Goods& goods) {
    Json& account = call.server.account(accid);
    // Must exist before the reward, since `bagChanges` uses it to find what the reward changed.
    const Undo undo(account);
    reward(account, call.server.now(), goods);
    if (accid == call.accid) return;  // the caller's game is updated anyway
    if (Json items = bagChanges(undo, account); !items.empty())
        call.push(accid, Messages::GAME_PUSH_INVENTORY_CHG, {{"items", items}});
}

void sendDiamondBalance(Call& call) {
    const Json balance{
        {"itemId", int(ItemId::diamonds)}, {"itemNum", call.account["wallet"]["diamonds"]}, {"extJson", ""}};
    // Sends the whole balance, not the difference.
    call.push(call.accid, Messages::GAME_PUSH_INVENTORY_CHG, {{"items", Json::list({balance})}});
}
