// The time-space boxes. Each costs red keys, blue keys or both, and can be opened once a round.

#include "server/Bag.h"
#include "server/Economy.h"
#include "server/features/Activities.h"
#include "server/features/Skins.h"
#include "server/Products.h"

namespace {
// Runs an event in which players trade keys for boxes. `page` shows the boxes, `open` takes the
// keys and gives the item, and keys come from a product for red ones or from `buyBlue`, which
// takes diamonds. Opening, buying and the product share `purchaseProblem`, so the same condition
// holds for all three. A box is known by its place in the list, counted from 1, and the places
// already opened are kept in the player's record of the event.
constexpr int kRefused = 1, kRedKey = 55, kBlueKey = 54, kProduct = 521, kMostKeys = 999;
// Total payments in yuan from which a player may take part. Owners of a themed skin always may.
constexpr int64_t kMinPaidYuan = 598;

const CentreEvent event({.type = 23, .title = "时空宝箱", .place = 57, .fromDay = 4});
const Json& rules(const char* field) { return Economy::at("activities.spaceTimeBox")[field]; }

// Counts what the player can wear now, so a lent skin stops counting when its time is over.
int64_t themedSkins(Call& call) {
    int64_t count = 0;
    for (int skin : Skins::all(Skins::themed)) count += Skins::canWear(call, skin);
    return count;
}

// Returns why the player may not take part, or "". Such players can't buy keys either.
std::string purchaseProblem(Call& call) {
    if (call.account["recharge"]["total"].integer() >= kMinPaidYuan || themedSkins(call) > 0) return "";
    // The amount is written out here and in the text of the page, so both must change along with
    // `kMinPaidYuan`.
    return "累计充值满598元，或拥有一件霓裳，才能兑换";
}

// A missing field adds no key at all, so a box with just `red` never asks for blue keys.
Goods costOf(const Json& box) {
    Goods cost;
    if (box.has("red")) cost.props.push_back({kRedKey, box["red"].integer()});
    if (box.has("blue")) cost.props.push_back({kBlueKey, box["blue"].integer()});
    return cost;
}

Json page(Call& call) {
    const Json entry = event.entry(call);
    Json rows = Json::list();
    int64_t id = 0;
    for (const Json& box : rules("boxes")) {
        // Joins the keys as pairs of id and number: 3 red and 5 blue keys give "55-3;54-5".
        std::string cost;
        for (const Prop& key : costOf(box).props)
            cost += (cost.empty() ? "" : ";") + std::to_string(key.id) + "-" + std::to_string(key.num);
        // `open` finds the box by the same number, and the record stores it. Reordering the boxes
        // during a round would therefore mark the wrong ones as opened.
        ++id;
        rows.push({{"id", id},
                   {"packageId", box["item"]},
                   {"param", cost},
                   {"status", int(event.playerRecord(call)["opened"].contains(id))}});
    }
    const Json& key = rules("redKey");
    return ok({{"startTime", entry["startTime"]},
               {"endTime", entry["endTime"]},
               {"redKeys", propCount(call.account, kRedKey)},
               {"blueKeys", propCount(call.account, kBlueKey)},
               {"reward", rows},
               {"textarea", "用钥匙打开时空宝箱，每个宝箱每期可兑换一次。累计充值满598元，或拥有一件霓裳，就能兑换。"},
               {"totalAmount", call.account["recharge"]["total"].integer()},
               {"niSkin", themedSkins(call)},
               {"shop", Json::list({Json{{"id", kProduct},
                                         {"name", "红钥匙"},
                                         {"price", key["price"].text()},
                                         {"gold", 0},
                                         {"diamonds", 0},
                                         {"prop", itemsOf({.props = {{kRedKey, key["num"].integer()}}})}}})},
               {"exchangeBlueKeys", rules("blueKey")}});
}

Json open(Call& call) {
    const int id = call.number("id");
    const Json& box = rules("boxes")[id - 1];
    if (id < 1 || !box.exists()) return refused(kRefused, "没有找到宝箱");
    if (std::string reason = purchaseProblem(call); !reason.empty()) return refused(kRefused, reason);
    if (event.playerRecord(call)["opened"].contains(id)) return refused(kRefused, "已达上限");
    // Comes after the other refusals, so they cost no keys, and before the box is recorded, so a
    // player who is short of keys can still open it later.
    if (!charge(call.account, costOf(box)).empty()) return refused(kRefused, "钥匙不足");
    event.playerRecord(call).ensure("opened").push(id);
    return ok(reward(call, {.props = {{int(box["item"].integer()), 1}}}));
}

Json buyBlue(Call& call) {
    const int64_t count = call.params["num"].integer();
    // The lower limit matters, because a negative number would make the price below negative.
    if (count < 1 || count > kMostKeys) return refused(kRefused, "数量不正确");
    if (std::string reason = purchaseProblem(call); !reason.empty()) return refused(kRefused, reason);
    if (std::string reason = charge(call.account, {.diamonds = count * rules("blueKey").integer()}); !reason.empty())
        return refused(kRefused, reason);
    return ok(reward(call, {.props = {{kBlueKey, count}}}));
}

Feature feature("spaceTimeBox", [](Handlers& on) {
    // Price and number of keys are read once for the product, while `page` looks them up again on
    // each request.
    const Json& key = rules("redKey");
    event.addProduct({.id = kProduct,
                      .name = "红钥匙",
                      .price = int(key["price"].integer()),
                      .give =
                          [num = key["num"].integer()](Call& call) {
                              reward(call.account, call.server.now(), {.props = {{kRedKey, num}}});
                          },
                      .refusalReason = purchaseProblem});
    event.link(on, "space_time_box", page);
    event.link(on, "space_time_box_receive_reward", open);
    event.link(on, "space_time_box_exchange", buyBlue);
});
}  // namespace
