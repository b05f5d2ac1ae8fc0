// What may be tried out in a match played alone: a skin with two potentials, others of them for a price,
// or a skin with helpers.

#include <algorithm>

#include "server/Economy.h"
#include "server/features/Families.h"
#include "server/features/Skins.h"
#include "server/Requests.h"

namespace {
constexpr int kMoneyMissing = -6001, kNoOffer = 1;
constexpr int kSkins[] = {10, 16, 13, 11, 15}, kPotentials[] = {1, 2, 3, 4};
const Json& kGoldPrices = Economy::at("trial.gold");              // for the first changes
const int64_t kDiamondPrice = Economy::amount("trial.diamonds");  // and for all others

// The next ones each time, so that nobody sees the same offer twice in a row.
Json picks(Json& trial) {
    const int64_t turn = trial.add("turn", 1)["turn"].integer();
    auto next = [turn](const auto& all, int64_t more = 0) { return all[size_t(turn + more) % std::size(all)]; };
    Json attrs = Json::list({next(kPotentials)});
    if (turn % 3 != 0) attrs.push(next(kPotentials, 1));  // sometimes the second place stays empty
    return {{"trialSkinId", next(kSkins)}, {"attrIds", attrs}, {"trialAdd", Json::list()}};
}

void addPrice(const Json& trial, Json& told) {
    const Json& price = kGoldPrices[int(trial["changes"].integer())];
    const bool gold = price.exists();
    told.set("refreshGold", price.integer());
    told.set("refreshDiamonds", gold ? 0 : kDiamondPrice);
}

std::string newMatch(Call& call) {
    const std::string id = call.accid + "_" + std::to_string(call.server.now());
    call.account.put("trial").set("matchId", id);
    call.account.put("trial").set("changes", 0);
    return id;
}

int wornLevel(Call& call) {
    return Skins::levelOf(call.account, Skins::familyOf(int(call.account["skins"]["worn"].integer(Skins::kBase))));
}

Json offer(Call& call) {
    const std::string matchId = newMatch(call);
    Json told = picks(call.account.put("trial"));
    addPrice(call.account["trial"], told);
    told.set("matchId", matchId).set("model", call.params["model"].text());
    told.set("skinIds", kSkins).set("attrs", kPotentials);
    told.set("skinLv", wornLevel(call)).set("skinAdd", Skins::matchAdds(Skins::wornAdds(call)));
    std::vector<Skins::Source> sets = Skins::themeSources(call);
    std::ranges::move(Skins::themedSources(call), std::back_inserter(sets));
    told.set("themeAdd", Skins::matchAdds(sets));
    told.set("familyAdd", familyAdds(call));
    return ok(told);
}

Json change(Call& call) {
    Json& trial = call.account.put("trial");
    if (trial["matchId"].text().empty() || trial["matchId"].text() != call.params["matchId"].text())
        return refused(kNoOffer, "本次试用已失效");
    Json price;
    addPrice(trial, price);
    const int64_t gold = price["refreshGold"].integer(), diamonds = price["refreshDiamonds"].integer();
    if (std::string why = charge(call.account, {.gold = gold, .diamonds = diamonds}); !why.empty())
        return refused(kMoneyMissing, why);
    trial.add("changes", 1);
    Json told = picks(trial);
    addPrice(trial, told);
    told.set("costGold", gold);
    told.set("costDiamonds", diamonds);
    return ok(told);
}

Json survivalOffer(Call& call) {
    const std::string matchId = newMatch(call);
    return ok({{"matchId", matchId},
               {"isTrialPopup", 1},
               {"trialSkinId", 0},
               {"skinId", picks(call.account.put("trial"))["trialSkinId"]},
               {"helmetNum", 1},
               {"skillPackNum", 3},
               {"skinLv", wornLevel(call)}});
}

Feature trials("trials", [](Replies& on) {
    on.newAccount([](Json& account) { account.set("trial", {{"turn", 0}, {"changes", 0}, {"matchId", ""}}); });
    on.link("endlessSkinShiyong", offer);
    on.link("refreshQianNeng", change);
    on.link("surviveSkinShiyong", survivalOffer);
});
}  // namespace
