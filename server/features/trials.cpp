// What may be tried out in a match played alone: a skin with two potentials, others of them for a price, or a skin with
// helpers.

#include "server/Money.h"
#include "server/Requests.h"

namespace {
constexpr int kMoneyMissing = -6001, kNoOffer = 1;
constexpr int kSkins[] = {10, 16, 13, 11, 15}, kPotentials[] = {1, 2, 3, 4};
constexpr int64_t kGoldPrices[] = {100, 300}, kDiamondPrice = 10;  // for the first changes, and for all others

// The next ones each time, so that nobody sees the same offer twice in a row.
ordered picks(ordered& trial) {
    const int64_t turn = numberOf(trial, "turn") + 1;
    trial["turn"] = turn;
    auto next = [turn](const auto& all, int64_t more = 0) { return all[size_t(turn + more) % std::size(all)]; };
    ordered attrs = ordered::array({next(kPotentials)});
    if (turn % 3 != 0) attrs.push_back(next(kPotentials, 1));  // sometimes the second place stays empty
    return {{"trialSkinId", next(kSkins)}, {"attrIds", attrs}, {"trialAdd", ordered::array()}};
}

void addPrice(const ordered& trial, ordered& told) {
    const size_t changes = size_t(numberOf(trial, "changes"));
    const bool gold = changes < std::size(kGoldPrices);
    told["refreshGold"] = gold ? kGoldPrices[changes] : 0;
    told["refreshDiamonds"] = gold ? 0 : kDiamondPrice;
}

std::string newMatch(Call& call) {
    const std::string id = call.accid + "_" + std::to_string(call.server.now());
    call.account["trial"]["matchId"] = id;
    call.account["trial"]["changes"] = 0;
    return id;
}

ordered offer(Call& call) {
    const std::string matchId = newMatch(call);
    ordered told = picks(call.account["trial"]);
    addPrice(call.account["trial"], told);
    told.update({{"matchId", matchId},
                 {"model", textOf(call.params, "model")},
                 {"skinIds", kSkins},
                 {"attrs", kPotentials},
                 {"skinLv", 1},
                 {"skinAdd", ordered::array()},
                 {"themeAdd", ordered::array()},
                 {"familyAdd", ordered::array()}});
    return ok(told);
}

ordered change(Call& call) {
    ordered& trial = call.account["trial"];
    if (textOf(trial, "matchId").empty() || textOf(trial, "matchId") != textOf(call.params, "matchId"))
        return refused(kNoOffer, "本次试用已失效");
    ordered price;
    addPrice(trial, price);
    const int64_t gold = numberOf(price, "refreshGold"), diamonds = numberOf(price, "refreshDiamonds");
    if (std::string why = charge(call.account, {.gold = gold, .diamonds = diamonds}); !why.empty())
        return refused(kMoneyMissing, why);
    trial["changes"] = numberOf(trial, "changes") + 1;
    ordered told = picks(trial);
    addPrice(trial, told);
    told["costGold"] = gold;
    told["costDiamonds"] = diamonds;
    return ok(told);
}

ordered survivalOffer(Call& call) {
    const std::string matchId = newMatch(call);
    return ok({{"matchId", matchId},
               {"isTrialPopup", 1},
               {"trialSkinId", 0},
               {"skinId", picks(call.account["trial"])["trialSkinId"]},
               {"helmetNum", 1},
               {"skillPackNum", 3},
               {"skinLv", 1}});
}

Feature trials("trials", [](Replies& on) {
    on.newAccount([](ordered& account) { account["trial"] = {{"turn", 0}, {"changes", 0}, {"matchId", ""}}; });
    on.link("endlessSkinShiyong", offer);
    on.link("refreshQianNeng", change);
    on.link("surviveSkinShiyong", survivalOffer);
});
}  // namespace
