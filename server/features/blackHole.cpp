// Revivals in the black hole mode: free ones, and paid ones. Each paid revival of a match costs one card more than the
// last. Diamonds replace missing cards.

#include "native/Messages.h"
#include "server/Bag.h"
#include "server/Economy.h"
#include "server/features/Activities.h"
#include "server/features/Matches.h"
#include "server/features/Revivals.h"
#include "server/features/Rooms.h"

namespace {
constexpr int kMaxRevivals = 5;  // paid revivals in a match
const int64_t kDiamondsPerCard = Economy::amount("worth.45001");
constexpr int kNoneLeft = 1;  // error code

// Returns the player's record of the match's revivals.
Json& revivalsOf(Call& call) {
    Json& record = call.account.ensure("blackHole").ensure("match");
    const int64_t room = call.params["roomId"].integer();
    if (record["room"].integer() != room) record = {{"room", room}, {"revives", 0}};
    return record;
}

Json cost(Call& call) {
    const int64_t revives = revivalsOf(call)["revives"].integer();
    return ok(
        {{"cardCost", revives + 1},
         {"cardNum", propCount(call.account, ItemId::reviveCard)},
         {"limitCardNum", Json::list({{{"num", timedCards(call)}}})},
         {"conf", {{"card", {{"resurrectionNum", revives}, {"max", kMaxRevivals}, {"diamond", kDiamondsPerCard}}}}}});
}

Json revive(Call& call) {
    const Json free{{"diamond", 0}, {"costPropNum", 0}};
    Matches& matches = Matches::of(call.server);
    if (!call.params["type"].flag()) {
        matches.revive(call.accid, true);
        return ok(free);
    }
    Json& record = revivalsOf(call);
    if (const Json* reply = earlierReply(call, record)) return ok(*reply);
    // The snake has already revived while the player decided, or the match is over.
    if ((call.account.has("room") || matches.roomOf(call.accid, false).exists()) && !matches.isDead(call.accid))
        return ok(free);
    const int64_t revives = record["revives"].integer();
    if (revives >= kMaxRevivals) return refused(kNoneLeft, "本局付费复活次数已用完");

    const int64_t timed = std::min(timedCards(call), revives + 1);  // cards that expire are used first
    const int64_t cards = std::min(propCount(call.account, ItemId::reviveCard), revives + 1 - timed);
    const int64_t diamonds = (revives + 1 - timed - cards) * kDiamondsPerCard;
    if (!call.isUpToDate("cards", revives + 1) || !call.isUpToDate("diamonds", diamonds)) return outOfDate();
    Goods price{.diamonds = diamonds};
    if (cards > 0) price.props = {{ItemId::reviveCard, cards}};
    beginSpendingDay(call);
    if (std::string reason = charge(call.account, price); !reason.empty())
        return refused(ReplyCode::moneyMissing, reason);
    for (int64_t i = 0; i < timed; ++i) useTimed(call.account, call.server.now(), ItemId::timedReviveCard);

    record.set("revives", revives + 1);
    matches.revive(call.accid, false);
    const Json reply{{"diamond", diamonds}, {"costPropNum", timed + cards}};
    storeReply(call, record, reply);
    return ok(reply);
}

Feature blackHole("blackHole", [](Handlers& on) {
    on.link("devour_resurrection_popup", cost);
    on.link("devour_resurrection", revive);
});
}  // namespace
