// The page of the dress value: how much of it comes from which items, and the rewards of its levels.

#include <algorithm>

#include "server/Dress.h"
#include "server/Economy.h"
#include "server/features/Activities.h"
#include "server/features/Skins.h"
#include "server/Products.h"

namespace {
// Lists what the dress levels grant, pays their rewards, and sums up how much dress value the
// player owns out of the total. The page, the claim and the activity centre's dot share the same
// tests: `hasReward` decides whether a level counts at all, and `reached` compares it with the
// level stored in the account. Claimed levels go into two separate lists in the account, one for
// plain rewards and one for rewards after an ad, so a level can pay once from each.
constexpr int kNotClaimable = 1;  // error code
// Each level up to 60 has a reward, then each tenth, and each one with a gift.
constexpr int kEachLevelUpTo = 60, kThenEachNth = 10;
// The page sends these as the numbers 1, 2 and 3.
enum State { ahead = 1, ready, taken };

const Json& giftAt(int64_t level) { return Economy::at("dress.gifts")[std::to_string(level)]; }
// Levels outside 2 to `kTopDressLevel` have no reward, even if a gift is listed for them. Within
// that range, 60 and 70 qualify by their number, but 65 only with a gift.
bool hasReward(int64_t level) {
    return level > 1 && level <= kTopDressLevel &&
           (level <= kEachLevelUpTo || level % kThenEachNth == 0 || giftAt(level).exists());
}

Goods rewardOf(int64_t level) {
    Goods goods = Economy::goods("dress.level");
    const Json& gift = giftAt(level);
    if (!gift.exists()) return goods;
    const Goods extra = goodsIn(gift.text());
    // The gift's gold and diamonds come on top of the usual ones, but its props replace those of
    // the usual reward.
    goods.gold += extra.gold;
    goods.diamonds += extra.diamonds;
    goods.props = extra.props;
    return goods;
}

bool reached(Call& call, int64_t level) { return call.account["user"]["dress_lv"].integer() >= level; }
// Also returns `ready` for a reached level without a reward, so callers check `hasReward` first.
// Looks only at the plain claims, not at those for ads.
State stateOf(Call& call, int64_t level) {
    if (call.account["dressTaken"].contains(level)) return taken;
    return reached(call, level) ? ready : ahead;
}

// In the activity centre, each level has a second reward for watching an ad.
constexpr const char* kClaimedForAd = "dressTakenForAdvert";
Goods adReward() { return Economy::goods("dress.levelForAdvert"); }
// Here `state` is just 0 or 1 for reached, unlike in `rewards`, because the two claims of a level
// are reported separately.
Json rewardsWithAds(Call& call) {
    Json list = Json::list();
    for (int64_t level = 2; level <= kTopDressLevel; ++level) {
        if (!hasReward(level)) continue;
        list.push({{"lv", level},
                   {"state", int(reached(call, level))},
                   {"commonGet", int(call.account["dressTaken"].contains(level))},
                   {"adGet", int(call.account[kClaimedForAd].contains(level))},
                   {"commonReward", contentOf(rewardOf(level))},
                   {"adReward", contentOf(adReward())}});
    }
    return list;
}

Json rewards(Call& call) {
    Json list = Json::list();
    for (int64_t level = 2; level <= kTopDressLevel; ++level) {
        if (!hasReward(level)) continue;
        const Goods goods = rewardOf(level);
        Json props = Json::list();
        for (const Prop& prop : goods.props) props.push({{"id", prop.id}, {"num", prop.num}});
        list.push({{"lv", level},
                   {"state", int(stateOf(call, level))},
                   {"gold", goods.gold},
                   {"diamonds", goods.diamonds},
                   {"prop", props}});
    }
    return list;
}

// The dress value of the items that the player has for good, and of all items.
struct Share {
    int64_t own = 0, total = 0;
};
// An item counts as owned if the player can wear it and has its first form, so higher forms are
// looked up through the first one. The total includes every item of the given kinds.
Share shareOf(Call& call, std::initializer_list<Skins::Kind> kinds) {
    Share share;
    for (Skins::Kind kind : kinds)
        for (int item : Skins::all(kind)) {
            share.total += dressValueOf(item);
            if (Skins::canWear(call, item) && hasAlready(call.account, Skins::firstFormOf(item)))
                share.own += dressValueOf(item);
        }
    return share;
}

Json page(Call& call) {
    const Json dress = dressInfo(call, 0);
    const Share skins = shareOf(call, {Skins::snake, Skins::themed}), effects = shareOf(call, {Skins::killEffect}),
                pendants = shareOf(call, {Skins::pendant});
    return ok({{"dress_lv", dress["dress_lv"]},
               {"dress_val", dress["dress_val"]},
               {"upgradeNeed", dress["upgradeNeed"]},
               {"isMaxLv", dress["dress_lv"].integer() >= kTopDressLevel},
               {"rewardList", call.params["twice"].flag() ? rewardsWithAds(call) : rewards(call)},
               {"skinOwnDre", skins.own},
               {"skinTotalDre", skins.total},
               {"killOwnDre", effects.own},
               {"killSkinTotalDre", effects.total},
               {"pendantOwnDre", pendants.own},
               {"pendantTotalDre", pendants.total}});
}

Json claim(Call& call) {
    const int64_t level = call.params["lv"].integer();
    const bool forAd = call.params["type"].integer() == 1;
    const char* claimedField = forAd ? kClaimedForAd : "dressTaken";
    // A level without a reward has to be refused here, as being reached alone would let it pass.
    if (!hasReward(level) || !reached(call, level) || call.account[claimedField].contains(level))
        return refused(kNotClaimable, "现在还不能领取");
    // The field may not be a list before the first claim, and `push` below needs one.
    if (!call.account[claimedField].isList()) call.account.set(claimedField, Json::list());
    call.account.ensure(claimedField).push(level);
    return ok(reward(call, forAd ? adReward() : rewardOf(level)));
}

const CentreEvent event({.type = 0, .title = "装扮奖励", .dots = [](Call& call) {
                             bool isClaimable = false;
                             // Stops at the first plain reward that is waiting. Without
                             // `hasReward`, a reached level that has no reward could never be
                             // claimed, and the dot would stay on.
                             for (int64_t level = 2;
                                  level <= call.account["user"]["dress_lv"].integer() && !isClaimable; ++level)
                                 isClaimable = hasReward(level) && stateOf(call, level) == ready;
                             return Json::list({isClaimable});
                         }});

Feature dressLevels("dressLevels", [](Handlers& on) {
    on.link("fashionMain", page);
    on.link("dress_up_reward", claim);
});
}  // namespace
