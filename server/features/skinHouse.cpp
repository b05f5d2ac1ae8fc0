// The skin house: sets of skins with their bonuses, the sum of all bonuses, and the red dots of its tabs.

#include <algorithm>
#include <map>

#include "server/Bag.h"
#include "server/Economy.h"
#include "server/features/Families.h"
#include "server/features/Skins.h"
#include "server/Tables.h"

namespace {
// Groups snake skins into themes, tracks the bonuses that a player activates for them, and adds
// these to the bonuses from themed skins and the family. Pages, red dots and sums get the state of
// a bonus from `stateOf`, which compares the owned skins with the steps stored under `skins.steps`
// in the account. `activate` writes those steps, and `skinSetSources` turns active ones into
// sources. `allSources` joins them with the others for `totals` and for `bonusOf`, which also adds
// the bonuses of the worn skin.
constexpr int kNoSuchTheme = 404;         // error code
constexpr int kFirstThemed = 10000;       // from this id on, the table `skinTheme` has themed skins
// The numbers go to the client as `actState`, so the order of the names has to stay: 0, 1 and 2.
enum StepState { ahead, active, ready };  // of a bonus: not reached, activated, or ready to be activated

// A bonus for players who own `need` skins of a theme.
struct Bonus {
    // `need` is also what the account stores for an activated step. It must be unique within a
    // theme, and changing it makes players activate that bonus again.
    int need, attribute, value;
};
// By the id of the theme.
const std::map<int64_t, std::vector<Bonus>> kBonuses{{1, {{2, 1, 10}, {3, 3, 200}, {5, 7, 1000}}},
                                                     {2, {{2, 1, 10}, {3, 4, 200}, {4, 2, 300}}},
                                                     {3, {{2, 1, 20}, {3, 5, 500}}},
                                                     {4, {{2, 3, 200}, {3, 1, 20}, {4, 6, 10}}},
                                                     {5, {{2, 6, 5}, {3, 3, 300}, {4, 9, 1000}}},
                                                     {6, {{2, 1, 15}, {3, 8, 500}, {4, 3, 300}}},
                                                     {7, {{2, 4, 200}, {3, 1, 20}, {4, 5, 500}}},
                                                     {8, {{2, 3, 200}, {3, 10, 300}, {4, 1, 30}}},
                                                     {9, {{2, 7, 500}, {3, 4, 300}, {4, 2, 500}}},
                                                     {10, {{2, 1, 20}, {4, 3, 300}, {7, 7, 1000}}}};

// A set of skins.
struct Theme {
    std::string name;
    std::vector<int> skins;
};
// Returns all themes by their ids. The table `items` has the theme of each skin.
const std::map<int64_t, Theme>& themes() {
    // Built on the first call and kept from then on, so the tables must be loaded by that time,
    // and a later change to them has no effect here.
    static const std::map<int64_t, Theme> all = [] {
        std::map<int64_t, Theme> found;
        for (const auto& [id, row] : table("skinTheme").members())
            if (const int64_t theme = std::stoi(id); theme < kFirstThemed) found[theme].name = row["name"].text();
        // This needs the themes found above: a skin whose theme is missing there, for example
        // because its id is 10000 or more, is left out.
        for (int skin : Skins::all(Skins::snake))
            if (auto theme = found.find(table("items")[std::to_string(skin)]["theme"].integer()); theme != found.end())
                theme->second.skins.push_back(skin);
        return found;
    }();
    return all;
}

// Ownership is checked before the stored step. An activated bonus therefore falls back to `ahead`
// if the player has fewer skins than it needs, and is active again once the count is back. With
// three skins of theme 1, whose bonuses need 2, 3 and 5, the first two are ready or active and the
// third is ahead.
StepState stateOf(Call& call, int64_t id, const Theme& theme, const Bonus& bonus) {
    const auto owned = std::ranges::count_if(theme.skins, [&](int skin) { return hasAlready(call.account, skin); });
    if (owned < bonus.need) return ahead;
    return call.account["skins"]["steps"][std::to_string(id)].contains(bonus.need) ? active : ready;
}

// The `own` flag comes from `canWear`, which also looks at the time left, while the states of the
// bonuses come from `hasAlready`.
Json rowOf(Call& call, int64_t id, const Theme& theme) {
    Json skins = Json::list(), bonuses = Json::list();
    for (int skin : theme.skins)
        skins.push(
            {{"id", skin},
             {"own", int(Skins::canWear(call, skin))},
             {"debris", propCount(call.account, Skins::pieceItemOf(skin))},
             {"comDebris", Skins::pieceItemOf(skin)},
             {"comdebrisCost", Skins::piecesNeeded(skin)},
             {"dressNum", dressValueOf(skin)},
             {"expirationTime", std::max<int64_t>(0, Skins::secondsLeft(call.account, call.server.now(), skin))}});
    // `at` throws for a theme without an entry, so a new theme in the table needs its bonuses in
    // `kBonuses` too.
    for (const Bonus& bonus : kBonuses.at(id))
        bonuses.push({{"need", bonus.need},
                      {"addition", Json::list({{{"id", bonus.attribute}, {"val", bonus.value}}})},
                      {"actState", int(stateOf(call, id, theme, bonus))}});
    return {{"id", id}, {"name", theme.name}, {"skinLab", std::move(skins)}, {"propAdd", std::move(bonuses)}};
}

// Looking the id up in `themes` first keeps an unknown id from the request away from
// `kBonuses.at`.
Json themeInfo(Call& call) {
    auto found = themes().find(call.params["themeId"].integer());
    if (found == themes().end()) return refused(kNoSuchTheme, "没有这个主题");
    return ok(rowOf(call, found->first, found->second));
}

Json themeList(Call& call) {
    Json list = Json::list();
    for (const auto& [id, theme] : themes()) list.push(rowOf(call, id, theme));
    return ok({{"fighting", call.account["skins"]["worn"].integer(Skins::kBase)}, {"list", std::move(list)}});
}

// Activates all bonuses of a theme that the player has reached.
Json activate(Call& call) {
    auto found = themes().find(call.params["themeId"].integer());
    if (found == themes().end()) return refused(kNoSuchTheme, "没有这个主题");
    // A stored step is no longer `ready`, so a repeated request pushes nothing twice and still
    // succeeds. With four owned skins of theme 4, one call stores the steps 2, 3 and 4.
    for (const Bonus& bonus : kBonuses.at(found->first))
        if (stateOf(call, found->first, found->second, bonus) == ready)
            call.account.ensure("skins").ensure("steps").ensure(std::to_string(found->first)).push(bonus.need);
    return ok();
}

std::vector<Skins::BonusSource> allSources(Call& call) {
    std::vector<Skins::BonusSource> sources = Skins::skinSetSources(call);
    std::ranges::move(Skins::themedSkinSources(call), std::back_inserter(sources));
    // Fills the given source with the family's bonuses of one kind. The source is added even if
    // there are none; the sums then gain nothing.
    auto addFamily = [&](FamilyBonusKind kind, Skins::BonusSource source) {
        for (const Json& bonus : familyBonuses(call, kind))
            source.bonuses.push_back({int(bonus["id"].integer()), bonus["val"].integer()});
        sources.push_back(std::move(source));
    };
    const std::string family = familyIdOf(call.account);
    if (family.empty()) return sources;
    addFamily(FamilyBonusKind::permanent, {Skins::BonusSource::set, "家族", {}});
    // The season's bonus has an end time, divided by 1000 on the way, which `totals` sends as
    // `endTime`. The permanent one is given none.
    addFamily(
        FamilyBonusKind::season,
        {Skins::BonusSource::family, "家族赛季", {}, seasonBuff(call.server, family)["expireTime"].integer() / 1000});
    return sources;
}

// Returns the sum for each attribute, with the sources that add to it.
Json totals(Call& call) {
    const std::vector<Skins::BonusSource> sources = allSources(call);
    std::map<int, std::pair<int64_t, Json>> sums;
    for (const Skins::BonusSource& source : sources)
        for (auto [id, value] : source.bonuses) {
            // `try_emplace` starts an attribute with zero and an empty list when it first comes
            // up, and returns the existing entry after that. Two sources with 10 and 20 for
            // attribute 1 end as a sum of 30 with two parts.
            auto& [sum, parts] = sums.try_emplace(id, 0, Json::list()).first->second;
            sum += value;
            parts.push({{"name", source.name}, {"addition", value}, {"isNi", int(source.kind)}});
            if (source.until) parts.item(int(parts.size()) - 1).set("endTime", source.until);
        }
    Json list = Json::list();
    for (const auto& [attribute, sum] : sums)
        list.push({{"additionId", attribute}, {"totalAdd", sum.first}, {"suitList", sum.second}});
    return ok({{"list", list}});
}

// Owned items don't count, because `makeFromPieces` would refuse them however many pieces the
// player has.
bool canMakeAny(Call& call, Skins::Kind kind) {
    return std::ranges::any_of(Skins::all(kind), [&](int item) {
        return !hasAlready(call.account, item) &&
               propCount(call.account, Skins::pieceItemOf(item)) >= Skins::piecesNeeded(item);
    });
}

// Repeats the conditions of `Skins::evolve` without charging anything. Gold and items are what
// `evolveCost` asks for, so a new kind of cost there needs a check here too, or the dot would
// promise an evolution that is then refused.
bool canEvolveAny(Call& call) {
    const int maxLevel = int(Economy::amount("evolve.levels"));
    auto canEvolve = [&](int skin) {
        const int level = Skins::levelOf(call.account, skin);
        const Goods cost = Skins::evolveCost(skin, level);
        return hasAlready(call.account, skin) && level < maxLevel &&
               call.account["wallet"]["gold"].integer() >= cost.gold &&
               std::ranges::all_of(cost.props,
                                   [&](const Prop& prop) { return propCount(call.account, prop.id) >= prop.num; });
    };
    return std::ranges::any_of(Skins::all(Skins::snake), canEvolve) ||
           std::ranges::any_of(Skins::all(Skins::themed), canEvolve);
}

// `theme` has two reasons to light up: a snake skin can be made from its pieces, or a bonus is
// ready to be activated.
Json redDots(Call& call) {
    bool theme = canMakeAny(call, Skins::snake);
    for (const auto& [id, set] : themes())
        for (const Bonus& bonus : kBonuses.at(id)) theme |= stateOf(call, id, set, bonus) == ready;
    return {{"theme", theme},
            {"skin", canEvolveAny(call)},
            {"killSkin", canMakeAny(call, Skins::killEffect)},
            {"pendant", canMakeAny(call, Skins::pendant)}};
}

Feature skinHouse("skinHouse", [](Handlers& on) {
    on.link("skinThemeInfo", themeInfo);
    on.link("skinThemeList", themeList);
    on.link("activation", activate);
    on.link("suitAddition", totals);
    on.link("skintips_info", [](Call& call) { return ok(redDots(call)); });
    on.hall("skinTips", redDots);
});
}  // namespace

// A bonus that is merely ready gives nothing until `activate` has stored its step. Themes without
// an active bonus give no source.
std::vector<Skins::BonusSource> Skins::skinSetSources(Call& call) {
    std::vector<BonusSource> sources;
    for (const auto& [id, theme] : themes()) {
        BonusSource source{BonusSource::set, theme.name, {}};
        for (const Bonus& bonus : kBonuses.at(id))
            if (stateOf(call, id, theme, bonus) == active) source.bonuses.push_back({bonus.attribute, bonus.value});
        if (!source.bonuses.empty()) sources.push_back(std::move(source));
    }
    return sources;
}

// Merges entries with the same id, so 10 and 15 for attribute 1 become a single 25, and lists them
// in ascending order of the ids.
Json Skins::matchBonuses(const std::vector<Attribute>& attributes) {
    std::map<int, int64_t> sums;
    for (auto [id, value] : attributes) sums[id] += value;
    Json list = Json::list();
    for (auto [id, value] : sums) list.push({{"id", id}, {"val", value}});
    return list;
}
Json Skins::matchBonuses(const std::vector<BonusSource>& sources) {
    std::vector<Attribute> all;
    for (const BonusSource& source : sources) all.insert(all.end(), source.bonuses.begin(), source.bonuses.end());
    return matchBonuses(all);
}

// A later form of a themed skin is replaced by its first form, so the bonuses are the same
// whichever form is worn.
std::vector<Skins::Attribute> Skins::wornBonuses(Call& call) {
    const int worn = firstFormOf(int(call.account["skins"]["worn"].integer(kBase)));
    std::vector<Attribute> bonuses = attributes(worn, levelOf(call.account, worn));
    std::ranges::move(slotBonuses(call, worn), std::back_inserter(bonuses));
    return bonuses;
}

// The worn skin and `allSources` are added separately, so a bonus listed in both would count
// twice.
int64_t Skins::bonusOf(Call& call, BonusKind kind) {
    int64_t sum = 0;
    auto add = [&](const std::vector<Attribute>& attributes) {
        for (auto [id, value] : attributes) sum += id == int(kind) ? value : 0;
    };
    add(wornBonuses(call));
    for (const BonusSource& source : allSources(call)) add(source.bonuses);
    return sum;
}
// A bonus of 500 on an amount of 300 adds 300 * 500 / 10000 = 15, and a fraction is dropped.
// Multiplying comes first, because 500 / 10000 alone would already be zero.
int64_t Skins::withBonus(Call& call, BonusKind kind, int64_t amount) {
    constexpr int kHundredPercent = 10'000;  // in hundredths of a percent
    return amount + amount * bonusOf(call, kind) / kHundredPercent;
}
