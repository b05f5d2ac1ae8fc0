// Rewards for inviting friends, for allowing ads to track the player, and for following the official account.
//
// A shared invitation brings a friend, once a day: a resident, who counts after some matches. The month's rewards come
// by mail.

#include "server/Economy.h"
#include "server/features/History.h"
#include "server/features/Mail.h"
#include "server/Players.h"
#include "server/Products.h"

namespace {
// Answers requests from the phone about three kinds of rewards. `shared` schedules a resident,
// whose later request reaches `friendPlayed`, which adds that resident to the inviter's record and
// calls `payReachedSteps` to mail what is due. The month's state is one record in the account, to
// be reached through `invitations`, so that an outdated record is replaced first. The tracking and
// follower rewards keep lasting marks in the account instead.
constexpr const char *kInvitation = "yq_svip", *kFriendPlayedLink = "invited_friend_played";
constexpr double kMatchSeconds = 300;
constexpr int kAlreadyClaimed = 1;

// Returns this month's record: the ids of `friends` who have come, the `paid` steps, and the `day` of the last
// invitation.
Json& invitations(Json& account, int64_t now) {
    Json& own = account.ensure("invitations");
    const int64_t month = periodAt(Period::month, now);
    // A record of another month is replaced as a whole, so its friends and unpaid steps go with
    // it. The default of -1 makes a record without a month count as outdated.
    if (own["month"].integer(-1) != month) own = {{"month", month}, {"friends", Json::list()}, {"paid", 0}, {"day", 0}};
    return own;
}

Json shared(Call& call) {
    Json& own = invitations(call.account, call.server.now());
    const int64_t today = gameDay(call.server.now());
    if (call.params["q"].text() != kInvitation || own["day"].integer() == today) return ok();
    // Ids run from 1 to `kResidents`. On day 100 with 2 friends the sum is 3700 + 22 = 3722, and
    // its remainder plus 1 is the id. The pick may have come already this month; `friendPlayed`
    // then adds nobody.
    const Resident invited{1 + int((today * 37 + int64_t(own["friends"].size()) * 11) % kResidents)};
    own.set("day", today);
    // The delay is the time the matches would take: 3 matches give 3 * 300 = 900 seconds.
    call.server.scheduleResident(invited.accid(), kMatchSeconds * double(Economy::amount("invite.matches")),
                                 kFriendPlayedLink, {{"by", call.accid}});
    return ok();
}

void payReachedSteps(Call& call) {
    const Json &needs = Economy::at("invite.friends"), &goods = Economy::at("invite.goods");
    Json& own = invitations(call.account, call.server.now());
    // `paid` is both the number of paid steps and the index of the next one. With needs of 1, 3
    // and 5, one step paid and 5 friends, two steps are paid now and `paid` becomes 3. The loop
    // ends at the first step not reached, so the needs must rise.
    for (int64_t step = own["paid"].integer(); step < int64_t(needs.size()); ++step) {
        const int64_t need = needs[int(step)].integer();
        if (int64_t(own["friends"].size()) < need) return;
        own.set("paid", step + 1);
        sendMail(call, "邀请好友奖励", "已有" + std::to_string(need) + "位好友应邀而来，奖励请查收！",
                 goodsIn(goods[int(step)].text()));
    }
}

// Pays at once, because the month may be over soon.
Json friendPlayed(Call& call) {
    const std::string inviter = call.params["by"].text();
    // The caller here is the resident, and `by` names the inviter. The record, the steps and the
    // mail belong to the inviter, hence the second call object below.
    if (!Resident::byId(call.accid) || !call.server.hasPlayer(inviter)) return refused(kAlreadyClaimed, "没有收到邀请");
    Call inviterCall = callOnBehalfOf(call.server, inviter);
    Json& friends = invitations(inviterCall.account, call.server.now()).ensure("friends");
    if (!friends.contains(call.accid)) friends.push(call.accid);
    payReachedSteps(inviterCall);
    return ok();
}

Json activity(Call& call) {
    payReachedSteps(call);
    const Json &needs = Economy::at("invite.friends"), &goods = Economy::at("invite.goods");
    Json steps = Json::list();
    for (int i = 0; i < int(needs.size()); ++i)
        steps.push({{"need", needs[i]}, {"reward", itemsOf(goodsIn(goods[i].text()))}});
    return ok(
        {{"open", 1},
         {"endDate", lastDayOf(Period::month, call.server.now(), "%Y.%m.%d 23:59")},
         {"matchCount", Economy::amount("invite.matches")},
         {"rewardInfo",
          {{"inviteNum", invitations(call.account, call.server.now())["friends"].size()}, {"rewardConfig", steps}}}});
}

// --- Allowing ads to track the player
Json consent(Call& call) {
    return ok({{"show", true},
               {"receiveRewarded", call.account["trackingPaid"].flag()},
               {"rewards", itemsOf(Economy::goods("tracking"))}});
}
Json payConsent(Call& call) {
    if (call.account["trackingPaid"].flag()) return refused(kAlreadyClaimed, "奖励已领取");
    call.account.set("trackingPaid", true);
    return ok(reward(call, Economy::goods("tracking")));
}

Json setGuided(Call& call) {
    constexpr int kFollowGuide = 2;
    if (call.params["type"].integer() == kFollowGuide) call.account.ensure("follower").set("guided", true);
    return ok();
}
// Without an answer, the phone asks again with the same order, and gets the same reward.
Json payFollower(Call& call) {
    const Json paidOrder = call.account["follower"]["order"];
    constexpr size_t kMaxOrderBytes = 64;
    // Cut before it is compared and stored, so that a longer order still matches itself when
    // repeated: 70 bytes become the same 64 both times.
    const std::string order = call.params["order"].text().substr(0, kMaxOrderBytes);
    if (paidOrder.exists() && paidOrder.text() != order) return refused(kAlreadyClaimed, "奖励已领取");
    if (!paidOrder.exists()) {
        const Json won = reward(call, Economy::goods("follow"));
        // The reward is stored with the order, so that a repeated request can show it without
        // paying again.
        call.account.ensure("follower").set("order", order).set("reward", won);
    }
    return ok(call.account["follower"]["reward"]);
}

Feature feature("invitations", [](Handlers& on) {
    on.link("share", shared);
    on.link(kFriendPlayedLink, friendPlayed);
    on.link("invite_activity", activity);
    on.link("track_authorized", consent);
    on.link("track_authorized_rewards", payConsent);
    on.link("setGuide", setGuided);
    on.link("follow_reward", payFollower);
    on.link("advertisingTrackingCloudControl", [](Call&) { return ok(); });
    on.hall("inviteActivity", [](Call& call) {
        payReachedSteps(call);
        return Json{{"status", isFirstDay(call.account) ? 0 : 1}};
    });
    on.hall("wxGiftBag", [](Call& call) {
        const Json& follower = call.account["follower"];
        return Json{{"isGuide", int(follower["guided"].flag())}, {"isReceive", int(follower.has("order"))}};
    });
});
}  // namespace
