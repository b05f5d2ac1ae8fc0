// Relations of two players, of four kinds. One player asks, and the other accepts. Gifts bring the two closer. Each new
// level pays a reward, and the best pairs of a week get gifts.
//
// Both accounts have the relation in `relations`, under the other player's id. Its field `warm` is the time of the last
// gift. An open request is in `relationRequests` of the player who was asked, and `relationAsked` of the sender has
// that player's id. The closeness is the sum of both guard values (gifts.cpp). Half of the residents have relations
// from the start.

#include "server/features/Relations.h"

#include <algorithm>
#include <array>
#include <optional>

#include "engine/base/Whole.h"
#include "native/Messages.h"
#include "server/Bag.h"
#include "server/Economy.h"
#include "server/features/Activities.h"
#include "server/features/Chat.h"
#include "server/features/Gifts.h"
#include "server/features/Mail.h"
#include "server/features/PeriodEnds.h"
#include "server/Pages.h"
#include "server/Players.h"

namespace {
constexpr int kKinds = 4, kPartner = 0, kPlaces = 10;
constexpr std::array kNames{"拍档", "闺蜜", "死党", "挚友"};
enum Answer { yes = 1, no };
enum RequestType { toBegin = 1, toEnd };
enum RefusalCode { tooPoor = 402, notFound = 404, noRequest, full, already, notReached };
constexpr int64_t kDayMillis = 24 * 3600'000LL,
                  kDeclineCooldown = 7 * kDayMillis;         // before a declined resident asks again
constexpr int64_t kRequestLifetimeMillis = 14 * kDayMillis;  // then the sender takes the request back
constexpr size_t kMaxSent = 10, kMaxReceived = 50;           // open requests
constexpr size_t kMaxDeclined = 200;

struct Relation {
    std::string accid;  // the other player
    int kind = 0;
    int64_t value = 0;    // closeness
    std::string leaving;  // the player who wants to end it, or ""
};

// --- The records

// `change` gets the entry in each account, which may be new.
template <class Change>
void forBoth(LocalServer& server, const std::string& one, const std::string& other, Change change) {
    change(server.account(one).ensure("relations").ensure(other));
    change(server.account(other).ensure("relations").ensure(one));
}
void endRelation(LocalServer& server, const std::string& one, const std::string& other) {
    server.account(one).ensure("relations").erase(other);
    server.account(other).ensure("relations").erase(one);
}

struct Request {
    std::string from, to;
    int kind = 0;
    int64_t item = 0, num = 0;  // the token that was sent with it
    int64_t at = 0;             // 0 in requests of earlier servers
};
Request requestIn(const Json& row, const std::string& to) {
    return {row["from"].text(), to, int(row["kind"].integer()), row["item"].integer(), row["num"].integer(),
            row["at"].integer()};
}
std::vector<Request> requestsTo(LocalServer& server, const std::string& accid) {
    std::vector<Request> requests;
    for (const Json& row : server.readAccount(accid)["relationRequests"]) requests.push_back(requestIn(row, accid));
    return requests;
}
std::optional<Request> requestOf(LocalServer& server, const std::string& from, const std::string& to) {
    for (const Json& row : server.readAccount(to)["relationRequests"])
        if (row["from"].text() == from) return requestIn(row, to);
    return {};
}
void storeRequest(LocalServer& server, const Request& request) {
    server.account(request.to)
        .ensure("relationRequests")
        .push({{"from", request.from},
               {"kind", request.kind},
               {"item", request.item},
               {"num", request.num},
               {"at", request.at}});
    server.account(request.from).ensure("relationAsked").push(request.to);
}
void removeRequest(LocalServer& server, const Request& request) {
    Json& received = server.account(request.to).ensure("relationRequests");
    if (const Json* row = received.find("from", request.from)) received.erase(row);
    Json sent = Json::list();
    for (const Json& to : server.readAccount(request.from)["relationAsked"])
        if (to.text() != request.to) sent.push(to);
    server.account(request.from).set("relationAsked", sent);
}

// --- Relations that residents have from the start: half of them, for each kind with somebody else

Resident initialPartner(const Resident& who, int kind) {
    // The numbers of two partners add up to this, modulo kResidents.
    constexpr int kSums[kKinds] = {31, 77, 143, 201};
    const int other = (kSums[kind] - who.number + 2 * kResidents - 1) % kResidents + 1;
    return {other != who.number && (std::min(other, who.number) + kind) % 2 == 0 ? other : 0};
}
// The arguments are the scores of both partners on the board "intimacy", where every resident has one.
int64_t initialCloseness(int64_t score, int64_t partnersScore) { return (score + partnersScore) / 2; }

// --- Existing relations

int64_t closeness(LocalServer& server, const std::string& a, const std::string& b) {
    const int64_t given = server.readAccount(a)["guards"][b].integer() + server.readAccount(b)["guards"][a].integer();
    const Resident one = Resident::byId(a), other = Resident::byId(b);
    if (!one || !other) return given;
    for (int kind = 0; kind < kKinds; ++kind)
        if (initialPartner(one, kind).number == other.number)
            return given + initialCloseness(one.allTimeScore("intimacy"), other.allTimeScore("intimacy"));
    return given;
}

// Earlier servers kept everything in one shared record.
void migratePairs(LocalServer& server) {
    const Json& record = server.sharedRecord("relations");
    if (!record.has("pairs") && !record.has("requests")) return;
    const Json before = record;
    for (const char* part : {"pairs", "requests"}) server.shared("relations").erase(part);
    for (const Json& pair : before["pairs"]) {
        const std::string one = pair["one"].text(), other = pair["other"].text();
        const int64_t value = closeness(server, one, other);
        forBoth(server, one, other, [&](Json& entry) {
            entry = {{"kind", pair["kind"]}, {"value", value}, {"leaving", pair["leaving"].text()}};
            for (const char* field : {"warm", "week"})
                if (pair.has(field)) entry.set(field, pair[field]);
        });
    }
    for (const Json& request : before["requests"]) storeRequest(server, requestIn(request, request["to"].text()));
}

// Returns the relations of a player, the closest first.
std::vector<Relation> relationsOf(LocalServer& server, const std::string& accid) {
    migratePairs(server);
    std::vector<Relation> relations;
    for (const auto& [other, pair] : server.readAccount(accid)["relations"].members())
        relations.push_back(
            {other, int(pair["kind"].integer()), closeness(server, accid, other), pair["leaving"].text()});
    if (const Resident who = Resident::byId(accid))
        for (int kind = 0; kind < kKinds; ++kind)
            if (const Resident other = initialPartner(who, kind))
                relations.push_back({other.accid(), kind, closeness(server, accid, other.accid()), ""});
    std::ranges::stable_sort(relations, std::ranges::greater{}, &Relation::value);
    return relations;
}

std::optional<Relation> relationWith(Call& call, const std::string& accid) {
    for (Relation& relation : relationsOf(call.server, call.accid))
        if (relation.accid == accid) return relation;
    return {};
}

const Json& rules(int kind) { return Economy::at("relations.kinds")[kind]; }
int64_t countOf(LocalServer& server, const std::string& accid, int kind) {
    return std::ranges::count(relationsOf(server, accid), kind, &Relation::kind);
}
bool hasRoom(LocalServer& server, const std::string& accid, int kind) {
    return countOf(server, accid, kind) < rules(kind)["most"].integer();
}
bool followEachOther(Call& call, const std::string& accid) {
    return call.account["follows"].contains(accid) && call.server.readAccount(accid)["follows"].contains(call.accid);
}

struct Level {
    int level = 1;
    int64_t reached = 0, needed = 0;  // points within the level; `needed` is 0 at the top level
};
Level levelOf(int64_t value) {
    Level result;
    for (const Json& need : Economy::at("relations.levels")) {
        result.needed = need.integer();
        if (value < result.needed) return {result.level, value, result.needed};
        value -= result.needed;
        ++result.level;
    }
    return {result.level, value, 0};
}

Json myRelations(Call& call) {
    Json list = Json::list();
    for (const Relation& relation : relationsOf(call.server, call.accid)) {
        const Level level = levelOf(relation.value);
        list.push(publicDataOf(call.server, relation.accid)
                      .set("skinId", call.server.readAccount(relation.accid)["skins"]["worn"].integer(1))
                      .set("friendType", relation.kind)
                      .set("guardScore", relation.value)
                      .set("guardLevel", level.level)
                      .set("intimacy", level.reached)
                      .set("upgradeNeed", level.needed)
                      .set("state", relation.leaving == call.accid ? 2 : 1));
    }
    return ok({{"list", list}});
}

// --- Starting a relation with a friend

Json candidates(Call& call) {
    const std::vector<Relation> relations = relationsOf(call.server, call.accid);
    std::vector<std::pair<int64_t, Json>> rows;
    for (const Json& id : call.account["follows"]) {
        const std::string accid = id.text();
        const bool followsBack = call.server.readAccount(accid)["follows"].contains(call.accid);
        if (!followsBack || std::ranges::find(relations, accid, &Relation::accid) != relations.end()) continue;
        const int64_t value = closeness(call.server, call.accid, accid);
        const std::optional<Request> request = requestOf(call.server, call.accid, accid);
        rows.emplace_back(value, publicDataOf(call.server, accid)
                                     .set("guardScore", value)
                                     .set("isApply", int(request.has_value()))
                                     .set("applyFriendType", request ? request->kind : 0));
    }
    std::ranges::stable_sort(rows, std::ranges::greater{}, &std::pair<int64_t, Json>::first);
    Json list = Json::list();
    for (const auto& [value, row] : rows) list.push(row);
    return ok({{"list", list}});
}

// A request costs tokens. Missing ones are paid for, but never more than the game has shown (`tokensTold`).
Json offers(Call& call) {
    Json list = Json::list(), shownTokens = Json::object();
    for (int kind = 0; kind < kKinds; ++kind) {
        const Json& rule = rules(kind);
        const int item = int(rule["item"].integer());
        const bool gold = rule.has("gold");
        list.push({{"friendType", kind},
                   {"propId", item},
                   {"propNum", rule["num"]},
                   {"hadNum", propCount(call.account, item)},
                   {"pram", rule[gold ? "gold" : "diamonds"]},
                   {"costType", gold ? 2 : 1},
                   {"alreadyNum", countOf(call.server, call.accid, kind)},
                   {"maxNum", rule["most"]}});
        shownTokens.set(std::to_string(item), propCount(call.account, item));
    }
    call.account.set("tokensTold", shownTokens);
    return ok({{"list", list}});
}

// Residents say yes in `yesCount` of `outOf` cases.
void scheduleAnswer(Call& call, const std::string& accid, const char* link, int yesCount, int outOf) {
    const Resident who = Resident::byId(accid);
    const std::string question = link + call.accid + std::to_string(call.server.now() / kDayMillis);
    const bool agrees = who.pick(question, outOf) < yesCount;
    call.server.scheduleResident(accid, 12 + who.pick("thinks " + question, 40), link,
                                 {{"otherAccid", call.accid}, {"type", agrees ? yes : no}});
}

Json apply(Call& call) {
    const std::string accid = call.params["otherAccid"].text();
    const int64_t kind = call.params["friendType"].integer(-1);
    if (kind < 0 || kind >= kKinds || accid == call.accid || !call.server.hasPlayer(accid))
        return refused(notFound, "该玩家不存在");
    if (!followEachOther(call, accid)) return refused(notFound, "互相关注后才能申请哦");
    if (relationWith(call, accid)) return refused(already, "你们已经是亲密关系啦");
    if (requestOf(call.server, call.accid, accid)) return refused(already, "已经申请过啦，等等对方的回答");
    if (requestOf(call.server, accid, call.accid)) return refused(already, "对方也向你申请了，快去看看");
    if (call.account["relationAsked"].size() >= kMaxSent) return refused(full, "先等等其他好友的回答吧");
    if (call.server.readAccount(accid)["relationRequests"].size() >= kMaxReceived)
        return refused(full, "对方还有很多申请没看，晚点再来吧");
    if (!hasRoom(call.server, call.accid, int(kind)))
        return refused(full, std::string("你的") + kNames[size_t(kind)] + "已达上限");

    const Json& rule = rules(int(kind));
    const int item = int(rule["item"].integer());
    const int64_t num = rule["num"].integer(), owned = std::min(num, propCount(call.account, item));
    if (owned < std::min(num, call.account["tokensTold"][std::to_string(item)].integer()))
        return refused(ReplyCode::outOfDate, "信物的数量变了，请重新打开这里");
    Goods price{.gold = (num - owned) * rule["gold"].integer(),
                .diamonds = (num - owned) * rule["diamonds"].integer(),
                .props = {{item, owned}}};
    if (std::string why = charge(call.account, price); !why.empty()) return refused(tooPoor, why);
    storeRequest(call.server, {call.accid, accid, int(kind), item, num, call.server.now()});
    scheduleAnswer(call, accid, "handle_establish_apply", 3, 4);
    return ok({{"costGold", price.gold}, {"costDiamonds", price.diamonds}});
}

// Sends the token back by mail, because the sender may be offline. A resident only waits before the next request to
// this player.
void returnToken(LocalServer& server, const Request& request) {
    if (Resident::byId(request.from)) {
        Json& declined = server.account(request.from).ensure("declined");
        declined.set(request.to, server.now());
        if (declined.size() > kMaxDeclined) declined.erase(std::string(declined.members()[0].first));
        return;
    }
    Call senderCall = callOnBehalfOf(server, request.from);
    sendMail(senderCall, "信物退回",
             server.readAccount(request.to)["user"]["nickname"].text() + "暂时没有答应，信物先还给你。",
             {.props = {{int(request.item), request.num}}});
}

// Declines all requests of and to a player that can't be accepted any more.
void declineWithoutRoom(LocalServer& server, const std::string& accid) {
    migratePairs(server);
    std::vector<Request> requests = requestsTo(server, accid);
    for (const Json& to : server.readAccount(accid)["relationAsked"])
        if (const std::optional<Request> request = requestOf(server, accid, to.text())) requests.push_back(*request);
    for (const Request& request : requests) {
        if (hasRoom(server, request.from, request.kind) && hasRoom(server, request.to, request.kind)) continue;
        removeRequest(server, request);
        returnToken(server, request);
    }
}

// Takes back the caller's requests that got no answer in time.
void expireRequests(Call& call) {
    const int64_t now = call.server.now();
    for (const Json sentTo = call.account["relationAsked"]; const Json& to : sentTo) {
        const std::optional<Request> request = requestOf(call.server, call.accid, to.text());
        if (!request) continue;
        if (request->at <= 0 || request->at > now) {  // the time is missing or in the future
            call.server.account(request->to).ensure("relationRequests").find("from", request->from)->set("at", now);
        } else if (now - request->at >= kRequestLifetimeMillis) {
            removeRequest(call.server, *request);
            returnToken(call.server, *request);
        }
    }
}

Json answerRequest(Call& call) {
    const std::string accid = call.params["otherAccid"].text();
    const int64_t answer = call.params["type"].integer();
    migratePairs(call.server);
    const std::optional<Request> request = requestOf(call.server, accid, call.accid);
    if (!request || (answer != yes && answer != no)) return refused(noRequest, "这个申请已经不在了");
    const int kind = request->kind;
    removeRequest(call.server, *request);
    if (answer == yes) {
        for (const std::string& player : {call.accid, accid}) {
            if (hasRoom(call.server, player, kind)) continue;
            returnToken(call.server, *request);
            return refused(full, std::string(player == accid ? "对方的" : "你的") + kNames[size_t(kind)] + "已达上限");
        }
        const int64_t value = closeness(call.server, call.accid, accid), now = call.server.now();
        forBoth(call.server, call.accid, accid, [&](Json& pair) {
            pair = {{"kind", kind}, {"value", value}, {"leaving", ""}, {"warm", now}};
        });
        if (Resident::byId(call.accid))
            sayAsResident(call.server, call.accid, 2, kFriendsChannel,
                          std::string("好呀！从今天起，我们就是") + kNames[size_t(kind)] + "啦～", accid);
        else if (!Resident::byId(accid)) {
            Call senderCall = callOnBehalfOf(call.server, accid);
            sendMail(senderCall, "亲密关系",
                     call.account["user"]["nickname"].text() + "答应啦，从今天起你们就是" + kNames[size_t(kind)] + "！",
                     {});
        }
        for (const std::string& player : {call.accid, accid}) declineWithoutRoom(call.server, player);
    } else {
        returnToken(call.server, *request);
    }
    return ok();
}

// --- Ending a relation

// Returns the caller's entry, absent if there is none. Relations that residents have from the start have no entry, and
// never end.
const Json& pairWith(Call& call, const std::string& accid) {
    migratePairs(call.server);
    return call.account["relations"][accid];
}

Json askToEnd(Call& call) {
    const std::string accid = call.params["otherAccid"].text();
    const Json& pair = pairWith(call, accid);
    if (!pair.exists()) return refused(notFound, "这段关系已经解除了");
    const std::string leaving = pair["leaving"].text();
    if (leaving == accid) {  // both want it
        endRelation(call.server, call.accid, accid);
        return ok({{"ended", true}});
    }
    if (leaving.empty()) {
        forBoth(call.server, call.accid, accid, [&](Json& entry) { entry.set("leaving", call.accid); });
        scheduleAnswer(call, accid, "handle_relieve_apply", 2, 3);
    }
    return ok();
}

Json answerEnd(Call& call) {
    const std::string accid = call.params["otherAccid"].text();
    const int64_t answer = call.params["type"].integer();
    const Json& pair = pairWith(call, accid);
    if (!pair.exists() || pair["leaving"].text() != accid || (answer != yes && answer != no))
        return refused(noRequest, "这个申请已经不在了");
    if (answer == yes) endRelation(call.server, call.accid, accid);
    else
        forBoth(call.server, call.accid, accid,
                [&](Json& pair) { pair.set("leaving", "").set("warm", call.server.now()); });
    return ok();
}

Json endAtOnce(Call& call) {
    const std::string accid = call.params["otherAccid"].text();
    if (pairWith(call, accid)["leaving"].text() != call.accid) return refused(noRequest, "这段关系已经有了新的变化");
    const int64_t cost = Economy::amount("relations.endAtOnce");
    if (std::string why = charge(call.account, {.diamonds = cost}); !why.empty()) return refused(tooPoor, why);
    endRelation(call.server, call.accid, accid);
    return ok({{"costDiamonds", cost}});
}

// --- Requests that the player has received

Json requestRows(Call& call, int64_t type) {
    Json list = Json::list();
    if (type == toBegin) {
        migratePairs(call.server);
        for (const Request& request : requestsTo(call.server, call.accid))
            list.push(publicDataOf(call.server, request.from)
                          .set("guardScore", closeness(call.server, call.accid, request.from))
                          .set("text", std::string("想和你成为") + kNames[size_t(request.kind)]));
    } else {
        for (const Relation& relation : relationsOf(call.server, call.accid))
            if (relation.leaving == relation.accid)
                list.push(publicDataOf(call.server, relation.accid)
                              .set("guardScore", relation.value)
                              .set("friendType", relation.kind)
                              .set("text", "想解除这段关系"));
    }
    return list;
}
Json hasRequests(Call& call) {
    migratePairs(call.server);
    return !call.account["relationRequests"].empty() ||
           std::ranges::any_of(call.account["relations"].members(),
                               [](const Json::Member& pair) { return pair.second["leaving"].text() == pair.first; });
}

// --- Achievements. Each kind has steps, one after the other. A step has a plain reward, and one for watching an ad.

struct Step {
    int number = 0;
    bool plainClaimed = false, adClaimed = false;
    int64_t level = 0, best = 0;  // to be reached, and reached so far
    bool reached() const { return best >= level; }
    bool done() const { return plainClaimed && adClaimed; }
};
Step stepOf(Call& call, int kind) {
    const Json record = call.account["relationSteps"][std::to_string(kind)];
    Step step{int(record["step"].integer()), record["plain"].flag(), record["advert"].flag()};
    step.level = Economy::at("relations.steps")[step.number]["level"].integer();
    step.best = record["best"].integer();  // also counts ended relations
    for (const Relation& relation : relationsOf(call.server, call.accid))
        if (relation.kind == kind) step.best = std::max<int64_t>(step.best, levelOf(relation.value).level);
    return step;
}
void storeStep(Call& call, int kind, const Step& step) {
    call.account.ensure("relationSteps")
        .set(std::to_string(kind),
             {{"step", step.number}, {"plain", step.plainClaimed}, {"advert", step.adClaimed}, {"best", step.best}});
}
std::string keyOf(int kind, const Step& step) { return std::to_string(kind) + "_" + std::to_string(step.number); }

Json rewardOf(std::string_view goods) {
    const Goods won = goodsIn(goods);
    Json props = Json::list();
    for (const Prop& prop : won.props) props.push({{"id", prop.id}, {"num", prop.num}});
    return {{"gold", won.gold}, {"diamonds", won.diamonds}, {"prop", props}};
}

Json achievements(Call& call) {
    Json list = Json::list();
    for (int kind = 0; kind < kKinds; ++kind) {
        const Step step = stepOf(call, kind);
        storeStep(call, kind, step);
        const Json& rule = Economy::at("relations.steps")[step.number];
        enum Status { running, done, claimable };
        Status status = step.reached() ? claimable : running;
        if (step.done()) status = done;
        list.push({{"lv", step.level},
                   {"status", int(status)},
                   {"commonGet", int(step.plainClaimed)},
                   {"adGet", int(step.adClaimed)},
                   {"commonReward", rewardOf(rule["plain"].text())},
                   {"adReward", rewardOf(rule["advert"].text())},
                   {"taskKey", keyOf(kind, step)},
                   {"manageKey", (kind + 1) * 100 + step.number + 1}});
    }
    return ok({{"list", list}});
}
Json hasReward(Call& call) {
    for (int kind = 0; kind < kKinds; ++kind)
        if (const Step step = stepOf(call, kind); step.reached() && !step.done()) return true;
    return false;
}

Json claim(Call& call) {
    const bool forAd = call.params["type"].integer() == 1;
    for (int kind = 0; kind < kKinds; ++kind) {
        Step step = stepOf(call, kind);
        if (keyOf(kind, step) != call.params["taskKey"].text()) continue;
        if (!step.reached()) return refused(notReached, "还没有达到这个等级");
        bool& claimed = forAd ? step.adClaimed : step.plainClaimed;
        if (claimed) return refused(already, "奖励已经领取过了");
        claimed = true;
        const Json& steps = Economy::at("relations.steps");
        const Goods won = goodsIn(steps[step.number][forAd ? "advert" : "plain"].text());
        if (step.done() && step.number + 1 < int(steps.size())) step = {.number = step.number + 1, .best = step.best};
        storeStep(call, kind, step);
        return ok(reward(call, won));
    }
    return refused(already, "奖励已经领取过了");
}

// --- The boards. Each kind has one for the week and one for all time. The best pairs of a week get gifts.

// A pair on a board. It is listed under the smaller id.
struct ListedPair {
    static constexpr int64_t kPositions = 16, kInitial = kPositions - 1, kMaxCloseness = INT64_MAX / kPositions - 1;

    int64_t closeness = 0;
    int64_t position = 0;  // in that player's `relations`; kInitial: a pair that residents have from the start

    // Ranked lists have room for one number, which holds both fields.
    int64_t toNumber() const { return std::clamp<int64_t>(closeness, 0, kMaxCloseness) * kPositions + position; }
    static ListedPair from(int64_t number) { return {number / kPositions, number % kPositions}; }
};

std::string listNameOf(int64_t kind, Period period, int64_t week) {
    return "relations " + std::to_string(kind) + (period == Period::week ? " " + std::to_string(week) : "");
}

void enterPairs(const Json& account, const EnterList& enter) {
    int64_t nextPosition = 0;
    for (const auto& [other, pair] : account["relations"].members()) {
        const int64_t position = nextPosition++, kind = pair["kind"].integer();
        if (other < account["accid"].text() || position >= ListedPair::kInitial) continue;
        if (const int64_t value = pair["value"].integer(); value > 0)
            enter(listNameOf(kind, Period::all, 0), ListedPair{value, position}.toNumber());
        if (const Json& week = pair["week"]; week[1].integer() > 0)
            enter(listNameOf(kind, Period::week, week[0].integer()),
                  ListedPair{week[1].integer(), position}.toNumber());
    }
}

// Returns the board as it was at a moment, the closest pair first.
Standings pairsOnBoard(LocalServer& server, int kind, Period period, int64_t at) {
    migratePairs(server);
    std::vector<Standing> residents;
    const std::vector<int64_t> scores = simulatedScores("intimacy", period, at);
    for (Resident who{1}; who.number <= kResidents; ++who.number)
        if (const Resident other = initialPartner(who, kind); other.number > who.number)
            if (const int64_t value =
                    initialCloseness(scores[size_t(who.number) - 1], scores[size_t(other.number) - 1]);
                value > 0)
                residents.push_back({who.accid(), ListedPair{value, ListedPair::kInitial}.toNumber()});
    return {server, listNameOf(kind, period, periodAt(Period::week, at)), std::move(residents)};
}

struct Row {
    int64_t value;
    std::string one, other;
};
Row rowOf(LocalServer& server, int kind, const Standing& standing) {
    const std::string& accid = standing.accid;
    const ListedPair pair = ListedPair::from(standing.value);
    if (pair.position == ListedPair::kInitial)
        return {pair.closeness, accid, initialPartner(Resident::byId(accid), kind).accid()};
    return {pair.closeness, accid, server.readAccount(accid)["relations"].members()[size_t(pair.position)].first};
}

// Returns the goods for a place on a week's board, or "". Some places get other goods each week.
std::string prizeAt(int64_t place, int64_t week) {
    for (const Json& step : Economy::at("relations.week")) {
        if (place > step["to"].integer()) continue;
        const Json& turns = step["turns"];
        return turns.empty() ? step["goods"].text() : turns[int(week % int64_t(turns.size()))].text();
    }
    return {};
}

Json board(Call& call) {
    constexpr int64_t kPage = 20;
    const Period period = call.params["type"].text() == "week" ? Period::week : Period::all;
    const int64_t kindNumber = call.params["relationship"].integer();
    if (kindNumber < 1 || kindNumber > kKinds) return refused(notFound, "没有这个榜单");
    const int kind = int(kindNumber) - 1;
    const int64_t now = call.server.now(), week = periodAt(Period::week, now);
    const Standings pairs = pairsOnBoard(call.server, kind, period, now);
    Json list = Json::list();
    const RowsOfPage page(call.params["page_num"].integer(1), kPage, pairs.size());
    for (int64_t i = page.first; i < page.end; ++i) {
        const Row row = rowOf(call.server, kind, pairs[i]);
        Json both = Json::list();
        for (const std::string& accid : {row.one, row.other}) {
            Json card = publicDataOf(call.server, accid);
            both.push(card.set("figureurl", card["figure_url"]));
        }
        const std::string prize = period == Period::week ? prizeAt(i + 1, week) : "";
        list.push({{"rank", i + 1},
                   {"info", both},
                   {"value", row.value},
                   {"reward", prize.empty() ? Json::object() : rewardOf(prize)}});
    }
    return ok({{"rank", list}});
}

void closeWeek(LocalServer& server, int64_t end) {
    const int64_t week = periodAt(Period::week, end);
    for (int kind = 0; kind < kKinds; ++kind) {
        const Standings pairs = pairsOnBoard(server, kind, Period::week, end);
        std::vector<Row> winners;  // collected first, because mail changes accounts and perhaps the lists
        while (int64_t(winners.size()) < pairs.size() && !prizeAt(int64_t(winners.size()) + 1, week).empty())
            winners.push_back(rowOf(server, kind, pairs[int64_t(winners.size())]));
        for (size_t i = 0; i < winners.size(); ++i)
            for (const auto& [accid, other] :
                 {std::pair(winners[i].one, winners[i].other), {winners[i].other, winners[i].one}}) {
                if (Resident::byId(accid)) continue;
                Call winnerCall = callOnBehalfOf(server, accid);
                sendMail(winnerCall, "亲密榜奖励",
                         "上周你和" + server.readAccount(other)["user"]["nickname"].text() + "在" +
                             kNames[size_t(kind)] + "周榜排在第" + std::to_string(i + 1) + "名，礼物请查收！",
                         goodsIn(prizeAt(int64_t(i) + 1, week)));
            }
    }
}

// --- Relations on the profile. The partner (kPartner) has a place of its own. The player chooses the other places.

Json placesOf(LocalServer& server, const std::string& accid) {
    std::vector<Relation> relations = relationsOf(server, accid);
    const Json places = server.readAccount(accid)["relationPlaces"];
    Json list = Json::list();
    int next = 0;
    for (const Relation& relation : relations) {
        int64_t place = 0;
        if (relation.kind != kPartner)
            place = Resident::byId(accid) ? std::min(++next, kPlaces + 1) : places[relation.accid].integer(-1);
        if (place < 0 || place > kPlaces) continue;
        list.push(publicDataOf(server, relation.accid).set("location", place).set("friendType", relation.kind));
    }
    return list;
}

Json profileRelations(Call& call) {
    const std::string accid = call.params["other_accid"].text(call.accid);
    if (!call.server.hasPlayer(accid)) return refused(notFound, "该玩家不存在");
    return ok({{"list", placesOf(call.server, accid)}});
}

Json selectableRelations(Call& call) {
    Json list = Json::list();
    for (const Relation& relation : relationsOf(call.server, call.accid))
        if (relation.kind != kPartner)
            list.push(publicDataOf(call.server, relation.accid)
                          .set("friendType", relation.kind)
                          .set("guardScore", relation.value));
    return ok({{"list", list}});
}

Json setPlace(Call& call) {
    const int64_t place = call.params["location"].integer();
    const std::string accid = call.params["otherAccid"].text();
    if (place < 1 || place > kPlaces) return refused(notFound, "没有这个位置");
    if (!accid.empty()) {
        const std::optional<Relation> relation = relationWith(call, accid);
        if (!relation || relation->kind == kPartner) return refused(notFound, "这段关系已经解除了");
    }
    Json kept = Json::object();
    const Json places = call.account["relationPlaces"];
    for (const auto& [other, oldPlace] : places.members())
        if (oldPlace != place && other != accid) kept.set(other, oldPlace);
    if (!accid.empty()) kept.set(accid, place);
    call.account.set("relationPlaces", kept);
    return ok();
}

// --- What residents do while a player is online

// Some residents ask for a relation, each on other days.
void proposeRelation(Call& call, const std::string& player) {
    const int64_t now = call.server.now();
    const Resident who = Resident::byId(call.accid);
    if (who.pick("would like " + player + std::to_string(now / kDayMillis), 3) ||
        now - call.account["declined"][player].integer() < kDeclineCooldown)
        return;
    const int kind = who.pick("likes " + player, kKinds);
    if (!hasRoom(call.server, player, kind)) return;
    call.account.ensure("bag").set(rules(kind)["item"].text(), rules(kind)["num"]);
    call.params = {{"otherAccid", player}, {"friendType", kind}};
    apply(call);
}

// A random friend acts: asks for a relation, or if there is one, sends a small gift. If neither has given anything for
// long, the friend may want to end it.
void actOnRelation(Call& call) {
    constexpr int64_t kColdMillis = 14 * kDayMillis;
    // A friend with a relation is picked kRelationWeight times as often.
    constexpr int kEndsOneIn = 4, kRelationWeight = 4;
    const std::string player = pickOnlinePlayer(call);
    if (player.empty()) return;
    const int64_t now = call.server.now();
    std::vector<Resident> friendsOnline;
    for (const Json& id : call.server.readAccount(player)["follows"])
        if (const Resident one = Resident::byId(id.text()); one && one.isOnline(now))
            friendsOnline.insert(friendsOnline.end(),
                                 call.server.readAccount(player)["relations"].has(one.accid()) ? kRelationWeight : 1,
                                 one);
    if (friendsOnline.empty()) return;
    const std::string question = "moves " + std::to_string(now);
    const Resident who = friendsOnline[size_t(Resident{}.pick(question, int(friendsOnline.size())))];
    Call residentCall = callOnBehalfOf(call.server, who.accid());
    if (!followEachOther(residentCall, player)) return;
    const Json& pair = pairWith(residentCall, player);
    if (!pair.exists()) return proposeRelation(residentCall, player);
    const bool cold = now - pair["warm"].integer() > kColdMillis;
    if (!cold || who.pick(question, kEndsOneIn))
        return sendLollipopAsResident(call.server, residentCall.accid, player, 2);
    residentCall.params.set("otherAccid", player);
    askToEnd(residentCall);
}

Feature feature("relations", [](Handlers& on) {
    on.enterLists(enterPairs);
    on.residentHabit(300, actOnRelation);
    on.link("my_relationship", myRelations);
    on.link("can_engage_list", candidates);
    on.link("establish_relation_popup", offers);
    on.link("apply_establish_relation", apply);
    on.link("relation_request_list", [](Call& call) {
        return ok({{"list", requestRows(call, call.params["type"].integer())}});
    });
    on.link("handle_establish_apply", answerRequest);
    on.link("relieve_establish_relation", askToEnd);
    on.link("handle_relieve_apply", answerEnd);
    on.link("force_relieve_config", [](Call&) { return ok({{"diamonds", Economy::amount("relations.endAtOnce")}}); });
    on.link("force_relieve", endAtOnce);
    on.link("achievement_task_list", achievements);
    on.link("achievement_task_reward", claim);
    on.link("social_contact_rank", board);
    on.link("ucenter_friends", profileRelations);
    on.link("ucenter_friend_select", selectableRelations);
    on.link("ucenter_set_location", setPlace);
    on.periodEnd([](Call& call) {
        declineWithoutRoom(call.server, call.accid);
        expireRequests(call);
    });
    on.sharedPeriodEnd("relations", "week", Period::week, closeWeek);
    on.hall("friendRelationApplyTips", hasRequests);
    on.hall("socialAchievementTips", hasReward);
    on.activityTips("friendRelationApplyTips", hasRequests);
    on.activityTips("socialAchievementTips", hasReward);
});
}  // namespace

std::string closestRelation(LocalServer& server, const std::string& accid, int kind) {
    for (const Relation& relation : relationsOf(server, accid))
        if (relation.kind == kind) return relation.accid;
    return "";
}

void addCloseness(Call& call, const std::string& accid, int64_t value) {
    closeSharedPeriods(call.server);  // before this replaces the last week's value
    if (!pairWith(call, accid).exists()) return;
    const int64_t now = call.server.now(), number = periodAt(Period::week, now),
                  total = closeness(call.server, call.accid, accid);
    forBoth(call.server, call.accid, accid, [&](Json& pair) {
        const int64_t weekValue = pair["week"][0].integer(-1) == number ? pair["week"][1].integer() : 0;
        pair.set("warm", now)
            .set("value", total)
            .set("week", Json::list({number, Whole::clampedSum(weekValue, value)}));
    });
}
