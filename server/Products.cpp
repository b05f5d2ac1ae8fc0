/*
 * Puts goods into the form of replies, reads purchase counts from the account and hands out what a
 * payment bought, where `grantPurchase` lets `skinOrPieces` choose the prop for a skin before
 * `reward` gets the goods.
 */
#include "server/Products.h"

#include "server/Owned.h"

namespace {
Json item(int64_t id, int64_t num) { return {{"id", id}, {"num", num}}; }
}  // namespace

int64_t timesBought(const Json& account, int product) {
    return account["recharge"]["bought"][std::to_string(product)].integer();
}

Json itemsOf(const Goods& goods) {
    Json items = Json::list();
    if (goods.gold > 0) items.push(item(ItemId::gold, goods.gold));
    if (goods.diamonds > 0) items.push(item(ItemId::diamonds, goods.diamonds));
    for (const Prop& prop : goods.props) items.push(item(prop.id, prop.num));
    return items;
}

Json contentOf(const Goods& goods) {
    // Only the props go into `itemsOf`, as gold and diamonds have fields of their own here.
    return {{"gold", goods.gold}, {"diamonds", goods.diamonds}, {"prop", itemsOf({.props = goods.props})}};
}

Prop skinOrPieces(const Json& account, int skin) {
    return hasAlready(account, skin) ? replacementFor(account, Prop{Skins::pieceItemOf(skin), kSkinPieces})
                                     : Prop{skin, 1};
}

Json grantPurchase(Call& call, Goods goods, int skin) {
    if (!skin) return reward(call.account, call.server.now(), goods);
    const Prop won = skinOrPieces(call.account, skin);
    goods.props.insert(goods.props.begin(), won);
    Json all = reward(call.account, call.server.now(), goods);
    // Pieces come under the id from `pieceItemOf`, so only a new skin gets the style.
    if (won.id == skin) all.set("style", kPresentSkinStyle);
    return all;
}
