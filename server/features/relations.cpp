// Relations of four kinds: one player asks for one, the other accepts. Gifts bring two players closer, level by level, and
// each level that is reached pays once. The best pairs of a week get gifts.
//
// A pair stands in both records, in `relations` under the other's id. A question waits in the record of who was asked, in
// `relationRequests`, and who asks holds the ids of those, in `relationAsked`. How close two players are is what they guard
// each other by (gifts.cpp). Some residents have been together from the start.

#include "server/features/Relations.h"

#include <algorithm>
#include <array>
#include <optional>

#include "engine/base/Whole.h"
#include "server/Bag.h"
#include "server/Economy.h"
#include "server/features/Activities.h"
#include "server/features/Chat.h"
#include "server/features/Gifts.h"
#include "server/features/Mail.h"
#include "server/features/PeriodEnds.h"
#include "server/features/UserInfo.h"
#include "server/Pages.h"
#include "server/Players.h"

namespace {
constexpr int kKinds = 4, kDearest = 0, kPlaces = 10;
constexpr std::array kNames{"拍档", "闺蜜", "死党", "挚友"};
enum Answer { yes = 1, no };
enum RequestType { toBegin = 1, toEnd };
enum RefusalCode { tooPoor = 402, nobody = 404, notAsked, full, already, changed, notYet };
constexpr int64_t kDayMillis = 24 * 3600'000LL,
                  kDeclineCooldown = 7 * kDayMillis;         // who was declined does not ask again for a while
constexpr int64_t kRequestLifetimeMillis = 14 * kDayMillis;  // until who asked takes the question back
constexpr size_t kMaxSent = 10, kMaxReceived = 50;           // open questions: own ones, and those of others
constexpr size_t kMostDeclined = 200;

struct Relation {
    std::string accid;  // the other one
    int kind = 0;
    int64_t value = 0;    // how close the two are
    std::string leaving;  // who wants to end it
};

// --- The records

// Both have the same of their relation. What `change` is given may be new.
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
    int64_t item = 0, num = 0;  // the token that came with it
    int64_t at = 0;             // earlier servers kept none
};
Request requestIn(const Json& row, const std::string& to) {
    return {row["from"].text(), to, int(row["kind"].integer()), row["item"].integer(), row["num"].integer(),
            row["at"].integer()};
}
std::vector<Request> requestsTo(LocalServer& server, const std::string& accid) {
    std::vector<Request> all;
    for (const Json& row : server.readAccount(accid)["relationRequests"]) all.push_back(requestIn(row, accid));
    return all;
}
std::optional<Request> requestOf(LocalServer& server, const std::string& from, const std::string& to) {
    for (const Json& row : server.readAccount(to)["relationRequests"])
        if (row["from"].text() == from) return requestIn(row, to);
    return {};
}
void keep(LocalServer& server, const Request& request) {
    server.account(request.to)
        .ensure("relationRequests")
        .push({{"from", request.from},
               {"kind", request.kind},
               {"item", request.item},
               {"num", request.num},
               {"at", request.at}});
    server.account(request.from).ensure("relationAsked").push(request.to);
}
void forget(LocalServer& server, const Request& request) {
    Json& asking = server.account(request.to).ensure("relationRequests");
    if (const Json* row = asking.find("from", request.from)) asking.erase(row);
    Json left = Json::list();
    for (const Json& to : server.readAccount(request.from)["relationAsked"])
        if (to.text() != request.to) left.push(to);
    server.account(request.from).set("relationAsked", left);
}

// --- Residents who have been together from the start: half of them, for each kind with somebody else

Resident initialPartner(const Resident& who, int kind) {
    constexpr int kSums[kKinds] = {31, 77, 143, 201};
    const int other = (kSums[kind] - who.number + 2 * kResidents - 1) % kResidents + 1;
    return {other != who.number && (std::min(other, who.number) + kind) % 2 == 0 ? other : 0};
}
// `intimacy`: what the two have on that board, which has a value for everybody.
int64_t initialCloseness(int64_t intimacy, int64_t others) { return (intimacy + others) / 2; }

// --- What there is

int64_t closeness(LocalServer& server, const std::string& a, const std::string& b) {
    const int64_t given = server.readAccount(a)["guards"][b].integer() + server.readAccount(b)["guards"][a].integer();
    const Resident one = Resident::byId(a), other = Resident::byId(b);
    if (!one || !other) return given;
    for (int kind = 0; kind < kKinds; ++kind)
        if (initialPartner(one, kind).number == other.number)
            return given + initialCloseness(one.allTimeScore("intimacy"), other.allTimeScore("intimacy"));
    return given;
}

// Earlier servers kept all pairs and questions in one record.
void migratePairs(LocalServer& server) {
    const Json& kept = server.sharedRecord("relations");
    if (!kept.has("pairs") && !kept.has("requests")) return;
    const Json before = kept;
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
    for (const Json& request : before["requests"]) keep(server, requestIn(request, request["to"].text()));
}

// The closest first.
std::vector<Relation> relationsOf(LocalServer& server, const std::string& accid) {
    migratePairs(server);
    std::vector<Relation> all;
    for (const auto& [other, pair] : server.readAccount(accid)["relations"].members())
        all.push_back({other, int(pair["kind"].integer()), closeness(server, accid, other), pair["leaving"].text()});
    if (const Resident who = Resident::byId(accid))
        for (int kind = 0; kind < kKinds; ++kind)
            if (const Resident other = initialPartner(who, kind))
                all.push_back({other.accid(), kind, closeness(server, accid, other.accid()), ""});
    std::ranges::stable_sort(all, std::ranges::greater{}, &Relation::value);
    return all;
}

std::optional<Relation> relationWith(Call& call, const std::string& accid) {
    for (Relation& one : relationsOf(call.server, call.accid))
        if (one.accid == accid) return one;
    return {};
}

const Json& rules(int kind) { return Economy::at("relations.kinds")[kind]; }
int64_t countOf(LocalServer& server, const std::string& accid, int kind) {
    return std::ranges::count(relationsOf(server, accid), kind, &Relation::kind);
}
bool hasRoom(LocalServer& server, const std::string& accid, int kind) {
    return countOf(server, accid, kind) < rules(kind)["most"].integer();
}
bool friends(Call& call, const std::string& accid) {
    return call.account["follows"].contains(accid) && call.server.readAccount(accid)["follows"].contains(call.accid);
}

struct Level {
    int level = 1;
    int64_t reached = 0, needed = 0;  // within the level; 0: there is none above
};
Level levelOf(int64_t value) {
    Level now;
    for (const Json& need : Economy::at("relations.levels")) {
        now.needed = need.integer();
        if (value < now.needed) return {now.level, value, now.needed};
        value -= now.needed;
        ++now.level;
    }
    return {now.level, value, 0};
}

Json myRelations(Call& call) {
    Json list = Json::list();
    for (const Relation& one : relationsOf(call.server, call.accid)) {
        const Level level = levelOf(one.value);
        list.push(cardOf(call.server, one.accid)
                      .set("skinId", call.server.readAccount(one.accid)["skins"]["worn"].integer(1))
                      .set("friendType", one.kind)
                      .set("guardScore", one.value)
                      .set("guardLevel", level.level)
                      .set("intimacy", level.reached)
                      .set("upgradeNeed", level.needed)
                      .set("state", one.leaving == call.accid ? 2 : 1));
    }
    return ok({{"list", list}});
}

// --- To begin one: friends of whom there is none yet

Json candidates(Call& call) {
    const std::vector<Relation> mine = relationsOf(call.server, call.accid);
    std::vector<std::pair<int64_t, Json>> rows;
    for (const Json& id : call.account["follows"]) {
        const std::string accid = id.text();
        const bool fan = call.server.readAccount(accid)["follows"].contains(call.accid);
        if (!fan || std::ranges::find(mine, accid, &Relation::accid) != mine.end()) continue;
        const int64_t value = closeness(call.server, call.accid, accid);
        const std::optional<Request> asked = requestOf(call.server, call.accid, accid);
        rows.emplace_back(value, cardOf(call.server, accid)
                                     .set("guardScore", value)
                                     .set("isApply", int(asked.has_value()))
                                     .set("applyFriendType", asked ? asked->kind : 0));
    }
    std::ranges::stable_sort(rows, std::ranges::greater{}, &std::pair<int64_t, Json>::first);
    Json list = Json::list();
    for (const auto& [value, row] : rows) list.push(row);
    return ok({{"list", list}});
}

// A token of each kind is given along; missing ones are paid. The player has agreed to what is told here, and to no more.
Json offers(Call& call) {
    Json list = Json::list(), told = Json::object();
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
        told.set(std::to_string(item), propCount(call.account, item));
    }
    call.account.set("tokensTold", told);
    return ok({{"list", list}});
}

// A resident takes their time, and says yes to most.
void scheduleAnswer(Call& call, const std::string& accid, const char* link, int likes, int of) {
    const Resident who = Resident::byId(accid);
    const std::string question = link + call.accid + std::to_string(call.server.now() / kDayMillis);
    const bool agrees = who.pick(question, of) < likes;
    call.server.scheduleResident(accid, 12 + who.pick("thinks " + question, 40), link,
                                 {{"otherAccid", call.accid}, {"type", agrees ? yes : no}});
}

Json apply(Call& call) {
    const std::string accid = call.params["otherAccid"].text();
    const int64_t kind = call.params["friendType"].integer(-1);
    if (kind < 0 || kind >= kKinds || accid == call.accid || !call.server.knows(accid))
        return refused(nobody, "该玩家不存在");
    if (!friends(call, accid)) return refused(nobody, "互相关注后才能申请哦");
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
        return refused(changed, "信物的数量变了，请重新打开这里");
    Goods price{.gold = (num - owned) * rule["gold"].integer(),
                .diamonds = (num - owned) * rule["diamonds"].integer(),
                .props = {{item, owned}}};
    if (std::string why = charge(call.account, price); !why.empty()) return refused(tooPoor, why);
    keep(call.server, {call.accid, accid, int(kind), item, num, call.server.now()});
    scheduleAnswer(call, accid, "handle_establish_apply", 3, 4);
    return ok({{"costGold", price.gold}, {"costDiamonds", price.diamonds}});
}

// Whoever asked gets the token back, by mail, since they may be anywhere.
void returnToken(LocalServer& server, const Request& request) {
    if (Resident::byId(request.from)) {
        Json& declined = server.account(request.from).ensure("declined");
        declined.set(request.to, server.now());
        if (declined.size() > kMostDeclined) declined.erase(std::string(declined.members()[0].first));
        return;
    }
    Call theirs = callOf(server, request.from);
    sendMail(theirs, "信物退回",
             server.readAccount(request.to)["user"]["nickname"].text() + "暂时没有答应，信物先还给你。",
             {.props = {{int(request.item), request.num}}});
}

// What this player has asked for, or was asked, and neither can accept any more.
void declineWithoutRoom(LocalServer& server, const std::string& accid) {
    migratePairs(server);
    std::vector<Request> all = requestsTo(server, accid);
    for (const Json& to : server.readAccount(accid)["relationAsked"])
        if (const std::optional<Request> own = requestOf(server, accid, to.text())) all.push_back(*own);
    for (const Request& request : all) {
        if (hasRoom(server, request.from, request.kind) && hasRoom(server, request.to, request.kind)) continue;
        forget(server, request);
        returnToken(server, request);
    }
}

// Whom this player has asked may never come back.
void expireRequests(Call& call) {
    const int64_t now = call.server.now();
    for (const Json asked = call.account["relationAsked"]; const Json& to : asked) {
        const std::optional<Request> own = requestOf(call.server, call.accid, to.text());
        if (!own) continue;
        if (own->at <= 0 || own->at > now) {  // it counts from now on
            call.server.account(own->to).ensure("relationRequests").find("from", own->from)->set("at", now);
        } else if (now - own->at >= kRequestLifetimeMillis) {
            forget(call.server, *own);
            returnToken(call.server, *own);
        }
    }
}
const OnPeriodEnd hanging([](Call& call) {
    declineWithoutRoom(call.server, call.accid);
    expireRequests(call);
});

Json answerRequest(Call& call) {
    const std::string accid = call.params["otherAccid"].text();
    const int64_t answer = call.params["type"].integer();
    migratePairs(call.server);
    const std::optional<Request> request = requestOf(call.server, accid, call.accid);
    if (!request || (answer != yes && answer != no)) return refused(notAsked, "这个申请已经不在了");
    const int kind = request->kind;
    forget(call.server, *request);
    if (answer == yes) {
        for (const std::string& one : {call.accid, accid}) {
            if (hasRoom(call.server, one, kind)) continue;
            returnToken(call.server, *request);
            return refused(full, std::string(one == accid ? "对方的" : "你的") + kNames[size_t(kind)] + "已达上限");
        }
        const int64_t value = closeness(call.server, call.accid, accid), now = call.server.now();
        forBoth(call.server, call.accid, accid, [&](Json& pair) {
            pair = {{"kind", kind}, {"value", value}, {"leaving", ""}, {"warm", now}};
        });
        if (Resident::byId(call.accid))
            sayAsResident(call.server, call.accid, 2, kFriendsChannel,
                          std::string("好呀！从今天起，我们就是") + kNames[size_t(kind)] + "啦～", accid);
        else if (!Resident::byId(accid)) {
            Call theirs = callOf(call.server, accid);
            sendMail(theirs, "亲密关系",
                     call.account["user"]["nickname"].text() + "答应啦，从今天起你们就是" + kNames[size_t(kind)] + "！",
                     {});
        }
        for (const std::string& one : {call.accid, accid}) declineWithoutRoom(call.server, one);
    } else {
        returnToken(call.server, *request);
    }
    return ok();
}

// --- To end one

// Absent: the two have none. Those of residents among themselves never end.
const Json& pairWith(Call& call, const std::string& accid) {
    migratePairs(call.server);
    return call.account["relations"][accid];
}

Json askToEnd(Call& call) {
    const std::string accid = call.params["otherAccid"].text();
    const Json& pair = pairWith(call, accid);
    if (!pair.exists()) return refused(nobody, "这段关系已经解除了");
    const std::string leaving = pair["leaving"].text();
    if (leaving == accid) {  // both want it
        endRelation(call.server, call.accid, accid);
        return ok({{"ended", true}});
    }
    if (leaving.empty()) {
        forBoth(call.server, call.accid, accid, [&](Json& one) { one.set("leaving", call.accid); });
        scheduleAnswer(call, accid, "handle_relieve_apply", 2, 3);
    }
    return ok();
}

Json answerEnd(Call& call) {
    const std::string accid = call.params["otherAccid"].text();
    const int64_t answer = call.params["type"].integer();
    const Json& pair = pairWith(call, accid);
    if (!pair.exists() || pair["leaving"].text() != accid || (answer != yes && answer != no))
        return refused(notAsked, "这个申请已经不在了");
    if (answer == yes) endRelation(call.server, call.accid, accid);
    else
        forBoth(call.server, call.accid, accid,
                [&](Json& pair) { pair.set("leaving", "").set("warm", call.server.now()); });
    return ok();
}

Json endAtOnce(Call& call) {
    const std::string accid = call.params["otherAccid"].text();
    if (pairWith(call, accid)["leaving"].text() != call.accid) return refused(notAsked, "这段关系已经有了新的变化");
    const int64_t cost = Economy::amount("relations.endAtOnce");
    if (std::string why = charge(call.account, {.diamonds = cost}); !why.empty()) return refused(tooPoor, why);
    endRelation(call.server, call.accid, accid);
    return ok({{"costDiamonds", cost}});
}

// --- What others ask of the player

Json requestRows(Call& call, int64_t type) {
    Json list = Json::list();
    if (type == toBegin) {
        migratePairs(call.server);
        for (const Request& request : requestsTo(call.server, call.accid))
            list.push(cardOf(call.server, request.from)
                          .set("guardScore", closeness(call.server, call.accid, request.from))
                          .set("text", std::string("想和你成为") + kNames[size_t(request.kind)]));
    } else {
        for (const Relation& one : relationsOf(call.server, call.accid))
            if (one.leaving == one.accid)
                list.push(cardOf(call.server, one.accid)
                              .set("guardScore", one.value)
                              .set("friendType", one.kind)
                              .set("text", "想解除这段关系"));
    }
    return list;
}
Json isAsked(Call& call) {
    migratePairs(call.server);
    return !call.account["relationRequests"].empty() ||
           std::ranges::any_of(call.account["relations"].members(),
                               [](const Json::Member& pair) { return pair.second["leaving"].text() == pair.first; });
}

// --- Achievements: for each kind one level after the other, which pays twice, once of it for an advert

struct Step {
    int number = 0;
    bool plain = false, advert = false;  // taken
    int64_t level = 0, best = 0;         // to be reached, and the player's
    bool reached() const { return best >= level; }
    bool done() const { return plain && advert; }
};
Step stepOf(Call& call, int kind) {
    const Json record = call.account["relationSteps"][std::to_string(kind)];
    Step step{int(record["step"].integer()), record["plain"].flag(), record["advert"].flag()};
    step.level = Economy::at("relations.steps")[step.number]["level"].integer();
    step.best = record["best"].integer();  // stays, whatever becomes of the relation
    for (const Relation& one : relationsOf(call.server, call.accid))
        if (one.kind == kind) step.best = std::max<int64_t>(step.best, levelOf(one.value).level);
    return step;
}
void keep(Call& call, int kind, const Step& step) {
    call.account.ensure("relationSteps")
        .set(std::to_string(kind),
             {{"step", step.number}, {"plain", step.plain}, {"advert", step.advert}, {"best", step.best}});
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
        keep(call, kind, step);
        const Json& rule = Economy::at("relations.steps")[step.number];
        list.push({{"lv", step.level},
                   {"status", step.done()      ? 1
                              : step.reached() ? 2
                                               : 0},
                   {"commonGet", int(step.plain)},
                   {"adGet", int(step.advert)},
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
    const bool advert = call.params["type"].integer() == 1;
    for (int kind = 0; kind < kKinds; ++kind) {
        Step step = stepOf(call, kind);
        if (keyOf(kind, step) != call.params["taskKey"].text()) continue;
        if (!step.reached()) return refused(notYet, "还没有达到这个等级");
        bool& taken = advert ? step.advert : step.plain;
        if (taken) return refused(already, "奖励已经领取过了");
        taken = true;
        const Json& steps = Economy::at("relations.steps");
        const Goods won = goodsIn(steps[step.number][advert ? "advert" : "plain"].text());
        if (step.done() && step.number + 1 < int(steps.size())) step = {.number = step.number + 1, .best = step.best};
        keep(call, kind, step);
        return ok(reward(call, won));
    }
    return refused(already, "奖励已经领取过了");
}

// --- The board: pairs of each kind, by what came in the week or ever. The first places of a week are paid in gifts

// A list for each kind, of each week and of all time, that the server keeps. On it stands the one of the two with the
// smaller id, and the value says by its rest which of their relations it is. Residents of old have the last number.
constexpr int64_t kPackFactor = 16, kInitialPair = kPackFactor - 1, kMostValue = INT64_MAX / kPackFactor - 1;

std::string listNameOf(int64_t kind, Period period, int64_t week) {
    return "relations " + std::to_string(kind) + (period == Period::week ? " " + std::to_string(week) : "");
}
int64_t packedValue(int64_t value, int64_t which) {
    return std::clamp<int64_t>(value, 0, kMostValue) * kPackFactor + which;
}

void enter(const Json& account, const EnterList& enter) {
    int64_t which = 0;
    for (const auto& [other, pair] : account["relations"].members()) {
        const int64_t place = which++, kind = pair["kind"].integer();
        if (other < account["accid"].text() || place >= kInitialPair) continue;
        if (const int64_t value = pair["value"].integer(); value > 0)
            enter(listNameOf(kind, Period::all, 0), packedValue(value, place));
        if (const Json& week = pair["week"]; week[1].integer() > 0)
            enter(listNameOf(kind, Period::week, week[0].integer()), packedValue(week[1].integer(), place));
    }
}

// As it stood at that moment, the closest first.
Standings pairsOn(LocalServer& server, int kind, Period period, int64_t at) {
    migratePairs(server);
    std::vector<Standing> residents;
    const std::vector<int64_t> lived = simulatedScores("intimacy", period, at);
    for (Resident who{1}; who.number <= kResidents; ++who.number)
        if (const Resident other = initialPartner(who, kind); other.number > who.number)
            if (const int64_t value = initialCloseness(lived[size_t(who.number) - 1], lived[size_t(other.number) - 1]);
                value > 0)
                residents.push_back({who.accid(), packedValue(value, kInitialPair)});
    return {server, listNameOf(kind, period, periodAt(Period::week, at)), std::move(residents)};
}

struct Row {
    int64_t value;
    std::string one, other;
};
Row rowOf(LocalServer& server, int kind, const Standing& standing) {
    const auto& [accid, value] = standing;
    const int64_t which = value % kPackFactor;
    return {value / kPackFactor, accid,
            which == kInitialPair ? initialPartner(Resident::byId(accid), kind).accid()
                                  : server.readAccount(accid)["relations"].members()[size_t(which)].first};
}

// "": none. Some prizes take turns, week by week.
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
    const int64_t asked = call.params["relationship"].integer();
    if (asked < 1 || asked > kKinds) return refused(nobody, "没有这个榜单");
    const int kind = int(asked) - 1;
    const int64_t now = call.server.now(), week = periodAt(Period::week, now);
    const Standings all = pairsOn(call.server, kind, period, now);
    Json list = Json::list();
    const RowsOfPage page(call.params["page_num"].integer(1), kPage, all.size());
    for (int64_t i = page.first; i < page.end; ++i) {
        const Row row = rowOf(call.server, kind, all[i]);
        Json both = Json::list();
        for (const std::string& accid : {row.one, row.other}) {
            Json card = cardOf(call.server, accid);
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
    const int64_t counted = periodAt(Period::week, end);
    for (int kind = 0; kind < kKinds; ++kind) {
        const Standings all = pairsOn(server, kind, Period::week, end);
        std::vector<Row> best;  // the letters change records, and with them perhaps the lists
        while (int64_t(best.size()) < all.size() && !prizeAt(int64_t(best.size()) + 1, counted).empty())
            best.push_back(rowOf(server, kind, all[int64_t(best.size())]));
        for (size_t i = 0; i < best.size(); ++i)
            for (const auto& [accid, other] : {std::pair(best[i].one, best[i].other), {best[i].other, best[i].one}}) {
                if (Resident::byId(accid)) continue;
                Call theirs = callOf(server, accid);
                sendMail(theirs, "亲密榜奖励",
                         "上周你和" + server.readAccount(other)["user"]["nickname"].text() + "在" +
                             kNames[size_t(kind)] + "周榜排在第" + std::to_string(i + 1) + "名，礼物请查收！",
                         goodsIn(prizeAt(int64_t(i) + 1, counted)));
            }
    }
}
const OnSharedPeriodEnd week("relations", "week", Period::week, closeWeek);

// --- The profile's page: the dearest has a place of their own, the friends those that the player gave them

Json placesOf(LocalServer& server, const std::string& accid) {
    std::vector<Relation> all = relationsOf(server, accid);
    const Json places = server.readAccount(accid)["relationPlaces"];
    Json list = Json::list();
    int next = 0;
    for (const Relation& one : all) {
        int64_t place = 0;
        if (one.kind != kDearest)
            place = Resident::byId(accid) ? std::min(++next, kPlaces + 1) : places[one.accid].integer(-1);
        if (place < 0 || place > kPlaces) continue;
        list.push(cardOf(server, one.accid).set("location", place).set("friendType", one.kind));
    }
    return list;
}

Json profileRelations(Call& call) {
    const std::string accid = call.params["other_accid"].text(call.accid);
    if (!call.server.knows(accid)) return refused(nobody, "该玩家不存在");
    return ok({{"list", placesOf(call.server, accid)}});
}

Json selectableRelations(Call& call) {
    Json list = Json::list();
    for (const Relation& one : relationsOf(call.server, call.accid))
        if (one.kind != kDearest)
            list.push(cardOf(call.server, one.accid).set("friendType", one.kind).set("guardScore", one.value));
    return ok({{"list", list}});
}

Json setPlace(Call& call) {
    const int64_t place = call.params["location"].integer();
    const std::string accid = call.params["otherAccid"].text();
    if (place < 1 || place > kPlaces) return refused(nobody, "没有这个位置");
    if (!accid.empty()) {
        const std::optional<Relation> relation = relationWith(call, accid);
        if (!relation || relation->kind == kDearest) return refused(nobody, "这段关系已经解除了");
    }
    Json kept = Json::object();
    const Json places = call.account["relationPlaces"];
    for (const auto& [other, old] : places.members())
        if (old != place && other != accid) kept.set(other, old);
    if (!accid.empty()) kept.set(accid, place);
    call.account.set("relationPlaces", kept);
    return ok();
}

// --- What friends who live here do by themselves, while the player is there

// Some would like a relation, each on other days.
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

// Whoever is close gives something small. When neither has given for long, one or another wants to leave.
void actOnRelation(Call& call) {
    constexpr int64_t kCold = 14 * kDayMillis;
    constexpr int kFaithful = 4,
                  kCloser = 4;  // one of so many wants to leave; who is close thinks of the player so much more often
    const std::string player = pickOnlinePlayer(call);
    if (player.empty()) return;
    const int64_t now = call.server.now();
    std::vector<Resident> there;
    for (const Json& id : call.server.readAccount(player)["follows"])
        if (const Resident one = Resident::byId(id.text()); one && one.isOnline(now))
            there.insert(there.end(), call.server.readAccount(player)["relations"].has(one.accid()) ? kCloser : 1, one);
    if (there.empty()) return;
    const std::string question = "moves " + std::to_string(now);
    const Resident who = there[size_t(Resident{}.pick(question, int(there.size())))];
    Call theirs = callOf(call.server, who.accid());
    if (!friends(theirs, player)) return;
    const Json& pair = pairWith(theirs, player);
    if (!pair.exists()) return proposeRelation(theirs, player);
    const bool cold = now - pair["warm"].integer() > kCold;
    if (!cold || who.pick(question, kFaithful)) return sendLollipopAsResident(call.server, theirs.accid, player, 2);
    theirs.params.set("otherAccid", player);
    askToEnd(theirs);
}

HallPart social[] = {{"friendRelationApplyTips", isAsked}, {"socialAchievementTips", hasReward}};
CentreRedDotsPart again[] = {{"friendRelationApplyTips", isAsked}, {"socialAchievementTips", hasReward}};

Feature feature("relations", [](Handlers& on) {
    on.enterLists(enter);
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
});
}  // namespace

std::string dearestOf(LocalServer& server, const std::string& accid, int kind) {
    for (const Relation& one : relationsOf(server, accid))
        if (one.kind == kind) return one.accid;
    return "";
}

void addCloseness(Call& call, const std::string& accid, int64_t value) {
    closeSharedPeriods(call.server);  // the last week's, whose value this may replace
    if (!pairWith(call, accid).exists()) return;
    const int64_t now = call.server.now(), number = periodAt(Period::week, now),
                  all = closeness(call.server, call.accid, accid);
    forBoth(call.server, call.accid, accid, [&](Json& pair) {
        const int64_t before = pair["week"][0].integer(-1) == number ? pair["week"][1].integer() : 0;
        pair.set("warm", now).set("value", all).set("week", Json::list({number, Whole::clampedSum(before, value)}));
    });
}
