// The gifts that players buy for each other: they raise the charm of who gets them and the guard value of who gives them.

#include <algorithm>

#include "server/Money.h"
#include "server/Requests.h"
#include "server/World.h"

namespace {
constexpr int kDiamonds = 1, kGold = 2;
constexpr int kTooPoor = 402, kNobody = 404, kNoGift = 405, kTooFast = -1011;
constexpr int64_t kPause = 200, kMost = 999999;  // milliseconds; gifts at a time
constexpr size_t kKept = 50;
enum History { received = 1, given };
constexpr const char* kHistories[] = {"received", "given"};

struct Gift {
    int id, costType, price, charm;
};
constexpr Gift kGifts[]{{40000, kGold, 500, 1},       {40001, kGold, 500, 1},       {40002, kGold, 2000, 5},    {40006, kDiamonds, 20, 20},
                        {40003, kDiamonds, 10, 10},   {40004, kDiamonds, 60, 66}, {40005, kDiamonds, 300, 350},
                        {40014, kDiamonds, 999, 1200}};

Json rowOf(const Gift& gift) {
    return {{"id", gift.id},
            {"costType", gift.costType},
            {"pram", gift.price},
            {"charm", gift.charm},
            {"guard", gift.charm}};
}

Json gifts(Call&) {
    Json list = Json::list();
    for (const Gift& gift : kGifts) list.push(rowOf(gift));
    return ok({{"list", list}});
}

Json giftsInBag(Call& call) {
    Json list = Json::list();
    for (const Gift& gift : kGifts)
        if (int64_t num = propCount(call.account, gift.id); num > 0)
            list.push(rowOf(gift).set("num", num).set("end_time", -1).set("surplus_time", -1));
    return ok({{"list", list}});
}

void note(Json& account, History history, const std::string& other, int64_t id, int64_t num, int64_t now) {
    Json& list = account.put("gifts").put(kHistories[history - 1]);
    if (!list.isList()) list = Json::list();
    if (list.size() >= kKept) list.erase(0);
    list.push({{"accid", other}, {"propId", id}, {"propNum", num}, {"addtime", now / 1000}});
}

// What lies in the bag goes first, the rest is paid.
Json sendGift(Call& call) {
    const std::string to = call.params["toAccid"].text();
    const int64_t num = call.params["propNum"].integer(), now = call.server.now();
    const Gift* gift = std::ranges::find(kGifts, call.params["propId"].integer(), &Gift::id);
    if (gift == std::end(kGifts) || num < 1 || num > kMost) return refused(kNoGift, "没有这种礼物");
    if (!call.server.knows(to)) return refused(kNobody, "该玩家不存在");
    const int64_t since = now - call.account["gifts"]["last"].integer();
    if (since >= 0 && since < kPause) return refused(kTooFast, "送得太快啦，歇一会儿");

    const int64_t owned = std::min(num, propCount(call.account, gift->id)), cost = (num - owned) * gift->price;
    Goods price{.props = {{gift->id, owned}}};
    (gift->costType == kGold ? price.gold : price.diamonds) = cost;
    if (std::string why = charge(call.account, price); !why.empty()) return refused(kTooPoor, why);

    Json& receiver = to == call.accid ? call.account : call.server.account(to);
    call.account.put("gifts").set("last", now);
    note(call.account, given, to, gift->id, num, now);
    note(receiver, received, call.accid, gift->id, num, now);
    score(receiver, "charm", gift->charm * num, now);
    score(call.account, "guard", gift->charm * num, now);
    return ok({{"propId", gift->id}, {"costGold", price.gold}, {"costDiamonds", price.diamonds}, {"prop", Json::list()}});
}

// The latest first.
Json history(Call& call) {
    const std::string accid = call.params["_accid"].text(call.accid);
    const int64_t type = call.params["type"].integer();
    if (!call.server.knows(accid) || (type != received && type != given)) return refused(kNobody, "该玩家不存在");
    const Json& account = accid == call.accid ? call.account : call.server.account(accid);
    const Json& kept = account["gifts"][kHistories[type - 1]];
    Json list = Json::list();
    for (size_t i = kept.size(); i-- > 0;) {
        Json entry = cardOf(call.server, kept[i]["accid"].text());
        for (const char* field : {"propId", "propNum", "addtime"}) entry.set(field, kept[i][field]);
        list.push(entry);
    }
    return ok({{"list", list}});
}

Feature feature("gifts", [](Replies& on) {
    on.link("giftList", gifts);
    on.link("git_packet", giftsInBag);
    on.link("sendGift", sendGift);
    on.link("giftHistory", history);
});
}  // namespace
