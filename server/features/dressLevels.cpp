// The dress value's own page: where it comes from, and what each level brings.

#include <algorithm>

#include "server/Dress.h"
#include "server/Economy.h"
#include "server/features/Skins.h"
#include "server/Money.h"

namespace {
constexpr int kTaken = 1;
constexpr int kEachUpTo = 60, kThenEach = 10;  // levels with a reward
enum State { ahead = 1, ready, taken };

const Json& giftAt(int64_t level) { return Economy::at("dress.gifts")[std::to_string(level)]; }
bool pays(int64_t level) {
    return level > 1 && level <= kTopDressLevel && (level <= kEachUpTo || level % kThenEach == 0 || giftAt(level).exists());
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

State stateOf(Call& call, int64_t level) {
    if (call.account["dressTaken"].holds(level)) return taken;
    return call.account["user"]["dress_lv"].integer() >= level ? ready : ahead;
}

Json rewards(Call& call) {
    Json list = Json::list();
    for (int64_t level = 2; level <= kTopDressLevel; ++level) {
        if (!pays(level)) continue;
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
            share.total += dressOf(item);
            if (Skins::owns(call, item)) share.own += dressOf(item);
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
               {"rewardList", rewards(call)},
               {"skinOwnDre", skins.own},
               {"skinTotalDre", skins.total},
               {"killOwnDre", effects.own},
               {"killSkinTotalDre", effects.total},
               {"pendantOwnDre", pendants.own},
               {"pendantTotalDre", pendants.total}});
}

Json claim(Call& call) {
    const int64_t level = call.params["lv"].integer();
    if (!pays(level) || stateOf(call, level) != ready) return refused(kTaken, "现在还不能领取");
    if (!call.account["dressTaken"].isList()) call.account.set("dressTaken", Json::list());
    call.account.put("dressTaken").push(level);
    return ok(reward(call, goodsOf(level)));
}

Feature dressLevels("dressLevels", [](Replies& on) {
    on.link("fashionMain", page);
    on.link("dress_up_reward", claim);
});
}  // namespace
