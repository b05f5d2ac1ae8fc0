// Offers for money besides the diamond packs: the first recharge, the newcomers' packs, the week's special bag, and the
// one-yuan days.

#include <algorithm>
#include <array>
#include <ctime>

#include "server/Calendar.h"
#include "server/Dress.h"
#include "server/Economy.h"
#include "server/features/History.h"
#include "server/features/Posters.h"
#include "server/Owned.h"
#include "server/Products.h"

namespace {
enum ProductId { firstRecharge = 201, newcomerPack = 211, specialBag = 221, oneYuan = 231 };
constexpr int kNone = 404, kNothingDue = 301;  // error codes
constexpr int64_t kDaySeconds = 24 * 3600;

// --- The offers in economy.json

struct Offer {
    explicit Offer(const Json& row)
        : price(int(row["price"].integer())), skin(int(row["skin"].integer())), goods(goodsIn(row["goods"].text())) {}
    int price;  // yuan
    int skin;   // 0: none
    Goods goods;
};
struct Day {
    Goods free, paid;
    int skin = 0;  // part of `paid`; 0: none
};

struct Offers {
    Offers() {
        for (const Json& skin : Economy::at("offers.first.oneOfSkins")) firstSkins.push_back(int(skin.integer()));
        for (const Json& row : Economy::at("offers.newcomer")) newcomer.emplace_back(row);
        for (const Json& row : Economy::at("offers.oneYuan.days"))
            days.push_back({goodsIn(row["free"].text()), goodsIn(row["paid"].text()), int(row["skin"].integer())});
    }
    Offer first{Economy::at("offers.first")}, bag{Economy::at("offers.special")};
    std::vector<int> firstSkins;  // the player chooses one of these
    std::vector<Offer> newcomer;
    std::vector<Day> days;
    int64_t bagsAWeek = Economy::amount("offers.special.aWeek");
    int dayCount() const { return int(days.size()); }
};
const Offers& allOffers() {
    static const Offers offers;
    return offers;
}

// Returns an offer as the game lists it. After the payment, the game credits the goods of this row.
Json offerRow(const Call& call, int id, const char* name, const Offer& offer) {
    Json row = contentOf(offer.goods);
    row.set("id", id).set("name", name).set("price", offer.price);
    if (!offer.skin) return row;
    const Prop skin = skinOrPieces(call.account, offer.skin);
    Json props = Json::list({{{"id", skin.id}, {"num", skin.num}}});
    for (const Json& prop : row["prop"]) props.push(prop);
    return row.set("prop", props);
}
void give(Call& call, const Offer& offer) { grantPurchase(call, offer.goods, offer.skin); }

// --- The first recharge

bool firstIsOffered(Call& call) { return timesBought(call.account, firstRecharge) == 0; }

Json firstOffer(Call& call) {
    if (!firstIsOffered(call)) return refused(kNone, "已经买过啦");
    Json pack = offerRow(call, firstRecharge, "首充礼包", allOffers().first), skins = Json::list();
    for (int skin : allOffers().firstSkins) {
        skins.push({{"id", skin}, {"debris", hasAlready(call.account, skin) ? kSkinPieces : 0}});
    }
    return ok({{"list", Json::list({pack.set("prop", skins)})}});
}

void giveFirst(Call& call) {
    const int64_t chosen = call.params["prop_id"].integer();
    const auto skin = std::ranges::find(allOffers().firstSkins, chosen);
    grantPurchase(call, allOffers().first.goods,
                  skin == allOffers().firstSkins.end() ? allOffers().firstSkins[0] : *skin);
}
const Poster firstPoster("first", FunctionId::firstRecharge, firstIsOffered);

// --- The newcomers' packs, which are offered after the first recharge

Json newcomerPacks(Call& call) {
    Json list = Json::list();
    for (const Offer& offer : allOffers().newcomer) {
        const int id = newcomerPack + int(list.size());
        list.push(offerRow(call, id, "新人礼包", offer).set("canBuy", timesBought(call.account, id) == 0));
    }
    return ok({{"list", list}});
}

// --- The week's special bag

// Returns a day as "01.31".
std::string dayText(int64_t day) {
    const time_t noon = time_t(day * kDaySeconds + kDaySeconds / 2);
    std::array<char, 8> text{};
    std::strftime(text.data(), text.size(), "%m.%d", std::gmtime(&noon));
    return text.data();
}

Json& bagOf(Call& call) {
    const int64_t today = gameDay(call.server.now()), monday = today - (today + 3) % 7;  // day 0 was a Thursday
    Json& bag = call.account.ensure("offers").ensure("bag");
    if (bag["monday"].integer() != monday) bag = {{"monday", monday}, {"buys", 0}};
    return bag;
}

// The game opens this offer's window by itself on each day that has the offer. So the offer takes its turn among the
// posters, one day each time.
const Poster bagPoster("bag", 0, [](Call& call) {
    return !isFirstWeek(call.account) && bagOf(call)["buys"].integer() < allOffers().bagsAWeek;
});

Json specialOffer(Call& call) {
    const Json& bag = bagOf(call);
    if (!bagPoster.isDueToday(call)) return refused(kNone, "敬请期待");
    if (bag["buys"].integer() >= allOffers().bagsAWeek) return refused(kNone, "本周特惠已售罄");
    // The game shows gold and diamonds in this window as items, too.
    Json goods = offerRow(call, specialBag, "专属特惠", allOffers().bag);
    goods.set("prop", itemsOf(allOffers().bag.goods)).set("gold", 0).set("diamonds", 0);
    const std::string today = dayText(gameDay(call.server.now()));
    return ok({{"promptText", "不急，过几天我还来"},
               {"startTime", today + " 0:00"},
               {"endTime", "24:00"},
               {"canBuys", allOffers().bagsAWeek},
               {"buys", bag["buys"]},
               {"commodity", goods}});
}

// --- The one-yuan days

// A player's progress in the one-yuan days. Each day since the first request has a free and a paid reward.
struct OneYuanProgress {
    explicit OneYuanProgress(Call& call)
        : record(call.account.ensure("offers").ensure("oneYuan")), hasPaidRow(timesBought(call.account, oneYuan) > 0) {
        const int64_t today = gameDay(call.server.now());
        if (!record["start"].exists()) record.set("start", today);
        day = int(today - record["start"].integer()) + 1;
    }
    // Returns the last day whose rewards can be claimed.
    int reachedDay() const { return std::min(day, allOffers().dayCount()); }
    // Returns the day up to which the player has claimed a row of rewards, "free" or "paid".
    int64_t claimedDay(const char* row) const { return record[row].integer(); }
    int status(const char* row, int ofDay) const {
        enum { locked, claimable, taken };
        if (ofDay <= claimedDay(row)) return taken;
        return ofDay <= day ? claimable : locked;
    }
    bool hasReward() const {
        return claimedDay("free") < reachedDay() || (hasPaidRow && claimedDay("paid") < reachedDay());
    }

    Json& record;
    int day = 1;
    bool hasPaidRow;  // the player has bought the paid rewards
};

Json oneYuanInfo(Call& call) {
    const OneYuanProgress progress(call);
    Json rewards = Json::list();
    for (int day = 1; day <= allOffers().dayCount(); ++day) {
        const Day& row = allOffers().days[size_t(day - 1)];
        const Json skin{{"id", row.skin}, {"num", 1}};
        rewards.push({{"free", itemsOf(row.free)[0]},
                      {"reward", row.skin ? skin : itemsOf(row.paid)[0]},
                      {"freeStatus", progress.status("free", day)},
                      {"rewardStatus", progress.hasPaidRow ? progress.status("paid", day) : 0}});
    }
    return ok({{"day", progress.reachedDay()},
               {"isUnlock", progress.hasPaidRow},
               {"goods", Json::list({{{"id", int(oneYuan)},
                                      {"name", "一元特惠"},
                                      {"price", Economy::amount("offers.oneYuan.price")}}})},
               {"diamondsValue", Economy::amount("offers.oneYuan.worth")},
               {"rewards", rewards}});
}

Json claimOneYuan(Call& call) {
    OneYuanProgress progress(call);
    if (!progress.hasReward()) return refused(kNothingDue, "现在还没有可以领取的奖励");
    Goods due;
    int skin = 0;
    auto add = [&](const Goods& goods) {
        due.gold += goods.gold;
        due.diamonds += goods.diamonds;
        due.props.insert(due.props.end(), goods.props.begin(), goods.props.end());
    };
    for (int64_t day = progress.claimedDay("free"); day < progress.reachedDay(); ++day)
        add(allOffers().days[size_t(day)].free);
    progress.record.set("free", progress.reachedDay());
    if (progress.hasPaidRow) {
        for (int64_t day = progress.claimedDay("paid"); day < progress.reachedDay(); ++day) {
            add(allOffers().days[size_t(day)].paid);
            skin = std::max(skin, allOffers().days[size_t(day)].skin);
        }
        progress.record.set("paid", progress.reachedDay());
    }
    Json won = grantPurchase(call, due, skin);
    if (Json dressGain = takeDressGain(call); !dressGain.empty()) won.set("dressInfo", dressGain);
    return ok(won);
}

const Poster oneYuanPoster("ride", 0, [](Call& call) {
    const OneYuanProgress progress(call);
    return !progress.hasPaidRow && progress.day <= allOffers().dayCount();
});
Json oneYuanEntrance(Call& call) {
    const OneYuanProgress progress(call);
    const int64_t secondsOfDay = (call.server.now() / 1000 + 8 * 3600) % kDaySeconds;
    const int64_t daysLeft = std::max(0, allOffers().dayCount() - progress.day + 1);
    // paid rewards can be claimed after the last day, too
    const bool hasPaidReward = progress.hasPaidRow && progress.hasReward();
    return Json{{"status", !isFirstDay(call.account) && (daysLeft > 0 || hasPaidReward) ? 1 : 0},
                {"tips", progress.hasReward() ? 1 : 0},
                {"popup", oneYuanPoster.shouldPopUp(call)},
                // a set field hides the countdown, which can't show days
                {"unlock", progress.hasPaidRow || daysLeft > 1},
                {"surplus", std::max<int64_t>(0, daysLeft * kDaySeconds - secondsOfDay)}};
}

// Returns a function for `refusalReason` that refuses a product if the player has bought it before.
std::function<std::string(Call&)> refuseIfBought(int id) {
    return [id](Call& call) { return timesBought(call.account, id) ? "已经买过啦" : ""; };
}

Feature offers("offers", [](Handlers& on) {
    addProduct({.id = firstRecharge,
                .name = "首充礼包",
                .price = allOffers().first.price,
                .give = giveFirst,
                .refusalReason = refuseIfBought(firstRecharge)});
    for (int i = 0; i < int(allOffers().newcomer.size()); ++i) {
        const Offer& offer = allOffers().newcomer[size_t(i)];
        addProduct({.id = newcomerPack + i,
                    .name = "新人礼包",
                    .price = offer.price,
                    .give = [&offer](Call& call) { give(call, offer); },
                    .refusalReason = refuseIfBought(newcomerPack + i)});
    }
    addProduct({.id = specialBag, .name = "专属特惠", .price = allOffers().bag.price, .give = [](Call& call) {
                    bagOf(call).addTo("buys", 1);
                    give(call, allOffers().bag);
                }});
    addProduct({.id = oneYuan,
                .name = "一元特惠",
                .price = int(Economy::amount("offers.oneYuan.price")),
                .give = [](Call&) {},
                .refusalReason = refuseIfBought(oneYuan)});
    on.link("first_rechange", firstOffer);
    on.link("new_user_bag", newcomerPacks);
    on.link("special_gift_bag", specialOffer);
    on.link("yi_yuan_index", oneYuanInfo);
    on.link("yi_yuan_reward", claimOneYuan);
    // Returns by how much a purchase has raised the dress value.
    on.link("first_gift_callback", [](Call& call) {
        const Json dressGain = takeDressGain(call);
        return ok({{"dressInfo", dressGain.exists() ? dressGain : Json::object()}});
    });
    // Lists the player's skins, kill effects and pendants. `state` is 0 for those that are only lent.
    on.link("mall_list", [](Call& call) {
        Json list = Json::list();
        for (const Json& skin : call.account["skins"]["owned"])
            list.push({{"id", skin}, {"state", int(hasAlready(call.account, int(skin.integer())))}});
        return ok({{"list", list}});
    });
    on.userInfo("fir_gift_switch", [](Call& call) { return Json(firstIsOffered(call)); });
    on.hall("firGiftPopup", [](Call& call) { return Json(firstPoster.shouldPopUp(call) ? 0 : 1); });
    on.userInfo("new_bag_status", [](Call& call) {
        auto bought = [&](int id) { return timesBought(call.account, id) > 0; };
        return Json(bought(firstRecharge) && !(bought(newcomerPack) && bought(newcomerPack + 1)));
    });
    on.hall("yi_yuan", oneYuanEntrance);
});
}  // namespace
