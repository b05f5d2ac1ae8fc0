// Days without adverts: 7 or 30, once or by subscription, and the gift of each such day.

#include <algorithm>
#include <utility>

#include "server/Economy.h"
#include "server/features/Mail.h"
#include "server/features/PeriodEnds.h"
#include "server/features/Revivals.h"
#include "server/features/UserInfo.h"
#include "server/Products.h"

namespace {
constexpr int kFirstProduct = 241, kNothingDue = 301;
constexpr int64_t kLastDaySeconds = 24 * 3600, kGraceSeconds = 7 * kLastDaySeconds;  // seconds

// As the game lists them: what renews itself, then the same to be bought once.
struct Pack {
    Pack(const char* title, const Json& row, bool renews)
        : name(title),
          price(int(row[renews ? "renewed" : "price"].integer())),
          oldPrice(int(row["before"].integer())),
          chest(int(row["chest"].integer())),
          goods(goodsIn(row["goods"].text())),
          subscribes(renews) {}
    const char* name;
    int price, oldPrice;  // yuan
    int chest;            // comes by mail; 0: none
    Goods goods;
    bool subscribes;
};
const std::vector<Pack>& allPacks() {
    static const std::vector<Pack> packs = [] {
        std::vector<Pack> all;
        for (bool renews : {true, false}) {
            all.emplace_back("7天免广告", Economy::at("offers.week"), renews);
            all.emplace_back("30天免广告", Economy::at("offers.month"), renews);
        }
        return all;
    }();
    return packs;
}

// For as long as the ad-free time lasts: who lets it run out may buy it again.
bool subscribed(const Call& call, int id) {
    return vipSeconds(call.account, call.server.now()) != 0 && call.account["vip"]["subscribed"].contains(id);
}
bool claimedToday(Call& call) { return call.account["vip"]["giftDay"].integer() == gameDay(call.server.now()); }

Json packs(Call& call) {
    Json list = Json::list();
    for (const Pack& pack : allPacks()) {
        const int id = kFirstProduct + int(list.size());
        Goods goods = pack.goods;
        if (pack.chest) goods.props.insert(goods.props.begin(), {pack.chest, 1});  // in the middle of its suitcase
        Json row = contentOf(goods);
        row.set("id", id).set("name", pack.name).set("price", pack.price).set("oriPrice", pack.oldPrice);
        row.set("subscribeStatus", subscribed(call, id) ? 1 : 0);
        list.push(row);
    }
    Json all = contentOf(Economy::goods("offers.adFreeDay"));
    all.set("isGetReward", claimedToday(call) ? 1 : 0).set("vip_video_times", kVipRevivals).set("list", list);
    return ok(all);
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
    if (pack.subscribes) call.account.ensure("vip").ensure("subscribed").push(id);
    if (pack.chest)
        sendMail(call, "免广告特权礼物", "谢谢你的支持，选一件喜欢的皮肤吧！", {.props = {{pack.chest, 1}}});
}

// A subscription is paid again on its last day, or when the player comes back within a week after it. What its pack holds
// beside the time comes by mail.
void renew(Call& call) {
    Json& vip = call.account.ensure("vip");
    const int64_t until = vip["until"].integer();
    if (until > 0 && call.server.now() - until > kGraceSeconds * 1000) vip.set("subscribed", Json::list());
    for (int i = 0; i < int(allPacks().size()); ++i) {
        const Pack& pack = allPacks()[size_t(i)];
        const int64_t now = call.server.now(), left = vipSeconds(call.account, now);
        if (left < 0 || left >= kLastDaySeconds) return;
        if (!pack.subscribes || !call.account["vip"]["subscribed"].contains(kFirstProduct + i)) continue;
        recordPayment(call, *productById(kFirstProduct + i), pack.price);
        Goods goods = pack.goods, time;
        for (const Prop& prop : std::exchange(goods.props, {}))
            (prop.id == ItemId::vipWeek || prop.id == ItemId::vipMonth ? time : goods).props.push_back(prop);
        reward(call.account, now, time);
        if (pack.chest) goods.props.push_back({pack.chest, 1});
        sendMail(call, "免广告特权已续费", "谢谢你的支持，这一期的礼物请收好！", goods);
    }
}
const OnPeriodEnd ending(renew);
int64_t secondsLeft(Call& call) {
    renew(call);
    return vipSeconds(call.account, call.server.now());
}
UserInfoPart surplus("vip_surplus_time", [](Call& call) { return Json(secondsLeft(call)); });

// Each end of the ad-free time is told twice, at a login: when it is near, and when it has come.
Json popupOnce(Call& call, const char* told, bool due) {
    Json& vip = call.account.ensure("vip");
    const int64_t until = vip["until"].integer();
    if (!isLogin(call) || !due || until <= 0 || vip[told].integer() == until) return 0;
    vip.set(told, until);
    return 1;
}
UserInfoPart ends("vip_popup_type", [](Call& call) {
    const int64_t left = secondsLeft(call);
    return popupOnce(call, "toldEnds", left > 0 && left < kLastDaySeconds);
});
UserInfoPart expiryPopup("vip_expire_popup",
                         [](Call& call) { return popupOnce(call, "toldOver", secondsLeft(call) == 0); });

HallPart waits("vipRewardTips", [](Call& call) {
    return Json(vipSeconds(call.account, call.server.now()) != 0 && !claimedToday(call));
});

// The phone's settings end what renews itself; the time that was paid for stays.
Json unsubscribe(Call& call) {
    Json& all = call.account.ensure("vip").ensure("subscribed");
    const auto found = std::ranges::find(all, call.params["id"]);
    if (found == all.end()) return refused(kNothingDue, "没有这份订阅");
    all.erase(&*found);
    return ok();
}

Feature adFree("adFree", [](Handlers& on) {
    int id = kFirstProduct;
    for (const Pack& pack : allPacks()) {
        auto refuse = [&pack, id](Call& call) { return pack.subscribes && subscribed(call, id) ? "你已经订阅啦" : ""; };
        sell({.id = id,
              .name = pack.name,
              .price = pack.price,
              .give = [&pack, id](Call& call) { give(call, pack, id); },
              .refusalReason = refuse});
        ++id;
    }
    on.link("privilege_goods", packs);
    on.link("vip_daily_reward", dailyGift);
    on.link("center_vip_info", [](Call& call) { return ok({{"vip_surplus_time", secondsLeft(call)}}); });
    on.link("unsubscribe", unsubscribe);
});
}  // namespace
