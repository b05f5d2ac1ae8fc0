// Ad-free time: packs of 7 or 30 days, bought once or as a subscription, and a gift for each such day.

#include <algorithm>
#include <utility>

#include "server/Calendar.h"
#include "server/Economy.h"
#include "server/features/Mail.h"
#include "server/features/Revivals.h"
#include "server/features/UserInfo.h"
#include "server/Products.h"

namespace {
constexpr int kFirstProduct = 241;
constexpr int kNothingDue = 301;  // error code
constexpr int64_t kLastDaySeconds = 24 * 3600;
// after its end, a subscription can still be renewed for this time
constexpr int64_t kGraceSeconds = 7 * kLastDaySeconds;

// The game lists the subscriptions first, then the packs that are bought once.
struct Pack {
    Pack(const char* title, const Json& row, bool isSubscription)
        : name(title),
          subscriptionPrice(int(row["renewed"].integer())),
          price(isSubscription ? subscriptionPrice : int(row["price"].integer())),
          oldPrice(int(row["before"].integer())),
          chest(int(row["chest"].integer())),
          goods(goodsIn(row["goods"].text())),
          isSubscription(isSubscription) {}
    const char* name;
    int subscriptionPrice, price, oldPrice;  // yuan
    int chest;                               // an item that is sent by mail; 0: none
    Goods goods;
    bool isSubscription;
};
const std::vector<Pack>& allPacks() {
    static const std::vector<Pack> packs = [] {
        std::vector<Pack> packs;
        for (bool isSubscription : {true, false}) {
            packs.emplace_back("7天免广告", Economy::at("offers.week"), isSubscription);
            packs.emplace_back("30天免广告", Economy::at("offers.month"), isSubscription);
        }
        return packs;
    }();
    return packs;
}

// Returns true if the player has this subscription. It ends with the ad-free time, and can be bought again then.
bool subscribed(const Call& call, int id) {
    return vipSeconds(call.account, call.server.now()) != 0 && call.account["vip"]["subscribed"].contains(id);
}
bool claimedToday(Call& call) { return call.account["vip"]["giftDay"].integer() == gameDay(call.server.now()); }

Json packs(Call& call) {
    Json list = Json::list();
    for (const Pack& pack : allPacks()) {
        const int id = kFirstProduct + int(list.size());
        Goods goods = pack.goods;
        // the game shows the first item in the middle of a suitcase
        if (pack.chest) goods.props.insert(goods.props.begin(), {pack.chest, 1});
        Json row = contentOf(goods);
        row.set("id", id).set("name", pack.name).set("price", pack.price).set("oriPrice", pack.oldPrice);
        row.set("subscribeStatus", subscribed(call, id) ? 1 : 0);
        list.push(row);
    }
    Json reply = contentOf(Economy::goods("offers.adFreeDay"));
    reply.set("isGetReward", claimedToday(call) ? 1 : 0).set("vip_video_times", kVipRevivals).set("list", list);
    return ok(reply);
}

Json dailyGift(Call& call) {
    if (vipSeconds(call.account, call.server.now()) == 0) return refused(kNothingDue, "特权已经到期啦");
    if (claimedToday(call)) return refused(kNothingDue, "今天的礼包已经领过啦");
    call.account.ensure("vip").set("giftDay", gameDay(call.server.now()));
    return ok(reward(call, Economy::goods("offers.adFreeDay")));
}

void give(Call& call, const Pack& pack, int id) {
    if (vipSeconds(call.account, call.server.now()) == 0) call.account.ensure("vip").set("subscribed", Json::list());
    grantPurchase(call, pack.goods);
    if (pack.isSubscription) call.account.ensure("vip").ensure("subscribed").push(id);
    if (pack.chest)
        sendMail(call, "免广告特权礼物", "谢谢你的支持，选一件喜欢的皮肤吧！", {.props = {{pack.chest, 1}}});
}

// Renews a subscription on its last day, or when the player returns within a week after it. The pack's items come by
// mail.
void renew(Call& call) {
    Json& vip = call.account.ensure("vip");
    const int64_t until = vip["until"].integer();
    if (until > 0 && call.server.now() - until > kGraceSeconds * 1000) vip.set("subscribed", Json::list());
    for (int i = 0; i < int(allPacks().size()); ++i) {
        const Pack& pack = allPacks()[size_t(i)];
        const int64_t now = call.server.now(), left = vipSeconds(call.account, now);
        if (left < 0 || left >= kLastDaySeconds) return;
        if (!pack.isSubscription || !call.account["vip"]["subscribed"].contains(kFirstProduct + i)) continue;
        recordPayment(call, *productById(kFirstProduct + i), pack.price);
        Goods goods = pack.goods, adFreeTime;
        for (const Prop& prop : std::exchange(goods.props, {}))
            (prop.id == ItemId::vipWeek || prop.id == ItemId::vipMonth ? adFreeTime : goods).props.push_back(prop);
        reward(call.account, now, adFreeTime);
        if (pack.chest) goods.props.push_back({pack.chest, 1});
        sendMail(call, "免广告特权已续费", "谢谢你的支持，这一期的礼物请收好！", goods);
    }
}
int64_t secondsLeft(Call& call) {
    renew(call);
    return vipSeconds(call.account, call.server.now());
}

// Returns 1 if a window about the end of the ad-free time should open at this login. One window opens shortly before
// the end, and another one after it, each only once. The field `shownField` stores the end for which the window has
// opened.
Json popupOnce(Call& call, const char* shownField, bool isDue) {
    Json& vip = call.account.ensure("vip");
    const int64_t until = vip["until"].integer();
    if (!isLogin(call) || !isDue || until <= 0 || vip[shownField].integer() == until) return 0;
    vip.set(shownField, until);
    return 1;
}

// Ends a subscription, as the phone's settings do. The time that was paid for remains.
Json unsubscribe(Call& call) {
    Json& subscriptions = call.account.ensure("vip").ensure("subscribed");
    const auto found = std::ranges::find(subscriptions, call.params["id"]);
    if (found == subscriptions.end()) return refused(kNothingDue, "没有这份订阅");
    subscriptions.erase(&*found);
    return ok();
}

Feature adFree("adFree", [](Handlers& on) {
    int id = kFirstProduct;
    for (const Pack& pack : allPacks()) {
        auto refuse = [&pack, id](Call& call) {
            return pack.isSubscription && subscribed(call, id) ? "你已经订阅啦" : "";
        };
        addProduct({.id = id,
                    .name = pack.name,
                    .price = pack.price,
                    .subscriptionPrice = pack.subscriptionPrice,
                    .give = [&pack, id](Call& call) { give(call, pack, id); },
                    .refusalReason = refuse});
        ++id;
    }
    on.link("privilege_goods", packs);
    on.link("vip_daily_reward", dailyGift);
    on.link("center_vip_info", [](Call& call) { return ok({{"vip_surplus_time", secondsLeft(call)}}); });
    on.link("unsubscribe", unsubscribe);
    on.periodEnd(renew);
    on.userInfo("vip_surplus_time", [](Call& call) { return Json(secondsLeft(call)); });
    on.userInfo("vip_popup_type", [](Call& call) {
        const int64_t left = secondsLeft(call);
        return popupOnce(call, "toldEnds", left > 0 && left < kLastDaySeconds);
    });
    on.userInfo("vip_expire_popup", [](Call& call) { return popupOnce(call, "toldOver", secondsLeft(call) == 0); });
    on.hall("vipRewardTips",
            [](Call& call) { return Json(vipSeconds(call.account, call.server.now()) != 0 && !claimedToday(call)); });
});
}  // namespace
