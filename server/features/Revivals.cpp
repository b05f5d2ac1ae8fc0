#include "server/features/Revivals.h"

#include <algorithm>

#include "server/Bag.h"
#include "server/Economy.h"
#include "server/features/Activities.h"
#include "server/features/SoloMatches.h"

namespace {
constexpr int kDiamondsMissing = -6001, kNoneLeft = 1;
// Whoever comes back more than once comes back stronger: reach, absorption (of ten thousand), speed.
constexpr int kBonuses[][3] = {{0, 0, 0}, {10, 500, 5}, {20, 1000, 10}};
enum Means : int { either = -1, cards, diamonds };

int64_t priceAfter(const Json& paid, const char* means) {
    const Json& prices = Economy::at("revival")[means];
    return prices[int(std::clamp<int64_t>(paid.integer(), 0, int64_t(prices.size()) - 1))].integer();
}
// Cards make the next one no dearer in diamonds: the game would still show the old price.
int64_t priceOf(const Json& match) { return priceAfter(match["paidInDiamonds"], "diamonds"); }
int64_t cardsOf(const Json& match) { return priceAfter(match["paidInCards"], "cards"); }

bool payInCards(Call& call, int64_t count) {
    const int64_t timed = std::min(timedCards(call), count);  // what runs out goes first
    if (timed < count && !charge(call.account, {.props = {{ItemId::reviveCard, count - timed}}}).empty()) return false;
    for (int64_t i = 0; i < timed; ++i) useTimed(call.account, call.server.now(), ItemId::timedReviveCard);
    return true;
}

std::string numberOf(const Call& call) {
    constexpr size_t kLongest = 64;
    const std::string number = call.params["number"].text();
    return number.size() > kLongest ? "" : number;
}
}  // namespace

const Json* earlierReply(const Call& call, const Json& match) {
    const std::string number = numberOf(call);
    return !number.empty() && match["paid"].has(number) ? &match["paid"][number] : nullptr;
}

void storeReply(const Call& call, Json& match, const Json& told) {
    constexpr size_t kKept = 10;
    const std::string number = numberOf(call);
    if (number.empty()) return;
    Json& all = match.ensure("paid").set(number, told);
    if (all.size() > kKept) all.erase(std::string(all.members()[0].first));
}

int64_t timedCards(Call& call) {
    int64_t count = 0;
    for (const Json& item : call.account["timedItems"]) {
        if (item["id"] == int(ItemId::timedReviveCard) && item["limit"].integer() * 1000 > call.server.now())
            count += item["num"].integer();
    }
    return count;
}

Json reviveCost(int most, const Json& match) {
    return ok({{"times", most},
               {"vip_video_times", kVipRevivals},
               {"video_times", 2},
               {"spend", priceOf(match)},
               {"propNum", cardsOf(match)},
               {"noAdTime", kFreeSecondsAtStart},
               {"seeAdFreeTime", kFreeSecondsAfterAd},
               {"addition_times", int(std::size(kBonuses)) - 1},
               {"addition_attribute", kBonuses}});
}

Json payRevival(Call& call, const char* mode, int most) {
    Json& match = SoloMatches::beginOrContinue(call, mode);
    if (const Json* told = earlierReply(call, match)) return ok(*told);
    const size_t taken = size_t(std::max<int64_t>(0, match["revives"].integer()));
    if (most > 0 && taken >= size_t(most)) return refused(kNoneLeft, "本局复活次数已用完");
    const int64_t price = priceOf(match);
    const int64_t means = call.params["type"].integer(either);
    const int64_t count = means == either ? 1 : cardsOf(match);
    const bool card = means != diamonds && payInCards(call, count);
    if (!card && means == cards) return refused(kNoneLeft, "复活卡不足");
    snapshotSpending(call);
    if (!card)
        if (std::string why = charge(call.account, {.diamonds = price}); !why.empty())
            return refused(kDiamondsMissing, why);
    match.set("revives", taken + 1);
    match.addTo(card ? "paidInCards" : "paidInDiamonds", 1);
    const Json told{{"costPropNum", card ? count : 0},
                    {"resurrectionProp", card ? count : 0},
                    {"nextResurrectionProp", cardsOf(match)},
                    {"spend", card ? 0 : price},
                    {"nextSpend", priceOf(match)}};
    storeReply(call, match, told);
    return ok(told);
}
