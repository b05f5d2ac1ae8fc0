// Themed skins. Each has one or three forms, with six steps each. The player advances a skin step by step. After the
// last step of a form, the skin awakens to the next form.

#include <algorithm>
#include <map>

#include "server/Bag.h"
#include "server/Dress.h"
#include "server/Economy.h"
#include "server/features/Skins.h"
#include "server/Money.h"
#include "server/Tables.h"

namespace {
// Derives everything about a themed skin from one saved number, its step, which runs on through
// all forms: the current form, the cost of the next step, the bonuses and the dress value.
// Advancing charges the cost, saves the next step and adds the difference in dress value. The worn
// skin is saved separately as the id of a form, so it must be changed together with the step when
// a skin awakens. The two functions at the end give other code the current form and bonuses.
constexpr int kNotFound = 404, kNotOwned = 403, kTop = 1, kTooFew = 2;
constexpr int kStepsPerForm = 6;
constexpr int kEventSkin = 515;  // its pieces are won in the themed skins' events, those of others in the season pass
constexpr int kSeasonPass = 3, kWheel = 6, kLadders = 7;  // sources of pieces, as the game numbers them

// Returns the forms of each themed skin, by the first form. The id of the first form is also the id of the whole skin,
// called `theme`.
const std::map<int, std::vector<int>>& formsByTheme() {
    // Built once, on the first call. The forms of a theme keep the order in which Skins::all gives
    // them, and formAt relies on that order being from first to last.
    static const std::map<int, std::vector<int>> byFirstForm = [] {
        std::map<int, std::vector<int>> forms;
        for (int skin : Skins::all(Skins::themed)) forms[Skins::firstFormOf(skin)].push_back(skin);
        return forms;
    }();
    return byFirstForm;
}

// A skin with no saved step, or with 0, is at step 1.
int stepOf(const Json& account, int theme) {  // from 1
    return int(std::max<int64_t>(1, account["skins"]["forms"][std::to_string(theme)].integer()));
}
// Steps 1 to 6 give index 0, and step 7 gives 6 / 6 = 1, the second form. The step must lie
// between 1 and lastStepOf, because the index isn't checked; an unknown theme throws.
int formAt(int theme, int step) { return formsByTheme().at(theme)[size_t(step - 1) / kStepsPerForm]; }
int lastStepOf(int theme) { return int(formsByTheme().at(theme).size()) * kStepsPerForm; }
// Within a form each step adds the same amount, and a new form starts from its own value. Step 6
// is worth the first form plus five amounts, step 7 just the second form.
int64_t dressValueAt(int theme, int step) {
    return dressValueOf(formAt(theme, step)) + Economy::amount("advance.dress") * ((step - 1) % kStepsPerForm);
}

// Bonuses grow with the step across all forms and don't start over after an awakening. Step 1
// gives 14, 130, 260 and 105; step 18 gives 82, 640, 1280 and 530.
std::vector<Skins::Attribute> bonusesAt(int step) {
    return {{1, 10 + 4 * step}, {3, 100 + 30 * step}, {7, 200 + 60 * step}, {4, 80 + 25 * step}};
}
Json attributeRows(const std::vector<Skins::Attribute>& attributes) {
    Json list = Json::list();
    for (auto [id, value] : attributes) list.push({{"id", id}, {"val", value}});
    return list;
}

// The price of leaving `step`, not of reaching it. The last step is tested first, since it is also
// a multiple of six and would otherwise ask for an awakening. Step 6 of a skin with three forms
// costs the awakening goods; step 8 costs gold and the stones at index 7 % 6 = 1.
Goods costOf(int theme, int step) {
    if (step >= lastStepOf(theme)) return {};
    if (step % kStepsPerForm == 0) return Economy::goods("advance.awaken");
    const Json& stones = Economy::at("advance.stepStones");
    return {.gold = Economy::amount("advance.gold"),
            .props = {{ItemId::stepStone, stones[(step - 1) % kStepsPerForm].integer()}}};
}
int64_t countIn(const Goods& goods, int item) {
    auto found = std::ranges::find(goods.props, item, &Prop::id);
    return found == goods.props.end() ? 0 : found->num;
}

// A step past the last gives an empty object, so callers can ask for the next step without a check
// of their own.
Json stepRecord(int theme, int step) {
    if (step > lastStepOf(theme)) return Json::object();
    const int form = formAt(theme, step);
    const Goods cost = costOf(theme, step);
    return {{"id", form},
            {"quality", qualityOf(form)},
            {"dan_id", step},
            {"isJueXing", int(step % kStepsPerForm == 0)},
            {"cost_jinjie", countIn(cost, ItemId::stepStone)},
            {"cost_juexing", countIn(cost, ItemId::awakeningStone)},
            {"cost_gold", cost.gold},
            {"attr", attributeRows(bonusesAt(step))},
            {"dressNum", dressValueAt(theme, step)}};
}

Json rowOf(Call& call, int theme) {
    const int step = stepOf(call.account, theme);
    const bool own = Skins::canWear(call, theme);
    Json forms = Json::list();
    for (int form : formsByTheme().at(theme)) {
        // The list still lacks this form, so its size plus one is the form's number: 6, 12 and 18
        // for three forms. Each form is shown with the bonuses of its last step.
        const int lastStep = int(forms.size() + 1) * kStepsPerForm;
        forms.push({{"id", form},
                    {"quality", qualityOf(form)},
                    {"dressNum", dressValueOf(form)},
                    {"attr", attributeRows(bonusesAt(lastStep))}});
    }
    // Only the first form carries the time left, and a negative number is sent as 0.
    forms.item(0).set("expirationTime",
                      std::max<int64_t>(0, Skins::secondsLeft(call.account, call.server.now(), theme)));
    return {{"id", theme},
            {"realId", own ? formAt(theme, step) : theme},
            {"own", int(own)},
            {"debris", propCount(call.account, Skins::pieceItemOf(theme))},
            {"debrisNeed", Skins::piecesNeeded(theme)},
            {"debrisId", Skins::pieceItemOf(theme)},
            {"way", theme == kEventSkin ? Json::list({kWheel, kLadders}) : Json::list({kSeasonPass})},
            {"skinLab", forms},
            {"current", stepRecord(theme, step)},
            {"next", stepRecord(theme, step + 1)}};
}

Json list(Call& call) {
    Json rows = Json::list(), packet = Json::list();
    for (const auto& [theme, forms] : formsByTheme()) rows.push(rowOf(call, theme));
    for (int stone : {ItemId::stepStone, ItemId::awakeningStone})
        packet.push({{"id", stone}, {"num", propCount(call.account, stone)}});
    return ok({{"list", rows}, {"fighting", call.account["skins"]["worn"]}, {"packet", packet}});
}

Json wear(Call& call) {
    const int skin = call.number("skinId");
    if (Skins::kindOf(skin) != Skins::themed || !Skins::canWear(call, skin))
        return refused(kNotOwned, "尚未拥有该霓裳");
    call.account.ensure("skins").set("worn", skin);
    return ok();
}

// Evolves a skin that the player owns for good. Makes any other one from its pieces.
Json upgrade(Call& call) {
    // Any form's id leads to the whole skin, so the game may send the form it shows.
    const int theme = Skins::firstFormOf(call.number("skinId"));
    if (!formsByTheme().contains(theme)) return refused(kNotFound, "没有找到霓裳");
    if (hasAlready(call.account, theme)) return Skins::evolve(call, theme);
    Json reply = Skins::makeFromPieces(call, theme);
    // The steps are added only if the making succeeded; a refusal is passed on as it is.
    if (reply["code"].integer() == 0) {
        const int step = stepOf(call.account, theme);
        reply.ensure("data").set("niThemeAttr",
                                 {{"current", stepRecord(theme, step)}, {"next", stepRecord(theme, step + 1)}});
    }
    return reply;
}

// Everything that can refuse comes before or with the charge, so a refused request leaves the step
// as it was. The game's step is compared with the saved one first, so that a request based on an
// old step isn't charged.
Json advance(Call& call) {
    const int theme = call.number("themeId");
    if (!formsByTheme().contains(theme) || !Skins::canWear(call, theme)) return refused(kNotOwned, "尚未拥有该霓裳");
    const int step = stepOf(call.account, theme);
    if (!call.isUpToDate("step", step)) return outOfDate();
    // Also protects formAt below: with three forms, step 19 would read a fourth form that doesn't
    // exist.
    if (step >= lastStepOf(theme)) return refused(kTop, "已经是最高品质");
    const Goods cost = costOf(theme, step);
    if (std::string reason = charge(call.account, cost); !reason.empty()) return refused(kTooFew, reason);
    call.account.ensure("skins").ensure("forms").set(std::to_string(theme), step + 1);
    // Adds only the difference, as the value of the present step was counted earlier. From step 6
    // to 7 that is the second form's value minus the first form's value and five step amounts.
    addDressValue(call.account, dressValueAt(theme, step + 1) - dressValueAt(theme, step));
    // `step` still holds the old number here, so this compares the worn skin with the form before
    // the advance. Without the change of "worn" below, the player would go on wearing the old form
    // after an awakening.
    const bool isWorn = call.account["skins"]["worn"].integer() == formAt(theme, step);
    const bool hasAwoken = formAt(theme, step + 1) != formAt(theme, step);
    call.account.ensure("progress").addTo(hasAwoken ? "awakened" : "advanced", 1);
    if (isWorn && hasAwoken) call.account.ensure("skins").set("worn", formAt(theme, step + 1));
    const Json dressGain = takeDressGain(call);
    return ok({{"current", stepRecord(theme, step + 1)},
               {"next", stepRecord(theme, step + 2)},
               {"cost_gold", cost.gold},
               {"cost_jinjie", countIn(cost, ItemId::stepStone)},
               {"cost_juexing", countIn(cost, ItemId::awakeningStone)},
               {"dressInfo", dressGain.exists() ? dressGain : Json::object()},
               {"isFighting", int(isWorn && hasAwoken)}});
}

Feature themedSkins("themedSkins", [](Handlers& on) {
    on.link("ni_theme", list);
    on.link("set_ni_skin", wear);
    on.link("ni_skin_upgrade", upgrade);
    on.link("ni_theme_upgrade", advance);
});
}  // namespace

// Any id that isn't the first form of a themed skin comes back unchanged, and that includes later
// forms.
int Skins::shownForm(const Json& account, int themedSkin) {
    return formsByTheme().contains(themedSkin) ? formAt(themedSkin, stepOf(account, themedSkin)) : themedSkin;
}

// Each themed skin that the player can wear counts, whether it is worn or not. Its name is found
// in the table under 10000 plus the theme.
std::vector<Skins::BonusSource> Skins::themedSkinSources(Call& call) {
    std::vector<BonusSource> sources;
    for (const auto& [theme, forms] : formsByTheme())
        if (canWear(call, theme))
            sources.push_back({BonusSource::themedSkin,
                               table("skinTheme")[std::to_string(10000 + theme)]["name"].text(),
                               bonusesAt(stepOf(call.account, theme))});
    return sources;
}
