// What may be tried out in a match played alone: a skin with two potentials, others of them for a price,
// or a skin with helpers.

#include <algorithm>

#include "server/Economy.h"
#include "server/features/Families.h"
#include "server/features/History.h"
#include "server/features/Skins.h"
#include "server/Requests.h"

namespace {
constexpr int kMoneyMissing = -6001, kNoOffer = 1;
constexpr int kSkins[] = {10, 16, 13, 11, 15}, kPotentials[] = {1, 2, 3, 4};
const Json& kGoldPrices = Economy::at("trial.gold");              // for the first changes
const int64_t kDiamondPrice = Economy::amount("trial.diamonds");  // and for all others

// Most matches begin at once.
bool offersNow(const Json& account) {
    constexpr int kFirstAfter = 5, kEvery = 3;
    const int64_t played = matchesOf(account);
    return played >= kFirstAfter && played % kEvery == 0;
}

std::vector<int> skinsFor(const Json& account) {
    std::vector<int> missing;
    std::ranges::copy_if(kSkins, std::back_inserter(missing), [&](int skin) { return !hasAlready(account, skin); });
    return missing;
}

// The next ones each time, so that nobody sees the same offer twice in a row.
Json picks(Json& account) {
    const int64_t turn = account.ensure("trial").addTo("turn", 1)["turn"].integer();
    const std::vector<int> skins = skinsFor(account);
    auto next = [turn](const auto& all, int64_t more = 0) { return all[size_t(turn + more) % std::size(all)]; };
    Json attrs = Json::list({next(kPotentials)});
    if (turn % 3 != 0) attrs.push(next(kPotentials, 1));  // sometimes the second place stays empty
    return {{"trialSkinId", skins.empty() ? 0 : next(skins)}, {"attrIds", attrs}, {"trialAdd", Json::list()}};
}

void addPrice(const Json& trial, Json& told) {
    const Json& price = kGoldPrices[int(trial["changes"].integer())];
    const bool gold = price.exists();
    told.set("refreshGold", price.integer());
    told.set("refreshDiamonds", gold ? 0 : kDiamondPrice);
}

std::string newMatch(Call& call) {
    const std::string id = call.accid + "_" + std::to_string(call.server.now());
    call.account.ensure("trial").set("matchId", id);
    call.account.ensure("trial").set("changes", 0);
    return id;
}

int wornLevel(Call& call) {
    return Skins::levelOf(call.account, Skins::firstFormOf(int(call.account["skins"]["worn"].integer(Skins::kBase))));
}

Json offer(Call& call) {
    const std::string matchId = newMatch(call);
    Json told = offersNow(call.account) ? picks(call.account) : Json{{"trialSkinId", 0}};
    addPrice(call.account["trial"], told);
    told.set("matchId", matchId).set("model", call.params["model"].text());
    told.set("skinIds", skinsFor(call.account)).set("attrs", kPotentials);
    told.set("skinLv", wornLevel(call)).set("skinAdd", Skins::matchBonuses(Skins::wornBonuses(call)));
    std::vector<Skins::BonusSource> sets = Skins::skinSetSources(call);
    std::ranges::move(Skins::themedSkinSources(call), std::back_inserter(sets));
    told.set("themeAdd", Skins::matchBonuses(sets));
    told.set("familyAdd", familyBonuses(call));
    return ok(told);
}

Json change(Call& call) {
    Json& trial = call.account.ensure("trial");
    if (trial["matchId"].text().empty() || trial["matchId"].text() != call.params["matchId"].text())
        return refused(kNoOffer, "本次试用已失效");
    Json price;
    addPrice(trial, price);
    const int64_t gold = price["refreshGold"].integer(), diamonds = price["refreshDiamonds"].integer();
    if (std::string why = charge(call.account, {.gold = gold, .diamonds = diamonds}); !why.empty())
        return refused(kMoneyMissing, why);
    trial.addTo("changes", 1);
    Json told = picks(call.account);
    addPrice(trial, told);
    told.set("costGold", gold);
    told.set("costDiamonds", diamonds);
    return ok(told);
}

Json survivalOffer(Call& call) {
    const std::string matchId = newMatch(call);
    const Json skin = offersNow(call.account) ? picks(call.account)["trialSkinId"] : Json(0);
    return ok({{"matchId", matchId},
               {"isTrialPopup", int(skin != 0)},
               {"trialSkinId", 0},
               {"skinId", skin},
               {"helmetNum", 1},
               {"skillPackNum", 3},
               {"skinLv", wornLevel(call)}});
}

Feature trials("trials", [](Handlers& on) {
    on.newAccount([](Json& account) { account.set("trial", {{"turn", 0}, {"changes", 0}, {"matchId", ""}}); });
    on.link("endlessSkinShiyong", offer);
    on.link("refreshQianNeng", change);
    on.link("surviveSkinShiyong", survivalOffer);
});
}  // namespace
