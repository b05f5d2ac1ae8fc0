// Skins and bonuses that players can try in a match that is played alone. The endless mode offers a skin and one or two
// bonuses, called potentials. Players can pay for another offer. The survival mode offers a skin with a helmet and
// skill packs.

#include <algorithm>

#include "native/Messages.h"
#include "server/Economy.h"
#include "server/features/Families.h"
#include "server/features/History.h"
#include "server/features/Skins.h"
#include "server/Requests.h"

namespace {
constexpr int kNoOffer = 1;  // error code
constexpr int kSkins[] = {10, 16, 13, 11, 15}, kPotentials[] = {1, 2, 3, 4};
const Json& kGoldPrices = Economy::at("trial.gold");              // one for each of the first changes of an offer
const int64_t kDiamondPrice = Economy::amount("trial.diamonds");  // for all later changes

// Returns true if the next match begins with an offer. Most matches begin without one.
bool hasOffer(const Json& account) {
    constexpr int kMinMatches = 5, kMatchesPerOffer = 3;
    const int64_t played = matchCountOf(account);
    return played >= kMinMatches && played % kMatchesPerOffer == 0;
}

// Returns the skins that the player doesn't own yet.
std::vector<int> missingSkins(const Json& account) {
    std::vector<int> missing;
    std::ranges::copy_if(kSkins, std::back_inserter(missing), [&](int skin) { return !hasAlready(account, skin); });
    return missing;
}

// Returns an offer. Each one differs from the last.
Json nextOffer(Json& account) {
    const int64_t turn = account.ensure("trial").addTo("turn", 1)["turn"].integer();
    const std::vector<int> skins = missingSkins(account);
    auto pick = [turn](const auto& all, int64_t offset = 0) { return all[size_t(turn + offset) % std::size(all)]; };
    Json attrs = Json::list({pick(kPotentials)});
    if (turn % 3 != 0) attrs.push(pick(kPotentials, 1));  // sometimes there is only one potential
    return {{"trialSkinId", skins.empty() ? 0 : pick(skins)}, {"attrIds", attrs}, {"trialAdd", Json::list()}};
}

// Adds the price for changing the offer.
void addPrice(const Json& trial, Json& reply) {
    const Json& price = kGoldPrices[int(trial["changes"].integer())];
    const bool gold = price.exists();
    reply.set("refreshGold", price.integer());
    reply.set("refreshDiamonds", gold ? 0 : kDiamondPrice);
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
    Json reply = hasOffer(call.account) ? nextOffer(call.account) : Json{{"trialSkinId", 0}};
    addPrice(call.account["trial"], reply);
    reply.set("matchId", matchId).set("model", call.params["model"].text());
    reply.set("skinIds", missingSkins(call.account)).set("attrs", kPotentials);
    reply.set("skinLv", wornLevel(call)).set("skinAdd", Skins::matchBonuses(Skins::wornBonuses(call)));
    std::vector<Skins::BonusSource> sources = Skins::skinSetSources(call);
    std::ranges::move(Skins::themedSkinSources(call), std::back_inserter(sources));
    reply.set("themeAdd", Skins::matchBonuses(sources));
    reply.set("familyAdd", familyBonuses(call));
    return ok(reply);
}

Json change(Call& call) {
    Json& trial = call.account.ensure("trial");
    if (trial["matchId"].text().empty() || trial["matchId"].text() != call.params["matchId"].text())
        return refused(kNoOffer, "本次试用已失效");
    Json price;
    addPrice(trial, price);
    const int64_t gold = price["refreshGold"].integer(), diamonds = price["refreshDiamonds"].integer();
    if (std::string reason = charge(call.account, {.gold = gold, .diamonds = diamonds}); !reason.empty())
        return refused(ReplyCode::moneyMissing, reason);
    trial.addTo("changes", 1);
    Json reply = nextOffer(call.account);
    addPrice(trial, reply);
    reply.set("costGold", gold);
    reply.set("costDiamonds", diamonds);
    return ok(reply);
}

Json survivalOffer(Call& call) {
    const std::string matchId = newMatch(call);
    const Json skin = hasOffer(call.account) ? nextOffer(call.account)["trialSkinId"] : Json(0);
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
