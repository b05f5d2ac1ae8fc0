// The gifts that players buy for each other. They raise the receiver's charm and the giver's guard value.

#include "server/features/Gifts.h"
#include "server/features/History.h"

#include <algorithm>

#include "native/Messages.h"
#include "server/Bag.h"
#include "server/Economy.h"
#include "server/features/Ranks.h"
#include "server/features/Relations.h"
#include "server/features/Visits.h"
#include "server/Money.h"
#include "server/Players.h"
#include "server/Requests.h"

namespace {
// Takes gifts from the giver's bag or money and turns them into charm for the receiver and a guard
// value that ties the two players together. sendGift checks the request, takes expiring gifts,
// then lasting ones, then money, and then writes both histories and scores. It shares addGuard
// with lightHeart, which gives guard value without a gift. Both accounts hold state: the
// receiver's `guards` maps each giver's accid to a value, and the giver's `lit` maps accids to
// game days. Residents' gifts are put into their bags first and then scheduled through the same
// `sendGift` link.
constexpr int kDiamonds = 1, kGold = 2, kNeverSold = 3;  // values of `costType`
constexpr int kTooPoor = 402, kNoSuchPlayer = 404, kNoGift = 405, kAlreadyLit = 406, kTooFast = -1011;
constexpr int64_t kPauseMillis = 200, kMaxGifts = 999999;  // pause between two gifts; gifts in one request
// The limit holds for each history separately, so gifts received never push out gifts given.
constexpr size_t kMaxEntries = 50;
// The values are those of `type` in a history request. They start at 1, so the index into
// kHistories is the value minus 1.
enum History { received = 1, given };
constexpr const char* kHistories[] = {"received", "given"};

// Gold wins if a row has both prices. The price in Gift is read in the same order, so amount and
// currency always belong together.
int costTypeOf(const Json& row) {
    if (row.has("gold")) return kGold;
    return row.has("diamonds") ? kDiamonds : kNeverSold;
}

struct Gift {
    explicit Gift(const Json& row)
        : id(int(row["id"].integer())),
          costType(costTypeOf(row)),
          price(row["gold"].integer(row["diamonds"].integer())),
          charm(row["charm"].integer()),
          giverTitle(int(row["brings"].integer())) {}
    int id, costType;
    // Both are for a single gift. The price is in the currency that costType names. The charm is
    // also the guard value that the giver gains.
    int64_t price, charm;
    int giverTitle;  // a title that the giver also gets; 0: none
};
const std::vector<Gift> kGifts = [] {
    // A row may stand for the gifts from `id` to `to`.
    std::vector<Gift> gifts;
    // Each row is copied, because its `id` is overwritten for every gift of the range. A row with
    // `id` 5 and `to` 7 gives the gifts 5, 6 and 7, alike except for the id. Without `to`, the
    // range ends at `id` itself and gives one gift.
    for (Json row : Economy::at("gifts"))
        for (int64_t id = row["id"].integer(), last = row["to"].integer(id); id <= last; ++id)
            gifts.emplace_back(row.set("id", id));
    return gifts;
}();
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
    return ok({{"list", std::move(list)}});
}

// `limit` is in seconds but `now` in milliseconds, hence the factor. An item whose limit is
// exactly now has expired already. giftsInBag and sendGift share this test, so the bag shows just
// what can be given.
bool isTimedGift(const Json& item, int gift, int64_t now) {
    return item["id"].integer() == gift && item["num"].integer() > 0 && item["limit"].integer() * 1000 > now;
}

// Lists the gifts in the bag. Those that expire come first, because they are given first.
Json giftsInBag(Call& call) {
    const int64_t now = call.server.now();
    Json list = Json::list();
    // Each matching item gets its own row, so one gift can appear several times with different end
    // times. `surplus_time` is the number of seconds left.
    for (const Gift& gift : kGifts)
        for (const Json& item : call.account["timedItems"])
            if (isTimedGift(item, gift.id, now))
                list.push(rowOf(gift)
                              .set("num", item["num"])
                              .set("end_time", item["limit"])
                              .set("surplus_time", item["limit"].integer() - now / 1000));
    // These gifts don't expire, which -1 in both time fields tells the game.
    for (const Gift& gift : kGifts)
        if (int64_t num = propCount(call.account, gift.id); num > 0)
            list.push(rowOf(gift).set("num", num).set("end_time", -1).set("surplus_time", -1));
    return ok({{"list", list}});
}

void recordGift(Json& account, History history, const std::string& other, int64_t id, int64_t num, int64_t now) {
    // New entries go to the end, so the oldest is at index 0 and is dropped once 50 are there.
    // history relies on this order. `now` is in milliseconds and is stored as seconds; seedGifts
    // passes a negative one.
    Json& list = account.ensure("gifts").ensure(kHistories[history - 1]);
    if (!list.isList()) list = Json::list();
    if (list.size() >= kMaxEntries) list.erase(0);
    list.push({{"accid", other}, {"propId", id}, {"propNum", num}, {"addtime", now / 1000}});
}

// Limits the number of guards. Players whom the owner follows or has a relation with stay, and the best of the others.
void trimGuards(Json& account, const std::string& newest) {
    // Two limits keep this from running in full for every gift: nothing happens up to 300
    // strangers, but then only 200 stay. With 10 follows and 2 relations, 312 guards are allowed.
    // If the 313 guards are the newest one and 312 strangers, 201 remain.
    constexpr size_t kMaxStrangers = 300, kKeptStrangers = 200;
    const Json &guards = account["guards"], &follows = account["follows"], &relations = account["relations"];
    if (guards.size() <= kMaxStrangers + follows.size() + relations.size()) return;
    Json kept = Json::object();
    std::vector<std::pair<int64_t, std::string>> strangers;
    for (const auto& [accid, value] : guards.members()) {
        // The newest giver stays whatever the value is. Otherwise a first small gift to somebody
        // with many guards could vanish at once, and the giver could never build up a value.
        if (accid == newest || follows.contains(accid) || relations.has(accid)) kept.set(accid, value);
        else strangers.emplace_back(value.integer(), accid);
    }
    std::ranges::stable_sort(strangers, std::ranges::greater{}, &std::pair<int64_t, std::string>::first);
    if (strangers.size() > kKeptStrangers) strangers.resize(kKeptStrangers);
    for (const auto& [value, accid] : strangers) kept.set(accid, value);
    // `guards` refers to the object that is replaced here, so this must come after the last use of
    // it.
    account.set("guards", kept);
}

void addGuard(Call& call, const std::string& accid, Json& receiver, int64_t value) {
    // `call` belongs to the giver and `receiver` is the account of `accid`. The value is added
    // before trimGuards runs, so that the giver is already among the guards and can be kept as the
    // newest.
    receiver.ensure("guards").addTo(call.accid, value);
    trimGuards(receiver, call.accid);
    addCloseness(call, accid, value);
    addScore(call.account, "guard", value, call.server.now());
    noteGuard(call, receiver);
}

// Takes gifts from the bag first, beginning with those that expire. The rest is paid for.
Json sendGift(Call& call) {
    const std::string to = call.params["toAccid"].text();
    const int64_t num = call.params["propNum"].integer(), now = call.server.now();
    const auto gift = std::ranges::find(kGifts, call.params["propId"].integer(), &Gift::id);
    if (gift == kGifts.end() || num < 1 || num > kMaxGifts) return refused(kNoGift, "没有这种礼物");
    if (!call.server.hasPlayer(to)) return refused(kNoSuchPlayer, "该玩家不存在");
    // If the clock was set back, `since` is negative and the pause is skipped. Otherwise the
    // player would have to wait until the clock had caught up with the last gift.
    const int64_t since = now - call.account["gifts"]["last"].integer();
    if (since >= 0 && since < kPauseMillis) return refused(kTooFast, "送得太快啦，歇一会儿");

    int64_t timed = 0;
    for (const Json& item : call.account["timedItems"])
        if (isTimedGift(item, gift->id, now)) timed += item["num"].integer();
    // For 10 gifts with 3 expiring and 4 lasting ones in the bag, `timed` is 3, `owned` is 4 and
    // `cost` is the price of the other 3. Both counts are capped, so the cost can't be negative.
    timed = std::min(num, timed);
    const int64_t owned = std::min(num - timed, propCount(call.account, gift->id)),
                  cost = (num - timed - owned) * gift->price;
    // Such a gift has no price in money, so the bag must hold the whole number.
    if (gift->costType == kNeverSold && timed + owned < num) return refused(kTooPoor, "背包里的礼物不够了");
    Goods price{.props = {{gift->id, owned}}};
    if (gift->costType == kGold) price.gold = cost;
    else price.diamonds = cost;
    // The expiring gifts are used up only after this succeeds, so a refusal doesn't cost the
    // player any of them.
    if (std::string why = charge(call.account, price); !why.empty()) return refused(kTooPoor, why);
    for (; timed > 0; --timed) useTimed(call.account, now, gift->id);
    // The title comes with the first such gift only, because givers who have it are skipped. The
    // number of gifts sent doesn't matter.
    if (gift->giverTitle && propCount(call.account, gift->giverTitle) == 0)
        reward(call.account, now, {.props = {{gift->giverTitle, 1}}});

    // Players may send gifts to themselves. Giver and receiver are then the same object, and both
    // histories get an entry in it.
    Json& receiver = to == call.accid ? call.account : call.server.account(to);
    call.account.ensure("gifts").set("last", now);
    recordGift(call.account, given, to, gift->id, num, now);
    recordGift(receiver, received, call.accid, gift->id, num, now);
    // This comes before the gift changes the receiver's charm. Residents are left out.
    if (!Resident::byId(to)) {
        Call receiverCall = callOnBehalfOf(call.server, to);
        payRankRewards(receiverCall);
    }
    // New accounts could otherwise make anybody the first on a board.
    constexpr int kMatches = 5;
    // For other givers the charm goes straight to the receiver's `charm_value`, without addScore.
    // Three gifts with a charm of 10 add 30 either way.
    if (call.account["veteran"].flag() || Resident::byId(call.accid) || matchCountOf(call.account) >= kMatches)
        addScore(receiver, "charm", gift->charm * num, now);
    else receiver.ensure("user").addTo("charm_value", gift->charm * num);
    addNews(receiver, News::gift);
    addGuard(call, to, receiver, gift->charm * num);
    return ok(
        {{"propId", gift->id}, {"costGold", price.gold}, {"costDiamonds", price.diamonds}, {"prop", Json::list()}});
}

// Gives a new resident some gifts from other residents. A time below 0 is relative to the moment when it is read.
void seedGifts(Json& account, const Resident& who) {
    constexpr int kShares[] = {4, 9, 20};  // each giver gave the charm divided by one of these
    const int64_t charm = who.allTimeScore("charm");
    // `ago` is in seconds and halves after each recorded gift, for example -14400, -7200, -3600.
    // The entries are thus written from oldest to latest, as recordGift needs them.
    for (int64_t ago = -3600 * (1 + who.pick("was given", 20)); const int share : kShares) {
        const Resident giver{1 + who.pick("guarded " + std::to_string(share), kResidents)};
        // A charm of 900 gives guard values of 225, 100 and 45. If the division gives 0, or the
        // resident would be the giver, the share is left out.
        const int64_t value = charm / share;
        if (giver.number == who.number || value < 1) continue;
        account.ensure("guards").set(giver.accid(), value);
        const Gift* best = &kGifts[0];
        // Looks for the gift with the most charm that still fits the value. The first gift of the
        // table is the fallback even if it doesn't fit, so the table must not be empty.
        for (const Gift& gift : kGifts)
            if (gift.costType != kNeverSold && gift.charm <= value && gift.charm > best->charm) best = &gift;
        // The number is kept between 1 and 9: a value of 225 and a gift with a charm of 100 make 2
        // gifts. recordGift divides the time by 1000 again, so `ago` is stored in seconds.
        recordGift(account, received, giver.accid(), best->id,
                   std::max<int64_t>(1, std::min<int64_t>(9, value / best->charm)), ago * 1000);
        ago /= 2;
    }
}

// Returns the latest gifts first.
Json history(Call& call) {
    const std::string accid = call.params["_accid"].text(call.accid);
    // Must be checked before it serves as an index into kHistories below.
    const int64_t type = call.params["type"].integer();
    if (!call.server.hasPlayer(accid) || (type != received && type != given))
        return refused(kNoSuchPlayer, "该玩家不存在");
    const Json& account = accid == call.accid ? call.account : call.server.readAccount(accid);
    const Json& entries = account["gifts"][kHistories[type - 1]];
    Json list = Json::list();
    for (size_t i = entries.size(); i-- > 0;) {
        Json entry = publicDataOf(call.server, entries[i]["accid"].text());
        for (const char* field : {"propId", "propNum", "addtime"}) entry.set(field, entries[i][field]);
        // A negative time comes from seedGifts: -7200 shows as two hours ago, whenever the list is
        // read.
        if (const int64_t at = entry["addtime"].integer(); at < 0) entry.set("addtime", call.server.now() / 1000 + at);
        list.push(entry);
    }
    return ok({{"list", list}});
}

Json guardRank(Call& call) {
    const std::string accid = call.params["_accid"].text(call.accid);
    if (!call.server.hasPlayer(accid)) return refused(kNoSuchPlayer, "该玩家不存在");
    return ok({{"list", guardsOf(call.server, accid == call.accid ? call.account : call.server.readAccount(accid))}});
}

// Each heart can be lit once a day.
Json lightHeart(Call& call) {
    constexpr int kGuardValue = 5;
    constexpr size_t kMaxLit = 300;
    const std::string accid = call.params["_accid"].text();
    if (accid == call.accid || !call.server.hasPlayer(accid)) return refused(kNoSuchPlayer, "该玩家不存在");
    if (hasLitHeart(call, accid)) return refused(kAlreadyLit, "今天已经点亮过啦");
    const int64_t today = gameDay(call.server.now());
    // Only today's entries are copied, so old ones disappear with the next heart and `lit` never
    // holds more than 300.
    Json lit = Json::object();  // of today
    for (const auto& [other, day] : call.account["lit"].members())
        if (day.integer() == today) lit.set(other, day);
    if (lit.size() >= kMaxLit) return refused(kAlreadyLit, "今天点亮得够多啦，明天再来吧");
    call.account.set("lit", lit.set(accid, today));
    addGuard(call, accid, call.server.account(accid), kGuardValue);
    return ok({{"addGuard", kGuardValue}});
}

// `toAll`: everybody sees it.
void giveAsResident(LocalServer& server, const std::string& giver, const std::string& accid, int gift, bool toAll,
                    double seconds) {
    enum { everybody = 1, selected };
    // The gift is put into the bag so that the scheduled sendGift finds it there and needn't
    // charge the resident.
    server.account(giver).ensure("bag").addTo(std::to_string(gift), 1);
    server.scheduleResident(giver, seconds, "sendGift", {{"propId", gift}, {"propNum", 1}, {"toAccid", accid}});
    const Json notice{{"type", 1},
                      {"data",
                       {{"senderAccid", giver},
                        {"senderNick", server.readAccount(giver)["user"]["nickname"]},
                        {"receiveAccid", accid},
                        {"receiveNick", server.readAccount(accid)["user"]["nickname"]},
                        {"giftId", gift},
                        {"giftNum", 1}}}};
    // The notice follows one second after the gift. Its content travels as JSON text inside the
    // message.
    server.scheduleResident(
        giver, seconds + 1, "#" + std::to_string(Messages::SendSysMsg),
        {{"type", int(toAll ? everybody : selected)}, {"accid", Json::list({accid})}, {"msg", notice.dump()}});
}

void sendPublicGift(Call& call) {
    constexpr int kCastle = 40014;  // shown as a banner only, which covers nobody's screen
    // The time is part of the key, so that the receiver can change from one call to the next. If
    // residents draw themselves, nothing is sent this time.
    const Resident who = Resident::byId(call.accid),
                   receiver{1 + who.pick("adores " + std::to_string(call.server.now()), kResidents)};
    if (who.number != receiver.number) giveAsResident(call.server, who.accid(), receiver.accid(), kCastle, true, 1);
}

Feature feature("gifts", [](Handlers& on) {
    on.newResident(seedGifts);
    on.residentHabit(600, sendPublicGift);
    on.link("giftList", gifts);
    on.link("git_packet", giftsInBag);
    on.link("sendGift", sendGift);
    on.link("giftHistory", history);
    on.link("guardRank", guardRank);
    on.link("spot_guard", lightHeart);
});
}  // namespace

Json guardsOf(LocalServer& server, const Json& account) {
    constexpr size_t kMaxGuards = 30;
    // The guards are stored by accid, so they are copied and sorted by value here. Only the best
    // 30 are kept before their public data is looked up.
    std::vector<std::pair<int64_t, std::string>> guards;
    for (const auto& [accid, value] : account["guards"].members()) guards.emplace_back(value.integer(), accid);
    std::ranges::stable_sort(guards, std::ranges::greater{}, &std::pair<int64_t, std::string>::first);
    if (guards.size() > kMaxGuards) guards.resize(kMaxGuards);
    Json list = Json::list();
    for (const auto& [value, accid] : guards) list.push(publicDataOf(server, accid).set("guard", value));
    return list;
}

void sendLollipopAsResident(LocalServer& server, const std::string& resident, const std::string& accid,
                            double seconds) {
    constexpr int kLollipop = 40001;
    giveAsResident(server, resident, accid, kLollipop, false, seconds);
}

bool hasLitHeart(Call& call, const std::string& accid) {
    // Entries of earlier days stay until the next heart is lit, so the day must be compared.
    // Somebody without an entry counts as -1, which is never today.
    return call.account["lit"][accid].integer(-1) == gameDay(call.server.now());
}
