// The key-exchange boxes: each costs red keys, blue keys or both, and can be had once a round.

#include "server/Bag.h"
#include "server/Economy.h"
#include "server/features/Activities.h"
#include "server/features/Skins.h"
#include "server/Products.h"

namespace {
constexpr int kRefused = 1, kRedKey = 55, kBlueKey = 54, kProduct = 521, kMostKeys = 999;
constexpr int64_t kQualifies = 598;  // yuan that were ever paid; a themed skin does, too

const CentreEvent event({.type = 23, .title = "时空宝箱", .place = 57, .fromDay = 4});
const Json& figures(const char* what) { return Economy::at("activities.spaceTimeBox")[what]; }

int64_t themedSkins(Call& call) {
    int64_t count = 0;
    for (int skin : Skins::all(Skins::themed)) count += Skins::canWear(call, skin);
    return count;
}

// "" for who may open a box. Keys are of use to nobody else.
std::string purchaseProblem(Call& call) {
    if (call.account["recharge"]["total"].integer() >= kQualifies || themedSkins(call) > 0) return "";
    return "累计充值满598元，或拥有一件霓裳，才能兑换";
}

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
    for (const Json& box : figures("boxes")) {
        std::string cost;
        for (const Prop& key : costOf(box).props)
            cost += (cost.empty() ? "" : ";") + std::to_string(key.id) + "-" + std::to_string(key.num);
        ++id;
        rows.push({{"id", id},
                   {"packageId", box["item"]},
                   {"param", cost},
                   {"status", int(event.playerRecord(call)["opened"].contains(id))}});
    }
    const Json& key = figures("redKey");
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
               {"exchangeBlueKeys", figures("blueKey")}});
}

Json open(Call& call) {
    const int id = call.number("id");
    const Json& box = figures("boxes")[id - 1];
    if (id < 1 || !box.exists()) return refused(kRefused, "没有找到宝箱");
    if (std::string why = purchaseProblem(call); !why.empty()) return refused(kRefused, why);
    if (event.playerRecord(call)["opened"].contains(id)) return refused(kRefused, "已达上限");
    if (!charge(call.account, costOf(box)).empty()) return refused(kRefused, "钥匙不足");
    event.playerRecord(call).ensure("opened").push(id);
    return ok(reward(call, {.props = {{int(box["item"].integer()), 1}}}));
}

Json buyBlue(Call& call) {
    const int64_t count = call.params["num"].integer();
    if (count < 1 || count > kMostKeys) return refused(kRefused, "数量不正确");
    if (std::string why = purchaseProblem(call); !why.empty()) return refused(kRefused, why);
    if (std::string why = charge(call.account, {.diamonds = count * figures("blueKey").integer()}); !why.empty())
        return refused(kRefused, why);
    return ok(reward(call, {.props = {{kBlueKey, count}}}));
}

Feature feature("spaceTimeBox", [](Handlers& on) {
    const Json& key = figures("redKey");
    event.sell({.id = kProduct,
                .name = "红钥匙",
                .price = int(key["price"].integer()),
                .give =
                    [num = key["num"].integer()](Call& call) {
                        reward(call, {.props = {{kRedKey, num}}});
                    },
                .refusalReason = purchaseProblem});
    event.link(on, "space_time_box", page);
    event.link(on, "space_time_box_receive_reward", open);
    event.link(on, "space_time_box_exchange", buyBlue);
});
}  // namespace
