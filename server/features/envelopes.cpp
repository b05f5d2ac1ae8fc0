// Red envelopes in the chat: diamonds in a number of shares, for those who come first. Players buy them, residents send them
// now and then, and grab some themselves. A share is taken once, and an envelope never gives more than was in it.

#include <algorithm>

#include "server/features/Chat.h"
#include "server/Economy.h"
#include "server/Products.h"
#include "server/World.h"

namespace {
constexpr const char* kKind = "1005";
constexpr int kExpired = -3821, kAllTaken = -3823, kTakenAlready = -3824, kOwnPrivate = -3825;
constexpr int kShop = 4, kFirstProduct = 1501;
constexpr size_t kLongestWish = 100;  // in bytes
constexpr int64_t kSecond = 1000, kLasts = 24 * 3600;
constexpr int64_t kDiamonds = 24, kShares = 8;  // of a resident's
constexpr int64_t kMostShares = 50;
constexpr int kFriends = 5, kFirstGrab = 15;  // residents who grab a share; seconds until the first does
constexpr const char* kWishes[] = {"恭喜发财，越长越大！", "今天也要吃饱饱！", "见者有份，手快有～", "祝大家把把第一！"};

Json about(Call& call, const Json& envelope) {
    int64_t best = 0;
    for (const Json& one : envelope["taken"]) best = std::max(best, one["diamonds"].integer());
    Json list = Json::list();
    for (const Json& one : envelope["taken"]) {
        Json row = cardOf(call.server, one["accid"].text());
        list.push(row.set("addtime", one["time"]).set("diamonds", one["diamonds"]).set("isMaximal", one["diamonds"].integer() == best));
    }
    const int64_t taken = int64_t(envelope["taken"].size());
    const int64_t last = taken ? envelope["taken"][int(taken) - 1]["time"].integer() : 0;
    return {{"received", taken}, {"total_bag", envelope["shares"]}, {"total_time", std::max<int64_t>(0, last - envelope["time"].integer())}, {"userList", list}};
}

// The last share is what is left; each other one leaves at least a diamond for those who follow.
int64_t shareOf(const Json& envelope, const std::string& accid) {
    int64_t left = envelope["diamonds"].integer();
    for (const Json& one : envelope["taken"]) left -= one["diamonds"].integer();
    const int64_t shares = envelope["shares"].integer() - int64_t(envelope["taken"].size());
    if (shares <= 1) return left;
    const int64_t luck = int64_t(std::hash<std::string>{}(envelope["id"].text() + accid) % 1000);
    return std::clamp<int64_t>(1 + luck % (2 * left / shares), 1, left - (shares - 1));
}

bool mayTake(Call& call, const Json& envelope) {
    const std::string to = envelope["to"].text();
    return to.empty() ? onChannel(call.server, call.accid, envelope["channel"].text(kServerChannel)) : to == call.accid;
}

Json extract(Call& call) {
    Json* envelope = call.server.shared("envelopes").put("list").find("id", call.params["orderId"].text());
    const int64_t now = call.server.now() / kSecond;
    if (!envelope || now - (*envelope)["time"].integer() > kLasts) return refused(kExpired, "红包已过期");
    auto tell = [&](int code, const char* why) { return refused(code, why).set("data", about(call, *envelope)); };
    if (!mayTake(call, *envelope))
        return (*envelope)["sender"].text() == call.accid ? tell(kOwnPrivate, "等待对方领取") : refused(kExpired, "红包已过期");
    for (const Json& one : (*envelope)["taken"])
        if (one["accid"].text() == call.accid) return tell(kTakenAlready, "你已经领过这个红包了");
    if (int64_t((*envelope)["taken"].size()) >= (*envelope)["shares"].integer()) return tell(kAllTaken, "红包已被领完");
    const int64_t share = shareOf(*envelope, call.accid);
    envelope->put("taken").push({{"accid", call.accid}, {"diamonds", share}, {"time", now}});
    reward(call, {.diamonds = share});
    return ok(about(call, *envelope).set("diamonds", share));
}

// --- What players buy

Json tiers(Call&) {
    Json list = Json::list();
    for (const auto& [price, diamonds] : Economy::at("envelopes").members())
        list.push({{"id", kFirstProduct + int(list.size())}, {"name", diamonds.text() + "钻石红包"}, {"price", price}, {"diamonds", diamonds}});
    return list;
}

// Nobody pays for an envelope that could reach nobody.
std::string whyNot(Call& call) {
    const Json& wanted = call.params["expandData"];
    const std::string channel = wanted["chatId"].text(), to = wanted["recAccid"].text();
    const bool reaches = channel == kFriendsChannel ? to != call.accid && call.server.knows(to) : onChannel(call.server, call.accid, channel);
    return reaches && wanted["bagSplitNum"].integer() > 0 ? "" : "红包没有发出去";
}

void sellEnvelopes() {
    int id = kFirstProduct;
    for (const auto& [price, diamonds] : Economy::at("envelopes").members())
        sell({.id = id++, .name = "红包", .price = std::atoi(price.c_str()), .give = [diamonds = diamonds.integer()](Call& call) {
                  const Json& wanted = call.params["expandData"];
                  const std::string channel = wanted["chatId"].text();
                  giveEnvelope(call.server, {.id = call.params["orderId"].text(),
                                             .sender = call.accid,
                                             .diamonds = diamonds,
                                             .shares = channel == kFriendsChannel ? 1 : wanted["bagSplitNum"].integer(),
                                             .wish = wanted["bagCustomText"].text(),
                                             .channel = channel,
                                             .to = channel == kFriendsChannel ? wanted["recAccid"].text() : ""});
              }, .refuse = whyNot});
}

void give(Call& call) { giveEnvelope(call.server, call.accid); }

Feature envelopes("envelopes", [](Replies& on) {
    on.link("chat_extract", extract);
    on.link("chat_rece", [](Call&) { return ok(); });
    on.link("chat_package_list", [](Call&) { return ok({{"list", Json::list()}}); });
    on.habit(600, give);
    sellEnvelopes();
    listGoods(kShop, tiers);
});
}  // namespace

void giveEnvelope(LocalServer& server, const RedEnvelope& envelope) {
    const int64_t now = server.now() / kSecond;
    Json& list = server.shared("envelopes").put("list");
    while (list.size() > 0 && now - list[0]["time"].integer() > kLasts) list.erase(0);
    list.push({{"id", envelope.id}, {"sender", envelope.sender}, {"diamonds", envelope.diamonds},
               {"shares", std::clamp<int64_t>(envelope.shares, 1, std::min(envelope.diamonds, kMostShares))},
               {"channel", envelope.channel}, {"to", envelope.to}, {"time", now}, {"taken", Json::list()}});
    const std::string wish = envelope.wish.size() > kLongestWish ? kWishes[0] : envelope.wish;
    announce(server, envelope.channel, envelope.sender, kKind,
             Json::list({wish, envelope.id, cardOf(server, envelope.sender).dump()}), envelope.to);
    auto grabs = [&](const std::string& accid, int after) {
        server.act(accid, after, "chat_extract", {{"orderId", envelope.id}, {"sender", envelope.sender}});
    };
    if (!envelope.to.empty()) return Resident::byId(envelope.to) ? grabs(envelope.to, kFirstGrab) : void();
    const int first = int(std::hash<std::string>{}(envelope.id) % kResidents);
    for (int i = 1, after = 0; i <= kResidents && after < kFriends * kFirstGrab; ++i) {
        const std::string accid = Resident{1 + (first + 37 * i) % kResidents}.accid();
        if (accid != envelope.sender && onChannel(server, accid, envelope.channel)) grabs(accid, after += kFirstGrab);
    }
}

void giveEnvelope(LocalServer& server, const std::string& resident) {
    const std::string id = "red" + std::to_string(server.shared("envelopes").add("count", 1)["count"].integer());
    giveEnvelope(server, {.id = id, .sender = resident, .diamonds = kDiamonds, .shares = kShares,
                          .wish = kWishes[Resident::byId(resident).pick(id, int(std::size(kWishes)))]});
}
