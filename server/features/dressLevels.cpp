// The dress value's own page: where it comes from, and what each level brings.

#include <algorithm>

#include "server/Dress.h"
#include "server/Economy.h"
#include "server/features/Activities.h"
#include "server/features/Skins.h"
#include "server/Products.h"

namespace {
constexpr int kNotClaimable = 1;
constexpr int kEachUpTo = 60, kThenEach = 10;  // levels with a reward
enum State { ahead = 1, ready, taken };

const Json& giftAt(int64_t level) { return Economy::at("dress.gifts")[std::to_string(level)]; }
bool hasReward(int64_t level) {
    return level > 1 && level <= kTopDressLevel &&
           (level <= kEachUpTo || level % kThenEach == 0 || giftAt(level).exists());
}

Goods goodsOf(int64_t level) {
    Goods goods = Economy::goods("dress.level");
    const Json& gift = giftAt(level);
    if (!gift.exists()) return goods;
    const Goods more = goodsIn(gift.text());
    goods.gold += more.gold;
    goods.diamonds += more.diamonds;
    goods.props = more.props;
    return goods;
}

bool reached(Call& call, int64_t level) { return call.account["user"]["dress_lv"].integer() >= level; }
State stateOf(Call& call, int64_t level) {
    if (call.account["dressTaken"].contains(level)) return taken;
    return reached(call, level) ? ready : ahead;
}

// In the activity centre each level also pays for an advert.
constexpr const char* kForAdvert = "dressTakenForAdvert";
Goods forAdvert() { return Economy::goods("dress.levelForAdvert"); }
Json bothRewards(Call& call) {
    Json list = Json::list();
    for (int64_t level = 2; level <= kTopDressLevel; ++level) {
        if (!hasReward(level)) continue;
        list.push({{"lv", level},
                   {"state", int(reached(call, level))},
                   {"commonGet", int(call.account["dressTaken"].contains(level))},
                   {"adGet", int(call.account[kForAdvert].contains(level))},
                   {"commonReward", contentOf(goodsOf(level))},
                   {"adReward", contentOf(forAdvert())}});
    }
    return list;
}

Json rewards(Call& call) {
    Json list = Json::list();
    for (int64_t level = 2; level <= kTopDressLevel; ++level) {
        if (!hasReward(level)) continue;
        const Goods goods = goodsOf(level);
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

struct Share {
    int64_t own = 0, total = 0;
};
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
    const Json told = dressInfo(call, 0);
    const Share skins = shareOf(call, {Skins::snake, Skins::themed}), effects = shareOf(call, {Skins::killEffect}),
                pendants = shareOf(call, {Skins::pendant});
    return ok({{"dress_lv", told["dress_lv"]},
               {"dress_val", told["dress_val"]},
               {"upgradeNeed", told["upgradeNeed"]},
               {"isMaxLv", told["dress_lv"].integer() >= kTopDressLevel},
               {"rewardList", call.params["twice"].flag() ? bothRewards(call) : rewards(call)},
               {"skinOwnDre", skins.own},
               {"skinTotalDre", skins.total},
               {"killOwnDre", effects.own},
               {"killSkinTotalDre", effects.total},
               {"pendantOwnDre", pendants.own},
               {"pendantTotalDre", pendants.total}});
}

Json claim(Call& call) {
    const int64_t level = call.params["lv"].integer();
    const bool advert = call.params["type"].integer() == 1;
    const char* list = advert ? kForAdvert : "dressTaken";
    if (!hasReward(level) || !reached(call, level) || call.account[list].contains(level))
        return refused(kNotClaimable, "现在还不能领取");
    if (!call.account[list].isList()) call.account.set(list, Json::list());
    call.account.ensure(list).push(level);
    return ok(reward(call, advert ? forAdvert() : goodsOf(level)));
}

const CentreEvent event({.type = 0, .title = "装扮奖励", .dots = [](Call& call) {
                             bool waits = false;
                             for (int64_t level = 2; level <= call.account["user"]["dress_lv"].integer() && !waits;
                                  ++level)
                                 waits = hasReward(level) && stateOf(call, level) == ready;
                             return Json::list({waits});
                         }});

Feature dressLevels("dressLevels", [](Handlers& on) {
    on.link("fashionMain", page);
    on.link("dress_up_reward", claim);
});
}  // namespace
