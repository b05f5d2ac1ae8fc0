// Red envelopes in the chat. The first players who open one share its diamonds. Players buy them. Residents send some,
// and also take shares. After a day, the sender of a bought envelope gets the remaining diamonds back.

#include <algorithm>

#include "server/Economy.h"
#include "server/features/Chat.h"
#include "server/features/Families.h"
#include "server/features/Mail.h"
#include "server/features/RateLimits.h"
#include "server/Players.h"
#include "server/Products.h"
#include "server/Requests.h"

namespace {
constexpr const char* kEnvelopeMessage = "1005";  // kind of chat message
constexpr int kExpired = -3821, kAllTaken = -3823, kTakenAlready = -3824, kOwnPrivate = -3825;
constexpr int kShop = 4, kFirstProduct = 1501;
constexpr size_t kMaxWishBytes = 100, kMaxIdBytes = 64;
constexpr int64_t kSecond = 1000, kLifetimeSeconds = 24 * 3600;
// The first residents take a share every kFastGrabSeconds, the others every kSlowGrabSeconds. While players could still
// take a share, the others wait for kMatchGrabSeconds instead, so that a player who is in a match finds one, too.
constexpr int kFastGrabbers = 5, kFastGrabSeconds = 15, kSlowGrabSeconds = 300;
constexpr int kMatchGrabSeconds = 400;
constexpr int64_t kMaxGrabbers = 12;  // residents who take a share of one envelope
constexpr int kMaxNoticed = 30;       // envelopes a minute from which residents take shares
// Of the envelopes that residents send, residents empty one in this many. In the others, they leave a share.
constexpr int kEmptiedOneIn = 4;
constexpr int kThanksOneIn = 3;  // one resident in this many thanks the sender
constexpr int kQuizEvery = 10;   // after this many shares, the player must solve a task
// The dress level for messages to the whole server, and the seconds between them.
constexpr int kSpeakLevel = 1, kPauseSeconds = 5;

const std::string kRecord = "envelope ";  // followed by the envelope's id
// Fields of accounts with the envelopes of the last day, the oldest first.
constexpr const char *kSent = "envelopesSent", *kReceived = "envelopesGot";

const Json& readEnvelope(LocalServer& server, std::string_view id) {
    return server.sharedRecord(kRecord + std::string(id));
}
Json* envelopeById(LocalServer& server, const std::string& id) {
    return readEnvelope(server, id).exists() ? &server.shared(kRecord + id) : nullptr;
}

bool isExpired(LocalServer& server, const Json& envelope) {
    return server.now() / kSecond - envelope["time"].integer() > kLifetimeSeconds;
}
int64_t diamondsLeft(const Json& envelope) {
    int64_t diamonds = envelope["diamonds"].integer();
    for (const Json& share : envelope["taken"]) diamonds -= share["diamonds"].integer();
    return diamonds;
}

// Pays the remaining diamonds of the caller's expired envelopes back. Looks at all envelopes, because an envelope that
// was sent while the clock was ahead expires later than those behind it.
void refundExpired(Call& call) {
    int64_t refund = 0;
    const Json sentEnvelopes = call.account[kSent];
    for (const Json& entry : sentEnvelopes) {
        if (!isExpired(call.server, entry)) continue;
        const std::string id = entry["id"].text();
        if (const Json& envelope = readEnvelope(call.server, id); envelope["bought"].flag())
            refund += diamondsLeft(envelope);
        call.server.shared(kRecord + id) = Json();
        Json& sent = call.account.ensure(kSent);
        sent.erase(sent.find("id", id));
    }
    if (refund > 0) addToMail(call, "红包退回", "你的红包一天里没有领完，剩下的钻石还给你。", {.diamonds = refund});
}

void recordEnvelope(LocalServer& server, const Json& envelope) {
    const std::string sender = envelope["sender"].text(), to = envelope["to"].text();
    const Json entry{{"id", envelope["id"]}, {"sender", sender}, {"time", envelope["time"]}};
    Call senderCall = callOnBehalfOf(server, sender);
    refundExpired(senderCall);
    senderCall.account.ensure(kSent).push(entry);
    if (to.empty() || Resident::byId(to)) return;
    Json& received = server.account(to).ensure(kReceived);
    while (!received.empty() && isExpired(server, received[0])) received.erase(0);
    addToInbox(server.account(to), kReceived, entry, "sender");
}

// Earlier servers had one list of all envelopes.
void migrateEnvelopes(LocalServer& server) {
    const Json envelopes = server.sharedRecord("envelopes")["list"];
    if (!envelopes.exists()) return;
    server.shared("envelopes").erase("list");
    for (const Json& envelope : envelopes) recordEnvelope(server, envelope);
}

bool isEmpty(const Json& envelope) { return int64_t(envelope["taken"].size()) >= envelope["shares"].integer(); }
bool hasTaken(const Json& envelope, const std::string& accid) {
    return std::ranges::any_of(envelope["taken"], [&](const Json& share) { return share["accid"].text() == accid; });
}

Json sharesTaken(Call& call, const Json& envelope) {
    const Json& shares = envelope["taken"];
    const int count = int(shares.size());
    int best = 0;  // the first of equal ones
    for (int i = 1; i < count; ++i)
        if (shares[i]["diamonds"].integer() > shares[best]["diamonds"].integer()) best = i;
    Json list = Json::list();
    for (int i = 0; i < count; ++i) {
        Json row = publicDataOf(call.server, shares[i]["accid"].text());
        list.push(
            row.set("addtime", shares[i]["time"]).set("diamonds", shares[i]["diamonds"]).set("isMaximal", i == best));
    }
    const int64_t last = count ? shares[count - 1]["time"].integer() : 0;
    return {{"received", count},
            {"total_bag", envelope["shares"]},
            {"total_time", std::max<int64_t>(0, last - envelope["time"].integer())},
            {"userList", list}};
}

// The last share gets the rest. Each earlier share leaves at least one diamond for each of the shares after it.
int64_t shareOf(const Json& envelope, const std::string& accid) {
    const int64_t left = diamondsLeft(envelope),
                  shares = envelope["shares"].integer() - int64_t(envelope["taken"].size());
    if (shares <= 1) return left;
    const int64_t luck = int64_t(std::hash<std::string>{}(envelope["id"].text() + accid) % 1000);
    return std::clamp<int64_t>(1 + luck % (2 * left / shares), 1, left - (shares - 1));
}

bool canTake(Call& call, const Json& envelope) {
    const std::string to = envelope["to"].text();
    return to.empty() ? isOnChannel(call.server, call.accid, envelope["channel"].text(kServerChannel))
                      : to == call.accid;
}

// Returns for how many players residents leave a share: all who can still take one, except the sender. If the sender is
// a resident, it is one player less, so that residents don't wait for a player who is alone.
int64_t countEligiblePlayers(LocalServer& server, const Json& envelope) {
    const std::string sender = envelope["sender"].text(), channel = envelope["channel"].text();
    const std::vector<std::string> players = server.connectedPlayers();
    const int64_t others = std::ranges::count_if(players, [&](const std::string& player) {
        return player != sender && isOnChannel(server, player, channel) && !hasTaken(envelope, player);
    });
    return others - (others > 0 && Resident::byId(sender));
}

// Friends always thank the sender, others sometimes.
void thank(Call& call, const Json& envelope) {
    const Resident who = Resident::byId(call.accid);
    const std::string sender = envelope["sender"].text(), to = envelope["to"].text();
    if (!who || Resident::byId(sender) || (to.empty() && who.pick(envelope["id"].text(), kThanksOneIn))) return;
    sayAsResident(call.server, call.accid, 3, envelope["channel"].text(), nextTalkLine(call.server, "thanks"),
                  to.empty() ? "" : sender);
}

void notifySenderIfEmpty(Call& call, const Json& envelope) {
    const std::string sender = envelope["sender"].text();
    if (!isEmpty(envelope) || !envelope["to"].text().empty() || Resident::byId(sender)) return;
    sendSystemTip(call.server, sender, envelope["channel"].text(), "你的红包被抢光啦！");
}

Json takeShare(Call& call) {
    Json* envelope = envelopeById(call.server, call.params["orderId"].text());
    if (!envelope || isExpired(call.server, *envelope)) return refused(kExpired, "红包已过期");
    auto refuseWithShares = [&](int code, const char* reason) {
        return refused(code, reason).set("data", sharesTaken(call, *envelope));
    };
    if (!canTake(call, *envelope))
        return (*envelope)["sender"].text() == call.accid ? refuseWithShares(kOwnPrivate, "等待对方领取")
                                                          : refused(kExpired, "红包已过期");
    if (hasTaken(*envelope, call.accid)) return refuseWithShares(kTakenAlready, "你已经领过这个红包了");
    const int64_t sharesLeft = (*envelope)["shares"].integer() - int64_t((*envelope)["taken"].size());
    // A resident who comes early leaves enough shares for the players. One of them may have taken a share since this
    // was scheduled.
    const bool isReserved = call.params["soon"].flag() && sharesLeft <= countEligiblePlayers(call.server, *envelope);
    if (sharesLeft <= 0 || isReserved) return refuseWithShares(kAllTaken, "红包已被领完");
    const int64_t share = shareOf(*envelope, call.accid);
    envelope->ensure("taken").push({{"accid", call.accid}, {"diamonds", share}, {"time", call.server.now() / kSecond}});
    reward(call.account, call.server.now(), {.diamonds = share});
    Json data = sharesTaken(call, *envelope).set("diamonds", share);
    if (call.account.addTo("envelopes", 1)["envelopes"].integer() % kQuizEvery == 0) data.set("verify", 1);
    thank(call, *envelope);
    notifySenderIfEmpty(call, *envelope);
    return ok(data);
}

// --- Envelopes that a player has missed

enum State { open, taken, allTaken, expired };

State stateOf(LocalServer& server, const Json& envelope, const std::string& accid) {
    if (!envelope.exists() || isExpired(server, envelope)) return expired;
    if (isEmpty(envelope)) return allTaken;
    return hasTaken(envelope, accid) ? taken : open;
}

Json states(Call& call) {
    Json list = Json::list();
    const Json requests = Json::parse(call.params["verifyList"].text());
    for (const Json& request : requests) {
        if (list.size() == kMaxIds) break;
        const std::string id = request["itemId"].text();
        list.push({{"itemId", id}, {"state", int(stateOf(call.server, readEnvelope(call.server, id), call.accid))}});
    }
    return ok({{"list", list}});
}

Json contentOf(LocalServer& server, const Json& envelope) {
    const std::string sender = envelope["sender"].text();
    const Json& account = server.readAccount(sender);
    Json card = publicDataOf(server, sender);
    card.set("chat_bubble", account["chatCard"]["talkboxId"].integer())
        .set("charm_value", account["user"]["charm_value"].integer());
    return Json::list({envelope["wish"], envelope["id"], card.dump()});
}

// Lists envelopes from friends until the player's game confirms that they arrived.
Json pending(Call& call) {
    migrateEnvelopes(call.server);
    Json list = Json::list();
    for (const Json& entry : call.account[kReceived]) {
        const Json& envelope = readEnvelope(call.server, entry["id"].text());
        if (envelope.exists() && !isExpired(call.server, envelope) && !envelope["arrived"].flag())
            list.push({{"bizId", std::stoi(kEnvelopeMessage)}, {"content", contentOf(call.server, envelope)}});
    }
    return ok({{"list", list}});
}

Json confirmArrival(Call& call) {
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

// Returns "" if the player can buy the envelope. Somebody must be able to take it.
std::string purchaseProblem(Call& call) {
    const Json& options = call.params["expandData"];
    const std::string channel = options["chatId"].text(), to = options["recAccid"].text();
    const bool reachesSomebody = channel == kFriendsChannel ? to != call.accid && call.server.hasPlayer(to)
                                                            : isOnChannel(call.server, call.accid, channel);
    // The game shows the envelope under the order's number, so that becomes its id. It must be a new one.
    const std::string id = call.params["orderId"].text();
    const bool isNewId = !id.empty() && id.size() <= kMaxIdBytes && !id.starts_with("red") && !id.starts_with("vip") &&
                         !readEnvelope(call.server, id).exists();
    const bool canBuy = isNewId && reachesSomebody && options["bagSplitNum"].integer() > 0;
    return canBuy && withinRateLimit(call, "envelopes", kPublicMessageLimit, kTenSecondsMillis) ? "" : "红包没有发出去";
}

void sellEnvelopes() {
    int id = kFirstProduct;
    for (const auto& [price, diamonds] : Economy::at("envelopes.tiers").members())
        addProduct({.id = id++,
                    .name = "红包",
                    .price = std::atoi(price.c_str()),
                    .give =
                        [diamonds = diamonds.integer()](Call& call) {
                            const Json& options = call.params["expandData"];
                            const std::string channel = options["chatId"].text();
                            giveEnvelope(call.server,
                                         {.id = call.params["orderId"].text(),
                                          .sender = call.accid,
                                          .diamonds = diamonds,
                                          .shares = channel == kFriendsChannel ? 1 : options["bagSplitNum"].integer(),
                                          .wish = options["bagCustomText"].text(),
                                          .channel = channel,
                                          .to = channel == kFriendsChannel ? options["recAccid"].text() : "",
                                          .bought = true});
                        },
                    .refusalReason = purchaseProblem});
}

// --- What residents send

void sendAsResident(LocalServer& server, const std::string& sender, const char* amount, const std::string& channel,
                    const std::string& to = {}) {
    const Json& goods = Economy::at("envelopes.residents")[amount];
    // The game remembers opened envelopes by their ids, so another server mustn't use the same ones.
    const int64_t count = server.shared("envelopes").addTo("count", 1)["count"].integer();
    const std::string id = "red" + std::to_string(server.now()) + "-" + std::to_string(count);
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

// A player gets at most one envelope a day from residents.
void giveToFriend(Call& call) {
    migrateEnvelopes(call.server);
    const std::string player = pickOnlinePlayer(call);
    const int64_t today = gameDay(call.server.now());
    const bool hasOne = std::ranges::any_of(call.server.readAccount(player)[kReceived], [&](const Json& entry) {
        return Resident::byId(entry["sender"].text()) && gameDay(entry["time"].integer() * kSecond) == today;
    });
    if (!hasOne && call.account["follows"].contains(player))
        sendAsResident(call.server, call.accid, "friend", kFriendsChannel, player);
}

Feature envelopes("envelopes", [](Handlers& on) {
    on.link("chat_extract", takeShare);
    on.link("chat_rece", confirmArrival);
    on.link("chat_package_list", pending);
    on.link("chat_red_envelopes_status", states);
    on.residentHabit(1200, giveToAll);
    on.residentHabit(1500, giveToFamily);
    on.residentHabit(300, giveToFriend);
    sellEnvelopes();
    addShopList(kShop, tiers);
    on.periodEnd(refundExpired);
    on.userInfo("redEnvelopes", [](Call&) {
        return Json{{"maxSplitNum", Economy::amount("envelopes.mostShares")},
                    {"massDressUpLv", kSpeakLevel},
                    {"groupMsgInterval", kPauseSeconds}};
    });
});
}  // namespace

void giveEnvelope(LocalServer& server, const RedEnvelope& envelope) {
    const std::string wish = envelope.wish.size() > kMaxWishBytes ? "" : envelope.wish;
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
    sendChatMessage(server, envelope.channel, envelope.sender, kEnvelopeMessage, contentOf(server, record),
                    envelope.to);
    auto scheduleGrab = [&](const std::string& accid, int seconds, bool isEarly = false) {
        server.scheduleResident(accid, seconds, "chat_extract",
                                {{"orderId", envelope.id}, {"sender", envelope.sender}, {"soon", isEarly}});
    };
    if (!envelope.to.empty()) {
        if (Resident::byId(envelope.to)) scheduleGrab(envelope.to, kFastGrabSeconds);
        return;
    }
    if (!withinRateLimit(server, "noticed envelopes", kMaxNoticed, 60 * kSecond)) return;
    const int first = int(std::hash<std::string>{}(envelope.id) % kResidents);
    const bool leaveOne = Resident::byId(envelope.sender) && first % kEmptiedOneIn != 0;
    const int64_t maxTaken = std::min(record["shares"].integer() - leaveOne, kMaxGrabbers);
    const int64_t playersWaiting = countEligiblePlayers(server, record);
    for (int i = 1, count = 0, seconds = 0; i <= kResidents && count < maxTaken; ++i) {
        const Resident who{1 + (first + 37 * i) % kResidents};
        const std::string accid = who.accid();
        if (!who.isOnline(server.now()) || accid == envelope.sender || !isOnChannel(server, accid, envelope.channel))
            continue;
        const bool isEarly = ++count <= kFastGrabbers && record["shares"].integer() - count >= playersWaiting;
        const int otherGrabSeconds = playersWaiting > 0 ? kMatchGrabSeconds : kSlowGrabSeconds;
        seconds += isEarly ? kFastGrabSeconds : otherGrabSeconds;
        scheduleGrab(accid, seconds, isEarly);
    }
}

void giveEnvelope(LocalServer& server, const std::string& resident) {
    sendAsResident(server, resident, "world", kServerChannel);
}
