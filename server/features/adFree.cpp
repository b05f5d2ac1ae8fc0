// Days without adverts: 7 or 30, once or by subscription, and the gift of each such day.

#include "server/features/Mail.h"
#include "server/features/UserInfo.h"
#include "server/Products.h"

namespace {
constexpr int kFirst = 241, kNothingDue = 301, kExtraRevives = 3, kChest = 44101;

// As the game lists them: what renews itself, then the same to be bought once.
struct Pack {
    const char* name;
    int price, before;  // yuan
    Goods goods;
    bool subscribes, chest = false;  // the chest comes by mail
};
const Goods kWeek{.diamonds = 60, .props = {{ItemId::vipWeek, 1}}};
const Goods kMonth{.diamonds = 150, .props = {{ItemId::vipMonth, 1}, {ItemId::ticket, 5}}};
const Pack kPacks[] = {{"7天免广告", 10, 18, kWeek, true},
                       {"30天免广告", 25, 45, kMonth, true, true},
                       {"7天免广告", 12, 18, kWeek, false},
                       {"30天免广告", 30, 45, kMonth, false, true}};
const Goods kDayGift{.gold = 500, .diamonds = 20};

bool subscribed(const Json& account, int id) { return account["vip"]["subscribed"].holds(id); }
bool claimedToday(Call& call) { return call.account["vip"]["giftDay"].integer() == gameDay(call.server.now()); }

Json packs(Call& call) {
    Json list = Json::list();
    for (const Pack& pack : kPacks) {
        const int id = kFirst + int(list.size());
        Json row = contentOf(pack.goods);
        row.set("id", id).set("name", pack.name).set("price", pack.price).set("oriPrice", pack.before);
        row.set("subscribeStatus", subscribed(call.account, id) ? 1 : 0);
        if (pack.chest) row.put("prop").push({{"id", kChest}, {"num", 1}});
        list.push(row);
    }
    Json all = contentOf(kDayGift);
    all.set("isGetReward", claimedToday(call) ? 1 : 0).set("vip_video_times", kExtraRevives).set("list", list);
    return ok(all);
}

Json dailyGift(Call& call) {
    if (vipSeconds(call.account, call.server.now()) == 0) return refused(kNothingDue, "特权已经到期啦");
    if (claimedToday(call)) return refused(kNothingDue, "今天的礼包已经领过啦");
    call.account.put("vip").set("giftDay", gameDay(call.server.now()));
    return ok(reward(call, kDayGift));
}

void give(Call& call, const Pack& pack, int id) {
    handOver(call, pack.goods);
    if (pack.subscribes) call.account.put("vip").put("subscribed").push(id);
    if (pack.chest) sendMail(call, "免广告特权礼物", "谢谢你的支持，选一件喜欢的皮肤吧！", {.props = {{kChest, 1}}});
}

HallPart waits("vipRewardTips", [](Call& call) {
    return Json(vipSeconds(call.account, call.server.now()) != 0 && !claimedToday(call));
});

Feature adFree("adFree", [](Replies& on) {
    int id = kFirst;
    for (const Pack& pack : kPacks) {
        auto refuse = [&pack, id](Call& call) {
            return pack.subscribes && subscribed(call.account, id) ? "你已经订阅啦" : "";
        };
        sell({.id = id,
              .name = pack.name,
              .price = pack.price,
              .give = [&pack, id](Call& call) { give(call, pack, id); },
              .refuse = refuse});
        ++id;
    }
    on.link("privilege_goods", packs);
    on.link("vip_daily_reward", dailyGift);
});
}  // namespace
