#include "server/features/Revivals.h"

#include <algorithm>

#include "server/Economy.h"

namespace {
constexpr int kDiamondsMissing = -6001, kNoneLeft = 1;
// Whoever comes back more than once comes back stronger: reach, absorption (of ten thousand), speed.
constexpr int kBonuses[][3] = {{0, 0, 0}, {10, 500, 5}, {20, 1000, 10}};
enum Means : int { either = -1, cards, diamonds };

// Cards make the next one no dearer: the game would still show the old price.
int64_t priceOf(const Json& match) {
    const Json& prices = Economy::at("revival");
    return prices[int(std::clamp<int64_t>(match["paidInDiamonds"].integer(), 0, int64_t(prices.size()) - 1))].integer();
}
}  // namespace

Json reviveCost(int most, const Json& match) {
    return ok({{"times", most},
               {"vip_video_times", kVipRevivals},
               {"video_times", 2},
               {"spend", priceOf(match)},
               {"propNum", 1},
               {"addition_times", int(std::size(kBonuses)) - 1},
               {"addition_attribute", kBonuses}});
}

Json payRevival(Call& call, Json& match, int most) {
    // The game asks again under the same number when it heard no answer: that is one revival.
    const std::string number = call.params["number"].text();
    if (!number.empty() && match["paid"].has(number)) return ok(match["paid"][number]);
    const size_t taken = size_t(std::max<int64_t>(0, match["revives"].integer()));
    if (most > 0 && taken >= size_t(most)) return refused(kNoneLeft, "本局复活次数已用完");
    const int64_t price = priceOf(match);
    const int64_t means = call.params["type"].integer(either);
    const bool card =
        means != diamonds && (useTimed(call.account, call.server.now(), ItemId::timedReviveCard) ||
                              charge(call.account, {.props = {{ItemId::reviveCard, 1}}}).empty());
    if (!card && means == cards) return refused(kNoneLeft, "复活卡不足");
    if (!card)
        if (std::string why = charge(call.account, {.diamonds = price}); !why.empty())
            return refused(kDiamondsMissing, why);
    match.set("revives", taken + 1);
    if (!card) match.add("paidInDiamonds", 1);
    const Json told{{"costPropNum", card ? 1 : 0},         {"resurrectionProp", card ? 1 : 0},
                    {"nextResurrectionProp", 1},           {"spend", card ? 0 : price},
                    {"nextSpend", priceOf(match)}};
    if (!number.empty()) match.put("paid").set(number, told);
    return ok(told);
}
