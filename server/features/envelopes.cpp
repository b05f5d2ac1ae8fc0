// Red envelopes in the chat: diamonds in a number of shares, for those who come first. Players buy them, residents send them
// now and then, and grab some themselves. A share is taken once, and an envelope never gives more than was in it. What is left
// of a bought one after a day comes back to its sender.

#include <algorithm>

#include "server/Economy.h"
#include "server/features/Chat.h"
#include "server/features/Families.h"
#include "server/features/Mail.h"
#include "server/features/PeriodEnds.h"
#include "server/features/RateLimits.h"
#include "server/features/UserInfo.h"
#include "server/Players.h"
#include "server/Products.h"
#include "server/Requests.h"

namespace {
constexpr const char* kKind = "1005";
constexpr int kExpired = -3821, kAllTaken = -3823, kTakenAlready = -3824, kOwnPrivate = -3825;
constexpr int kShop = 4, kFirstProduct = 1501;
constexpr size_t kLongestWish = 100, kLongestId = 64;  // in bytes
constexpr int64_t kSecond = 1000, kLifetimeSeconds = 24 * 3600;
constexpr int kFastGrabbers = 5, kFastGrabSeconds = 15,
              kSlowGrabSeconds = 300;  // the first residents take a share every so many seconds, the others later
constexpr int kMatchGrabSeconds =
    400;                           // or so many, that a player who is in a match finds one; with the way in and out
constexpr int64_t kGrabbers = 12;  // of them at most
constexpr int kNoticed = 30;       // envelopes a minute, of all; players can take the others
constexpr int kEmptiedOneIn = 4;   // one of so many that residents send; of the others they leave players a share
constexpr int kThanksOneIn = 3;    // one of so many says so
constexpr int kQuizEvery = 10;     // shares, after which a player shows that nobody but them takes the envelopes
constexpr int kSpeakLevel = 1,
              kPause = 5;  // to talk to the whole server: the dress level; seconds between two messages

const std::string kRecord = "envelope ";  // and the id
constexpr const char *kSent = "envelopesSent",
                     *kGot = "envelopesGot";  // in the accounts: whose of a day, the oldest first

const Json& readEnvelope(LocalServer& server, std::string_view id) {
    return server.sharedRecord(kRecord + std::string(id));
}
Json* envelopeById(LocalServer& server, const std::string& id) {
    return readEnvelope(server, id).exists() ? &server.shared(kRecord + id) : nullptr;
}

bool isExpired(LocalServer& server, const Json& envelope) {
    return server.now() / kSecond - envelope["time"].integer() > kLifetimeSeconds;
}
int64_t leftIn(const Json& envelope) {
    int64_t left = envelope["diamonds"].integer();
    for (const Json& one : envelope["taken"]) left -= one["diamonds"].integer();
    return left;
}

// One that was sent while the clock was ahead stands first and ends last.
void refundExpired(Call& call) {
    int64_t left = 0;
    const Json all = call.account[kSent];
    for (const Json& one : all) {
        if (!isExpired(call.server, one)) continue;
        const std::string id = one["id"].text();
        if (const Json& envelope = readEnvelope(call.server, id); envelope["bought"].flag()) left += leftIn(envelope);
        call.server.shared(kRecord + id) = Json();
        Json& sent = call.account.ensure(kSent);
        sent.erase(sent.find("id", id));
    }
    if (left > 0) addToMail(call, "红包退回", "你的红包一天里没有领完，剩下的钻石还给你。", {.diamonds = left});
}
const OnPeriodEnd day(refundExpired);

void recordEnvelope(LocalServer& server, const Json& envelope) {
    const std::string sender = envelope["sender"].text(), to = envelope["to"].text();
    const Json entry{{"id", envelope["id"]}, {"sender", sender}, {"time", envelope["time"]}};
    Call theirs = callOf(server, sender);
    refundExpired(theirs);
    theirs.account.ensure(kSent).push(entry);
    if (to.empty() || Resident::byId(to)) return;
    Json& got = server.account(to).ensure(kGot);
    while (!got.empty() && isExpired(server, got[0])) got.erase(0);
    addToInbox(server.account(to), kGot, entry, "sender");
}

// Earlier versions had one list of all envelopes.
void migrateEnvelopes(LocalServer& server) {
    const Json all = server.sharedRecord("envelopes")["list"];
    if (!all.exists()) return;
    server.shared("envelopes").erase("list");
    for (const Json& one : all) recordEnvelope(server, one);
}

bool isEmpty(const Json& envelope) { return int64_t(envelope["taken"].size()) >= envelope["shares"].integer(); }
bool hasTaken(const Json& envelope, const std::string& accid) {
    return std::ranges::any_of(envelope["taken"], [&](const Json& one) { return one["accid"].text() == accid; });
}

Json sharesTaken(Call& call, const Json& envelope) {
    const Json& shares = envelope["taken"];
    const int taken = int(shares.size());
    int best = 0;  // the first of equal ones
    for (int i = 1; i < taken; ++i)
        if (shares[i]["diamonds"].integer() > shares[best]["diamonds"].integer()) best = i;
    Json list = Json::list();
    for (int i = 0; i < taken; ++i) {
        Json row = cardOf(call.server, shares[i]["accid"].text());
        list.push(
            row.set("addtime", shares[i]["time"]).set("diamonds", shares[i]["diamonds"]).set("isMaximal", i == best));
    }
    const int64_t last = taken ? shares[taken - 1]["time"].integer() : 0;
    return {{"received", taken},
            {"total_bag", envelope["shares"]},
            {"total_time", std::max<int64_t>(0, last - envelope["time"].integer())},
            {"userList", list}};
}

// The last share is what is left; each other one leaves at least a diamond for those who follow.
int64_t shareOf(const Json& envelope, const std::string& accid) {
    const int64_t left = leftIn(envelope), shares = envelope["shares"].integer() - int64_t(envelope["taken"].size());
    if (shares <= 1) return left;
    const int64_t luck = int64_t(std::hash<std::string>{}(envelope["id"].text() + accid) % 1000);
    return std::clamp<int64_t>(1 + luck % (2 * left / shares), 1, left - (shares - 1));
}

bool canTake(Call& call, const Json& envelope) {
    const std::string to = envelope["to"].text();
    return to.empty() ? isOnChannel(call.server, call.accid, envelope["channel"].text(kServerChannel))
                      : to == call.accid;
}

// For how many players a share waits: for all who can still take one but the sender or, where that is a resident, but one.
// Nothing waits for who is alone.
int64_t countEligiblePlayers(LocalServer& server, const Json& envelope) {
    const std::string sender = envelope["sender"].text(), channel = envelope["channel"].text();
    const std::vector<std::string> players = server.connectedPlayers();
    const int64_t others = std::ranges::count_if(players, [&](const std::string& one) {
        return one != sender && isOnChannel(server, one, channel) && !hasTaken(envelope, one);
    });
    return others - (others > 0 && Resident::byId(sender));
}

// Residents who had luck thank a player for it, a friend always.
void thank(Call& call, const Json& envelope) {
    const Resident who = Resident::byId(call.accid);
    const std::string sender = envelope["sender"].text(), to = envelope["to"].text();
    if (!who || Resident::byId(sender) || (to.empty() && who.pick(envelope["id"].text(), kThanksOneIn))) return;
    sayAsResident(call.server, call.accid, 3, envelope["channel"].text(), nextTalkLine(call.server, "thanks"),
                  to.empty() ? "" : sender);
}

// The player who has sent it reads there that all of it has gone.
void tellSender(Call& call, const Json& envelope) {
    const std::string sender = envelope["sender"].text();
    if (!isEmpty(envelope) || !envelope["to"].text().empty() || Resident::byId(sender)) return;
    sendSystemTip(call.server, sender, envelope["channel"].text(), "你的红包被抢光啦！");
}

Json takeShare(Call& call) {
    Json* envelope = envelopeById(call.server, call.params["orderId"].text());
    if (!envelope || isExpired(call.server, *envelope)) return refused(kExpired, "红包已过期");
    auto tell = [&](int code, const char* why) { return refused(code, why).set("data", sharesTaken(call, *envelope)); };
    if (!canTake(call, *envelope))
        return (*envelope)["sender"].text() == call.accid ? tell(kOwnPrivate, "等待对方领取")
                                                          : refused(kExpired, "红包已过期");
    if (hasTaken(*envelope, call.accid)) return tell(kTakenAlready, "你已经领过这个红包了");
    const int64_t left = (*envelope)["shares"].integer() - int64_t((*envelope)["taken"].size());
    // The sender may have taken one, too: then a resident who comes soon leaves the others theirs.
    const bool waits = call.params["soon"].flag() && left <= countEligiblePlayers(call.server, *envelope);
    if (left <= 0 || waits) return tell(kAllTaken, "红包已被领完");
    const int64_t share = shareOf(*envelope, call.accid);
    envelope->ensure("taken").push({{"accid", call.accid}, {"diamonds", share}, {"time", call.server.now() / kSecond}});
    reward(call, {.diamonds = share});
    Json data = sharesTaken(call, *envelope).set("diamonds", share);
    if (call.account.addTo("envelopes", 1)["envelopes"].integer() % kQuizEvery == 0) data.set("verify", 1);
    thank(call, *envelope);
    tellSender(call, *envelope);
    return ok(data);
}

// --- What a player has missed

enum State { open, taken, allTaken, expired };

State stateOf(LocalServer& server, const Json& envelope, const std::string& accid) {
    if (!envelope.exists() || isExpired(server, envelope)) return expired;
    return isEmpty(envelope) ? allTaken : hasTaken(envelope, accid) ? taken : open;
}

Json states(Call& call) {
    Json list = Json::list();
    const Json asked = Json::parse(call.params["verifyList"].text());
    for (const Json& one : asked) {
        if (list.size() == kMaxIds) break;
        const std::string id = one["itemId"].text();
        list.push({{"itemId", id}, {"state", int(stateOf(call.server, readEnvelope(call.server, id), call.accid))}});
    }
    return ok({{"list", list}});
}

Json contentOf(LocalServer& server, const Json& envelope) {
    const std::string sender = envelope["sender"].text();
    const Json& account = server.readAccount(sender);
    Json card = cardOf(server, sender);
    card.set("chat_bubble", account["chatCard"]["talkboxId"].integer())
        .set("charm_value", account["user"]["charm_value"].integer());
    return Json::list({envelope["wish"], envelope["id"], card.dump()});
}

// From friends, as long as the player's game has not said that they arrived.
Json pending(Call& call) {
    migrateEnvelopes(call.server);
    Json list = Json::list();
    for (const Json& one : call.account[kGot]) {
        const Json& envelope = readEnvelope(call.server, one["id"].text());
        if (envelope.exists() && !isExpired(call.server, envelope) && !envelope["arrived"].flag())
            list.push({{"bizId", std::stoi(kKind)}, {"content", contentOf(call.server, envelope)}});
    }
    return ok({{"list", list}});
}

Json arrived(Call& call) {
    Json* envelope = envelopeById(call.server, call.params["orderId"].text());
    if (envelope && (*envelope)["to"].text() == call.accid) envelope->set("arrived", true);
    return ok();
}

// --- What players buy

Json tiers(Call&) {
    Json list = Json::list();
    for (const auto& [price, diamonds] : Economy::at("envelopes.tiers").members())
        list.push({{"id", kFirstProduct + int(list.size())},
                   {"name", diamonds.text() + "钻石红包"},
                   {"price", price},
                   {"diamonds", diamonds}});
    return list;
}

// Nobody pays for an envelope that could reach nobody.
std::string purchaseProblem(Call& call) {
    const Json& wanted = call.params["expandData"];
    const std::string channel = wanted["chatId"].text(), to = wanted["recAccid"].text();
    const bool reaches = channel == kFriendsChannel ? to != call.accid && call.server.knows(to)
                                                    : isOnChannel(call.server, call.accid, channel);
    // The game shows its own envelope under the order's number, so that is its id; nobody hides another's behind it.
    const std::string id = call.params["orderId"].text();
    const bool free = !id.empty() && id.size() <= kLongestId && !id.starts_with("red") && !id.starts_with("vip") &&
                      !readEnvelope(call.server, id).exists();
    const bool good = free && reaches && wanted["bagSplitNum"].integer() > 0;
    return good && withinRateLimit(call, "envelopes", kPublicMessageLimit, kTenSeconds) ? "" : "红包没有发出去";
}

void sellEnvelopes() {
    int id = kFirstProduct;
    for (const auto& [price, diamonds] : Economy::at("envelopes.tiers").members())
        sell({.id = id++,
              .name = "红包",
              .price = std::atoi(price.c_str()),
              .give =
                  [diamonds = diamonds.integer()](Call& call) {
                      const Json& wanted = call.params["expandData"];
                      const std::string channel = wanted["chatId"].text();
                      giveEnvelope(call.server,
                                   {.id = call.params["orderId"].text(),
                                    .sender = call.accid,
                                    .diamonds = diamonds,
                                    .shares = channel == kFriendsChannel ? 1 : wanted["bagSplitNum"].integer(),
                                    .wish = wanted["bagCustomText"].text(),
                                    .channel = channel,
                                    .to = channel == kFriendsChannel ? wanted["recAccid"].text() : "",
                                    .bought = true});
                  },
              .refusalReason = purchaseProblem});
}

// --- What residents send

void sendAsResident(LocalServer& server, const std::string& sender, const char* amount, const std::string& channel,
                    const std::string& to = {}) {
    const Json& goods = Economy::at("envelopes.residents")[amount];
    const std::string id = "red" + std::to_string(server.shared("envelopes").addTo("count", 1)["count"].integer());
    giveEnvelope(server, {.id = id,
                          .sender = sender,
                          .diamonds = goods[0].integer(),
                          .shares = goods[1].integer(),
                          .wish = nextTalkLine(server, std::string("wishes.") + amount),
                          .channel = channel,
                          .to = to});
}

void giveToAll(Call& call) { giveEnvelope(call.server, call.accid); }

void giveToFamily(Call& call) {
    const std::string player = pickOnlinePlayer(call),
                      family = player.empty() ? "" : familyIdOf(call.server.readAccount(player));
    if (family.empty()) return;
    const std::string sender = pickOnlineResident(call.server, familyChannel(family));
    if (!sender.empty()) sendAsResident(call.server, sender, "family", familyChannel(family));
}

// To somebody whom they like, who gets one a day.
void giveToFriend(Call& call) {
    migrateEnvelopes(call.server);
    const std::string player = pickOnlinePlayer(call);
    const int64_t today = gameDay(call.server.now());
    const bool hasOne = std::ranges::any_of(call.server.readAccount(player)[kGot], [&](const Json& one) {
        return Resident::byId(one["sender"].text()) && gameDay(one["time"].integer() * kSecond) == today;
    });
    if (!hasOne && call.account["follows"].contains(player))
        sendAsResident(call.server, call.accid, "friend", kFriendsChannel, player);
}

UserInfoPart limits("redEnvelopes", [](Call&) {
    return Json{{"maxSplitNum", Economy::amount("envelopes.mostShares")},
                {"massDressUpLv", kSpeakLevel},
                {"groupMsgInterval", kPause}};
});

Feature envelopes("envelopes", [](Handlers& on) {
    on.link("chat_extract", takeShare);
    on.link("chat_rece", arrived);
    on.link("chat_package_list", pending);
    on.link("chat_red_envelopes_status", states);
    on.residentHabit(1200, giveToAll);
    on.residentHabit(1500, giveToFamily);
    on.residentHabit(300, giveToFriend);
    sellEnvelopes();
    listGoods(kShop, tiers);
});
}  // namespace

void giveEnvelope(LocalServer& server, const RedEnvelope& envelope) {
    const std::string wish = envelope.wish.size() > kLongestWish ? "" : envelope.wish;
    const Json record{
        {"id", envelope.id},
        {"sender", envelope.sender},
        {"diamonds", envelope.diamonds},
        {"shares",
         std::clamp<int64_t>(envelope.shares, 1, std::min(envelope.diamonds, Economy::amount("envelopes.mostShares")))},
        {"wish", wish.empty() ? nextTalkLine(server, "wishes.world") : wish},
        {"channel", envelope.channel},
        {"to", envelope.to},
        {"bought", envelope.bought},
        {"time", server.now() / kSecond},
        {"taken", Json::list()}};
    migrateEnvelopes(server);
    recordEnvelope(server, record);
    server.shared(kRecord + envelope.id) = record;
    sendChatMessage(server, envelope.channel, envelope.sender, kKind, contentOf(server, record), envelope.to);
    auto grabs = [&](const std::string& accid, int after, bool soon = false) {
        server.scheduleResident(accid, after, "chat_extract",
                                {{"orderId", envelope.id}, {"sender", envelope.sender}, {"soon", soon}});
    };
    if (!envelope.to.empty()) return Resident::byId(envelope.to) ? grabs(envelope.to, kFastGrabSeconds) : void();
    if (!withinRateLimit(server, "noticed envelopes", kNoticed, 60 * kSecond)) return;
    const int first = int(std::hash<std::string>{}(envelope.id) % kResidents);
    const bool leaveOne = Resident::byId(envelope.sender) && first % kEmptiedOneIn != 0;
    const int64_t most = std::min(record["shares"].integer() - leaveOne, kGrabbers);
    const int64_t others = countEligiblePlayers(server, record);
    for (int i = 1, count = 0, after = 0; i <= kResidents && count < most; ++i) {
        const Resident who{1 + (first + 37 * i) % kResidents};
        const std::string accid = who.accid();
        if (!who.isOnline(server.now()) || accid == envelope.sender || !isOnChannel(server, accid, envelope.channel))
            continue;
        const bool soon = ++count <= kFastGrabbers && record["shares"].integer() - count >= others;
        grabs(accid, after += soon ? kFastGrabSeconds : others > 0 ? kMatchGrabSeconds : kSlowGrabSeconds, soon);
    }
}

void giveEnvelope(LocalServer& server, const std::string& resident) {
    sendAsResident(server, resident, "world", kServerChannel);
}
