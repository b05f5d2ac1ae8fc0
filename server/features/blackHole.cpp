// Coming back in the black hole mode: for nothing, or for cards. Each paid revival of a match costs one card more, and
// cards that are missing are paid for in diamonds.

#include "server/Bag.h"
#include "server/Economy.h"
#include "server/features/Activities.h"
#include "server/features/Matches.h"
#include "server/features/Revivals.h"
#include "server/features/Rooms.h"

namespace {
constexpr int kMost = 5;
const int64_t kDiamondsForCard = Economy::amount("worth.45001");
constexpr int kNoneLeft = 1, kDiamondsMissing = -6001;

Json& matchOf(Call& call) {
    Json& match = call.account.ensure("blackHole").ensure("match");
    const int64_t room = call.params["roomId"].integer();
    if (match["room"].integer() != room) match = {{"room", room}, {"revives", 0}};
    return match;
}

Json cost(Call& call) {
    const int64_t used = matchOf(call)["revives"].integer();
    return ok({{"cardCost", used + 1},
               {"cardNum", propCount(call.account, ItemId::reviveCard)},
               {"limitCardNum", Json::list({{{"num", timedCards(call)}}})},
               {"conf", {{"card", {{"resurrectionNum", used}, {"max", kMost}, {"diamond", kDiamondsForCard}}}}}});
}

Json revive(Call& call) {
    const Json free{{"diamond", 0}, {"costPropNum", 0}};
    Matches& matches = Matches::of(call.server);
    if (!call.params["type"].flag()) {
        matches.revive(call.accid, true);
        return ok(free);
    }
    Json& match = matchOf(call);
    if (const Json* told = earlierReply(call, match)) return ok(*told);
    // It came back while the offer stood, or the match is over.
    if ((call.account.has("room") || matches.roomOf(call.accid, false).exists()) && !matches.isDead(call.accid))
        return ok(free);
    const int64_t used = match["revives"].integer();
    if (used >= kMost) return refused(kNoneLeft, "本局付费复活次数已用完");

    const int64_t timed = std::min(timedCards(call), used + 1);  // what runs out goes first
    const int64_t cards = std::min(propCount(call.account, ItemId::reviveCard), used + 1 - timed);
    const int64_t diamonds = (used + 1 - timed - cards) * kDiamondsForCard;
    if (!call.isUpToDate("cards", used + 1) || !call.isUpToDate("diamonds", diamonds)) return outOfDate();
    Goods price{.diamonds = diamonds};
    if (cards > 0) price.props = {{ItemId::reviveCard, cards}};
    snapshotSpending(call);
    if (std::string why = charge(call.account, price); !why.empty()) return refused(kDiamondsMissing, why);
    for (int64_t i = 0; i < timed; ++i) useTimed(call.account, call.server.now(), ItemId::timedReviveCard);

    match.set("revives", used + 1);
    matches.revive(call.accid, false);
    const Json told{{"diamond", diamonds}, {"costPropNum", timed + cards}};
    storeReply(call, match, told);
    return ok(told);
}

Feature blackHole("blackHole", [](Handlers& on) {
    on.link("devour_resurrection_popup", cost);
    on.link("devour_resurrection", revive);
});
}  // namespace
