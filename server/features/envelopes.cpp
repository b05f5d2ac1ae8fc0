// Red envelopes in the chat: diamonds in a number of shares, for those who come first. Residents send them now and then and
// grab some themselves. A share is taken once, and an envelope never gives more than was in it.

#include <algorithm>

#include "server/features/Chat.h"
#include "server/Money.h"
#include "server/World.h"

namespace {
constexpr const char* kKind = "1005";
constexpr int kExpired = -3821, kAllTaken = -3823, kTakenAlready = -3824;
constexpr int64_t kSecond = 1000, kLasts = 24 * 3600;
constexpr int64_t kDiamonds = 24, kShares = 8;  // of a resident's
constexpr size_t kKept = 40;
constexpr int kFriends = 5;  // residents who grab a share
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

Json extract(Call& call) {
    Json* envelope = call.server.shared("envelopes").put("list").find("id", call.params["orderId"].text());
    const int64_t now = call.server.now() / kSecond;
    if (!envelope || now - (*envelope)["time"].integer() > kLasts) return refused(kExpired, "红包已过期");
    auto tell = [&](int code, const char* why) { return refused(code, why).set("data", about(call, *envelope)); };
    for (const Json& one : (*envelope)["taken"])
        if (one["accid"].text() == call.accid) return tell(kTakenAlready, "你已经领过这个红包了");
    if (int64_t((*envelope)["taken"].size()) >= (*envelope)["shares"].integer()) return tell(kAllTaken, "红包已被领完");
    const int64_t share = shareOf(*envelope, call.accid);
    envelope->put("taken").push({{"accid", call.accid}, {"diamonds", share}, {"time", now}});
    reward(call, {.diamonds = share});
    return ok(about(call, *envelope).set("diamonds", share));
}

void give(Call& call) { giveEnvelope(call.server, call.accid); }

Feature envelopes("envelopes", [](Replies& on) {
    on.link("chat_extract", extract);
    on.link("chat_rece", [](Call&) { return ok(); });
    on.link("chat_package_list", [](Call&) { return ok({{"list", Json::list()}}); });
    on.habit(600, give);
});
}  // namespace

void giveEnvelope(LocalServer& server, const std::string& resident) {
    Json& all = server.shared("envelopes");
    const std::string id = "red" + std::to_string(all.add("count", 1)["count"].integer());
    Json& list = all.put("list");
    list.push({{"id", id}, {"sender", resident}, {"diamonds", kDiamonds}, {"shares", kShares},
               {"time", server.now() / kSecond}, {"taken", Json::list()}});
    while (list.size() > kKept) list.erase(0);
    const Resident giver = Resident::byId(resident);
    const char* wish = kWishes[giver.pick(id, int(std::size(kWishes)))];
    announce(server, kServerChannel, resident, kKind, Json::list({wish, id, cardOf(server, resident).dump()}));
    for (int i = 1; i <= kFriends; ++i) {
        const Resident one{1 + (giver.number + 37 * i) % kResidents};
        server.act(one.accid(), 15 * i, "chat_extract", {{"orderId", id}, {"sender", resident}});
    }
}
