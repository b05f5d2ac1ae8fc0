// Bugles. Players buy them one by one, and each broadcast uses one up.

#include "server/Calendar.h"
#include "server/Economy.h"
#include "server/Money.h"

namespace {
constexpr int kRefused = 1, kNone = 402, kMuted = -3103;
constexpr int kMaxBroadcasts = 5;  // in a minute; a player who sends more is muted for a while
constexpr int64_t kMinuteMillis = 60'000, kMuteMillis = 10 * kMinuteMillis;
constexpr int kForDiamonds = 1;  // the type of the price

int64_t price() { return Economy::amount("bugle"); }

// Buying and broadcasting share this check, so neither accepts more than one bugle at a time.
bool isOneBugle(const Call& call) {
    return call.params["propId"].integer() == ItemId::bugle && call.params["propNum"].integer() == 1;
}

Json buy(Call& call) {
    if (!isOneBugle(call)) return refused(kRefused, "该道具暂不出售");
    if (std::string why = charge(call.account, {.diamonds = price()}); !why.empty()) return refused(kNone, why);
    reward(call.account, call.server.now(), {.props = {{ItemId::bugle, 1}}});
    return ok();
}

// Also counts the broadcast, so call it exactly once for each.
bool isMuted(Call& call) {
    // Minutes are those of the clock, not the last 60 seconds: five broadcasts at the end of one
    // minute and five at the start of the next are all allowed.
    const int64_t now = call.server.now(), minute = now / kMinuteMillis;
    Json& shouts = call.account.ensure("shouts");
    if (cooldownEnd(shouts["mutedUntil"].integer(), now, kMuteMillis) > now) return true;
    if (shouts["minute"].integer() != minute) shouts.set("minute", minute).set("count", 0);
    // The sixth attempt within a minute is itself refused and starts the mute.
    if (shouts.addTo("count", 1)["count"].integer() <= kMaxBroadcasts) return false;
    shouts.set("mutedUntil", now + kMuteMillis);
    return true;
}

Json use(Call& call) {
    if (!isOneBugle(call)) return refused(kRefused, "该道具无法使用");
    // Comes before the charge, so a muted player keeps the bugle.
    if (isMuted(call)) return refused(kMuted, "你已被禁言");
    if (std::string why = charge(call.account, {.props = {{ItemId::bugle, 1}}}); !why.empty())
        return refused(kNone, why);
    // Counts only broadcasts that were paid for, unlike `count`, which includes refused ones.
    call.account.ensure("shouts").addTo("paid", 1);
    return ok();
}

Feature bugles("bugles", [](Handlers& on) {
    on.link("buy_prop", buy);
    on.link("consume_prop", use);
    // Uses the same `price` as `buy`, so the price shown is the one charged.
    on.userInfo("propPriceConfig", [](Call&) {
        return Json::list({{{"id", ItemId::bugle}, {"type", kForDiamonds}, {"val", price()}}});
    });
});
}  // namespace
