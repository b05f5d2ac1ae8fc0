/*
 * Prices and sells revivals in a match, for cards or diamonds. The match record counts the
 * revivals in total and by means of payment, and these counts decide the next prices. A payment
 * first looks for an earlier reply to the same request, then checks the limit, charges the player,
 * raises the counts and stores the reply. That order lets a game repeat a request without paying
 * twice.
 */
#include "server/features/Revivals.h"

#include <algorithm>

#include "native/Messages.h"
#include "server/Bag.h"
#include "server/Economy.h"
#include "server/features/Activities.h"
#include "server/features/SoloMatches.h"

namespace {
constexpr int kNoneLeft = 1;  // error code
// From the second revival on, the snake becomes stronger. Each row is added to its reach, its absorption (in 1/10,000)
// and its speed.
constexpr int kBonuses[][3] = {{0, 0, 0}, {10, 500, 5}, {20, 1000, 10}};
// The values of the request's `type`. `automatic` applies if it is missing.
enum Means : int { automatic = -1, cards, diamonds };

int64_t priceAfter(const Json& count, const char* means) {
    const Json& prices = Economy::at("revival")[means];
    // The count is the index into the price list, and the last price stays in force beyond its
    // end: with three prices, the fifth payment still costs the third.
    return prices[int(std::clamp<int64_t>(count.integer(), 0, int64_t(prices.size()) - 1))].integer();
}
// Revivals that were paid with cards don't raise the price in diamonds, because the game would still show the old one.
int64_t diamondPriceOf(const Json& match) { return priceAfter(match["paidInDiamonds"], "diamonds"); }
int64_t cardPriceOf(const Json& match) { return priceAfter(match["paidInCards"], "cards"); }

bool payInCards(Call& call, int64_t cardCount) {
    const int64_t timed = std::min(timedCards(call), cardCount);  // cards that expire are used first
    // The lasting cards are charged first, as only this can fail; then no timed card has been
    // used. For a price of 3 with 1 timed card, 2 lasting ones are charged.
    if (timed < cardCount && !charge(call.account, {.props = {{ItemId::reviveCard, cardCount - timed}}}).empty())
        return false;
    for (int64_t i = 0; i < timed; ++i) useTimed(call.account, call.server.now(), ItemId::timedReviveCard);
    return true;
}

std::string requestNumber(const Call& call) {
    constexpr size_t kLongest = 64;
    const std::string number = call.params["number"].text();
    // A number that is too long counts as none, so the reply is neither stored nor looked up. This
    // bounds what a request can add to the account.
    return number.size() > kLongest ? "" : number;
}
}  // namespace

// Null if the request has no usable number or hasn't been answered yet. The pointer leads into
// `match`, so use it before the match changes.
const Json* earlierReply(const Call& call, const Json& match) {
    const std::string number = requestNumber(call);
    return !number.empty() && match["paid"].has(number) ? &match["paid"][number] : nullptr;
}

void storeReply(const Call& call, Json& match, const Json& reply) {
    constexpr size_t kMaxReplies = 10;
    const std::string number = requestNumber(call);
    if (number.empty()) return;
    Json& replies = match.ensure("paid").set(number, reply);
    // Only a few replies are kept, since a repeated request follows soon after the first; the
    // match record would otherwise grow with every revival.
    if (replies.size() > kMaxReplies) replies.erase(std::string(replies.members()[0].first));
}

int64_t timedCards(Call& call) {
    int64_t count = 0;
    for (const Json& item : call.account["timedItems"]) {
        // `limit` is in seconds and the server's clock in milliseconds. Expired cards may still be
        // in the list and don't count.
        if (item["id"] == int(ItemId::timedReviveCard) && item["limit"].integer() * 1000 > call.server.now())
            count += item["num"].integer();
    }
    return count;
}

Json reviveCost(int maxRevivals, const Json& match) {
    return ok({{"times", maxRevivals},
               {"vip_video_times", kVipRevivals},
               {"video_times", 2},
               {"spend", diamondPriceOf(match)},
               {"propNum", cardPriceOf(match)},
               {"noAdTime", kFreeSecondsAtStart},
               {"seeAdFreeTime", kFreeSecondsAfterAd},
               {"addition_times", int(std::size(kBonuses)) - 1},
               {"addition_attribute", kBonuses}});
}

Json payRevival(Call& call, const char* mode, int maxRevivals) {
    Json& match = SoloMatches::beginOrContinue(call, mode);
    // Comes before the limit and the charge: a repeat of the last permitted revival must get its
    // reply, not a refusal.
    if (const Json* reply = earlierReply(call, match)) return ok(*reply);
    const size_t revives = size_t(std::max<int64_t>(0, match["revives"].integer()));
    // A limit of 0 or less means that there is none.
    if (maxRevivals > 0 && revives >= size_t(maxRevivals)) return refused(kNoneLeft, "本局复活次数已用完");
    const int64_t price = diamondPriceOf(match);
    const int64_t means = call.params["type"].integer(automatic);
    // An automatic payment tries a single card, whatever the card price has risen to; a player who
    // chose cards pays the current price.
    const int64_t cardCount = means == automatic ? 1 : cardPriceOf(match);
    // If the cards don't suffice, nothing has been taken yet. A request for cards is then refused,
    // while an automatic one goes on to pay in diamonds.
    const bool paidInCards = means != diamonds && payInCards(call, cardCount);
    if (!paidInCards && means == cards) return refused(kNoneLeft, "复活卡不足");
    beginSpendingDay(call);
    if (!paidInCards)
        if (std::string reason = charge(call.account, {.diamonds = price}); !reason.empty())
            return refused(ReplyCode::moneyMissing, reason);
    // The counts rise only after the payment succeeded. The two "next" prices below are read after
    // that, so they already apply to the following revival, while `price` and `cardCount` hold
    // what was paid now.
    match.set("revives", revives + 1);
    match.addTo(paidInCards ? "paidInCards" : "paidInDiamonds", 1);
    const Json reply{{"costPropNum", paidInCards ? cardCount : 0},
                     {"resurrectionProp", paidInCards ? cardCount : 0},
                     {"nextResurrectionProp", cardPriceOf(match)},
                     {"spend", paidInCards ? 0 : price},
                     {"nextSpend", diamondPriceOf(match)}};
    storeReply(call, match, reply);
    return ok(reply);
}
