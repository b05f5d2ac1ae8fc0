// Relations of four kinds: one player asks for one, the other accepts. Gifts bring two players closer, level by level, and
// each level that is reached pays once. The best pairs of a week get gifts.
//
// The shared record "relations" holds every pair once, by both ids, and what was asked for and not answered yet. How close
// two players are is what they guard each other by (gifts.cpp). Some residents have been together from the start.

#include "server/features/Relations.h"

#include <algorithm>
#include <array>
#include <optional>

#include "server/Economy.h"
#include "server/features/Activities.h"
#include "server/features/Chat.h"
#include "server/features/Gifts.h"
#include "server/features/Letters.h"
#include "server/features/Mail.h"
#include "server/features/UserInfo.h"
#include "server/Pages.h"
#include "server/World.h"

namespace {
constexpr int kKinds = 4, kDearest = 0, kPlaces = 10;
constexpr std::array kNames{"拍档", "闺蜜", "死党", "挚友"};
enum Answer { yes = 1, no };
enum Asked { toBegin = 1, toEnd };
enum Refusal { tooPoor = 402, nobody = 404, notAsked, full, already, changed, notYet };
constexpr int64_t kDay = 24 * 3600'000LL;

struct Relation {
    std::string accid;  // the other one
    int kind = 0;
    int64_t value = 0;    // how close the two are
    std::string leaving;  // who wants to end it
};

std::string pairOf(const std::string& a, const std::string& b) { return std::min(a, b) + " " + std::max(a, b); }
std::string otherOf(const Json& pair, const std::string& accid) {  // "": it is not theirs
    const std::string one = pair["one"].text(), other = pair["other"].text();
    return one == accid ? other : other == accid ? one : "";
}
Json& pairs(LocalServer& server) { return server.shared("relations").put("pairs"); }
Json& requests(LocalServer& server) {
    Json& list = server.shared("relations").put("requests");
    if (!list.isList()) list = Json::list();
    return list;
}

// --- Residents who have been together from the start: half of them, for each kind with somebody else

Resident born(const Resident& who, int kind) {
    constexpr int kSums[kKinds] = {31, 77, 143, 201};
    const int other = (kSums[kind] - who.number + 2 * kResidents - 1) % kResidents + 1;
    return {other != who.number && (std::min(other, who.number) + kind) % 2 == 0 ? other : 0};
}
// `intimacy`: what the two have on that board, which has a value for everybody.
int64_t bornValue(int64_t intimacy, int64_t others) { return (intimacy + others) / 2; }

// --- What there is

int64_t closeness(LocalServer& server, const std::string& a, const std::string& b) {
    const int64_t given = server.record(a)["guards"][b].integer() + server.record(b)["guards"][a].integer();
    const Resident one = Resident::byId(a), other = Resident::byId(b);
    if (!one || !other) return given;
    for (int kind = 0; kind < kKinds; ++kind)
        if (born(one, kind).number == other.number)
            return given + bornValue(one.standing("intimacy"), other.standing("intimacy"));
    return given;
}

// The closest first.
std::vector<Relation> relationsOf(LocalServer& server, const std::string& accid) {
    std::vector<Relation> all;
    const Json known = pairs(server);
    for (const Json& pair : known)
        if (const std::string other = otherOf(pair, accid); !other.empty())
            all.push_back(
                {other, int(pair["kind"].integer()), closeness(server, accid, other), pair["leaving"].text()});
    if (const Resident who = Resident::byId(accid))
        for (int kind = 0; kind < kKinds; ++kind)
            if (const Resident other = born(who, kind))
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
    return call.account["follows"].holds(accid) && call.server.record(accid)["follows"].holds(call.accid);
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
                      .set("skinId", call.server.record(one.accid)["skins"]["worn"].integer(1))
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
    std::vector<std::pair<int64_t, Json>> rows;
    for (const Json& id : call.account["follows"]) {
        const std::string accid = id.text();
        if (!friends(call, accid) || relationWith(call, accid)) continue;
        const int64_t value = closeness(call.server, call.accid, accid);
        const Json* asked = requests(call.server).find("key", call.accid + " " + accid);
        rows.emplace_back(value, cardOf(call.server, accid)
                                     .set("guardScore", value)
                                     .set("isApply", int(asked != nullptr))
                                     .set("applyFriendType", asked ? (*asked)["kind"].integer() : 0));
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
void thinkOver(Call& call, const std::string& accid, const char* link, int likes, int of) {
    const Resident who = Resident::byId(accid);
    const std::string question = link + call.accid + std::to_string(call.server.now() / kDay);
    const bool agrees = who.pick(question, of) < likes;
    call.server.act(accid, 12 + who.pick("thinks " + question, 40), link,
                    {{"otherAccid", call.accid}, {"type", agrees ? yes : no}});
}

Json apply(Call& call) {
    const std::string accid = call.params["otherAccid"].text();
    const int64_t kind = call.params["friendType"].integer(-1);
    if (kind < 0 || kind >= kKinds || accid == call.accid || !call.server.knows(accid))
        return refused(nobody, "该玩家不存在");
    if (!friends(call, accid)) return refused(nobody, "互相关注后才能申请哦");
    if (relationWith(call, accid)) return refused(already, "你们已经是亲密关系啦");
    if (requests(call.server).find("key", call.accid + " " + accid))
        return refused(already, "已经申请过啦，等等对方的回答");
    if (requests(call.server).find("key", accid + " " + call.accid))
        return refused(already, "对方也向你申请了，快去看看");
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
    requests(call.server)
        .push({{"key", call.accid + " " + accid},
               {"from", call.accid},
               {"to", accid},
               {"kind", kind},
               {"item", item},
               {"num", num}});
    thinkOver(call, accid, "handle_establish_apply", 3, 4);
    return ok({{"costGold", price.gold}, {"costDiamonds", price.diamonds}});
}

// Whoever asked gets the token back, by mail, since they may be anywhere.
void giveBack(LocalServer& server, const Json& request) {
    const std::string from = request["from"].text(), to = request["to"].text();
    if (Resident::byId(from)) return void(server.account(from).put("declined").set(to, server.now()));
    Call theirs = callOf(server, from);
    sendMail(theirs, "信物退回", server.record(to)["user"]["nickname"].text() + "暂时没有答应，信物先还给你。",
             {.props = {{int(request["item"].integer()), request["num"].integer()}}});
}

// What this player has asked for, or was asked, and neither can accept any more.
void giveBackWithoutRoom(LocalServer& server, const std::string& accid) {
    Json& all = requests(server);
    for (int i = int(all.size()) - 1; i >= 0; --i) {
        const Json request = all[i];
        const std::string from = request["from"].text(), to = request["to"].text();
        const int kind = int(request["kind"].integer());
        if ((from != accid && to != accid) || (hasRoom(server, from, kind) && hasRoom(server, to, kind))) continue;
        all.erase(i);
        giveBack(server, request);
    }
}
const Ending hanging([](Call& call) { giveBackWithoutRoom(call.server, call.accid); });

Json answerRequest(Call& call) {
    const std::string accid = call.params["otherAccid"].text();
    const int64_t answer = call.params["type"].integer();
    Json& all = requests(call.server);
    const Json* found = all.find("key", accid + " " + call.accid);
    if (!found || (answer != yes && answer != no)) return refused(notAsked, "这个申请已经不在了");
    const Json request = *found;
    const int kind = int(request["kind"].integer());
    all.erase(found);
    if (answer == yes) {
        for (const std::string& one : {call.accid, accid}) {
            if (hasRoom(call.server, one, kind)) continue;
            giveBack(call.server, request);
            return refused(full, std::string(one == accid ? "对方的" : "你的") + kNames[size_t(kind)] + "已达上限");
        }
        pairs(call.server)
            .set(pairOf(call.accid, accid),
                 {{"one", accid}, {"other", call.accid}, {"kind", kind}, {"leaving", ""}, {"warm", call.server.now()}});
        if (Resident::byId(call.accid))
            say(call.server, call.accid, 2, kFriendsChannel,
                std::string("好呀！从今天起，我们就是") + kNames[size_t(kind)] + "啦～", accid);
        else if (!Resident::byId(accid)) {
            Call theirs = callOf(call.server, accid);
            sendMail(theirs, "亲密关系",
                     call.account["user"]["nickname"].text() + "答应啦，从今天起你们就是" + kNames[size_t(kind)] + "！",
                     {});
        }
        for (const std::string& one : {call.accid, accid}) giveBackWithoutRoom(call.server, one);
    } else {
        giveBack(call.server, request);
    }
    return ok();
}

// --- To end one

void end(Call& call, const std::string& accid) { pairs(call.server).erase(pairOf(call.accid, accid)); }

Json* pairWith(Call& call, const std::string& accid) {
    const std::string key = pairOf(call.accid, accid);
    return pairs(call.server).has(key) ? &pairs(call.server).put(key) : nullptr;
}

Json askToEnd(Call& call) {
    const std::string accid = call.params["otherAccid"].text();
    Json* pair = pairWith(call, accid);
    if (!pair) return refused(nobody, "这段关系已经解除了");
    const std::string leaving = (*pair)["leaving"].text();
    if (leaving == accid) {  // both want it
        end(call, accid);
        return ok({{"ended", true}});
    }
    if (leaving.empty()) {
        pair->set("leaving", call.accid);
        thinkOver(call, accid, "handle_relieve_apply", 2, 3);
    }
    return ok();
}

Json answerEnd(Call& call) {
    const std::string accid = call.params["otherAccid"].text();
    const int64_t answer = call.params["type"].integer();
    Json* pair = pairWith(call, accid);
    if (!pair || (*pair)["leaving"].text() != accid || (answer != yes && answer != no))
        return refused(notAsked, "这个申请已经不在了");
    if (answer == yes) end(call, accid);
    else pair->set("leaving", "").set("warm", call.server.now());
    return ok();
}

Json endAtOnce(Call& call) {
    const std::string accid = call.params["otherAccid"].text();
    const Json* pair = pairWith(call, accid);
    if (!pair || (*pair)["leaving"].text() != call.accid) return refused(notAsked, "这段关系已经有了新的变化");
    const int64_t cost = Economy::amount("relations.endAtOnce");
    if (std::string why = charge(call.account, {.diamonds = cost}); !why.empty()) return refused(tooPoor, why);
    end(call, accid);
    return ok({{"costDiamonds", cost}});
}

// --- What others ask of the player

Json asked(Call& call, int64_t type) {
    Json list = Json::list();
    if (type == toBegin) {
        const Json all = requests(call.server);
        for (const Json& request : all)
            if (request["to"].text() == call.accid) {
                const std::string from = request["from"].text();
                list.push(cardOf(call.server, from)
                              .set("guardScore", closeness(call.server, call.accid, from))
                              .set("text", std::string("想和你成为") + kNames[size_t(request["kind"].integer())]));
            }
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
Json isAsked(Call& call) { return asked(call, toBegin).size() + asked(call, toEnd).size() > 0; }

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
    call.account.put("relationSteps")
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
Json pays(Call& call) {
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

struct Row {
    int64_t value;
    std::string one, other;
};
// As it stood at that moment, the closest first.
std::vector<Row> rowsOf(LocalServer& server, int kind, Period period, int64_t at) {
    std::vector<Row> rows;
    const Json known = pairs(server);
    for (const Json& pair : known) {
        if (pair["kind"].integer() != kind) continue;
        const std::string one = pair["one"].text(), other = pair["other"].text();
        const int64_t ofWeek =
            pair["week"][0].integer(-1) == periodAt(Period::week, at) ? pair["week"][1].integer() : 0;
        rows.push_back({period == Period::week ? ofWeek : closeness(server, one, other), one, other});
    }
    const std::vector<int64_t> lived = residentsOn("intimacy", period, at);
    for (Resident who{1}; who.number <= kResidents; ++who.number)
        if (const Resident other = born(who, kind); other.number > who.number)
            rows.push_back({bornValue(lived[size_t(who.number) - 1], lived[size_t(other.number) - 1]), who.accid(),
                            other.accid()});
    std::erase_if(rows, [](const Row& row) { return row.value <= 0; });
    std::ranges::stable_sort(rows, std::ranges::greater{}, &Row::value);
    return rows;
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
    const int kind = int(call.params["relationship"].integer()) - 1;
    if (kind < 0 || kind >= kKinds) return refused(nobody, "没有这个榜单");
    const int64_t now = call.server.now(), week = periodAt(Period::week, now);
    const std::vector<Row> rows = rowsOf(call.server, kind, period, now);
    Json list = Json::list();
    const RowsOfPage page(call.params["page_num"].integer(1), kPage, int64_t(rows.size()));
    for (int64_t i = page.first; i < page.end; ++i) {
        Json both = Json::list();
        for (const std::string& accid : {rows[size_t(i)].one, rows[size_t(i)].other}) {
            Json card = cardOf(call.server, accid);
            both.push(card.set("figureurl", card["figure_url"]));
        }
        const std::string prize = period == Period::week ? prizeAt(i + 1, week) : "";
        list.push({{"rank", i + 1},
                   {"info", both},
                   {"value", rows[size_t(i)].value},
                   {"reward", prize.empty() ? Json::object() : rewardOf(prize)}});
    }
    return ok({{"rank", list}});
}

void closeWeek(LocalServer& server, int64_t end) {
    const int64_t counted = periodAt(Period::week, end);
    for (int kind = 0; kind < kKinds; ++kind) {
        const std::vector<Row> rows = rowsOf(server, kind, Period::week, end);
        for (size_t i = 0; i < rows.size() && !prizeAt(int64_t(i) + 1, counted).empty(); ++i)
            for (const auto& [accid, other] : {std::pair(rows[i].one, rows[i].other), {rows[i].other, rows[i].one}}) {
                if (Resident::byId(accid)) continue;
                Call theirs = callOf(server, accid);
                sendMail(theirs, "亲密榜奖励",
                         "上周你和" + server.record(other)["user"]["nickname"].text() + "在" + kNames[size_t(kind)] +
                             "周榜排在第" + std::to_string(i + 1) + "名，礼物请查收！",
                         goodsIn(prizeAt(int64_t(i) + 1, counted)));
            }
    }
}
const SharedEnding week("relations", "week", Period::week, closeWeek);

// --- The profile's page: the dearest has a place of their own, the friends those that the player gave them

Json placesOf(LocalServer& server, const std::string& accid) {
    std::vector<Relation> all = relationsOf(server, accid);
    const Json places = server.record(accid)["relationPlaces"];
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

Json shown(Call& call) {
    const std::string accid = call.params["other_accid"].text(call.accid);
    if (!call.server.knows(accid)) return refused(nobody, "该玩家不存在");
    return ok({{"list", placesOf(call.server, accid)}});
}

Json toShow(Call& call) {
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

// Some would like a relation, each on other days; who was declined does not ask again for a while.
void askFor(Call& call, const std::string& player) {
    constexpr int64_t kShy = 7 * kDay;
    const int64_t now = call.server.now();
    const Resident who = Resident::byId(call.accid);
    if (who.pick("would like " + player + std::to_string(now / kDay), 3) ||
        now - call.account["declined"][player].integer() < kShy)
        return;
    const int kind = who.pick("likes " + player, kKinds);
    if (!hasRoom(call.server, player, kind)) return;
    call.account.put("bag").set(rules(kind)["item"].text(), rules(kind)["num"]);
    call.params = {{"otherAccid", player}, {"friendType", kind}};
    apply(call);
}

// Whoever is close gives something small. When neither has given for long, one or another wants to leave.
void makeMove(Call& call) {
    constexpr int64_t kCold = 14 * kDay;
    constexpr int kFaithful = 4,
                  kCloser = 4;  // one of so many wants to leave; who is close thinks of the player so much more often
    const std::string player = aPlayer(call);
    if (player.empty()) return;
    const int64_t now = call.server.now();
    std::vector<Resident> there;
    for (const Json& id : call.server.record(player)["follows"])
        if (const Resident one = Resident::byId(id.text()); one && one.online(now))
            there.insert(there.end(), pairs(call.server).has(pairOf(player, one.accid())) ? kCloser : 1, one);
    if (there.empty()) return;
    const std::string question = "moves " + std::to_string(now);
    const Resident who = there[size_t(Resident{}.pick(question, int(there.size())))];
    Call theirs = callOf(call.server, who.accid());
    if (!friends(theirs, player)) return;
    const Json* pair = pairWith(theirs, player);
    if (!pair) return askFor(theirs, player);
    const bool cold = now - (*pair)["warm"].integer() > kCold;
    if (!cold || who.pick(question, kFaithful)) return bringGift(call.server, theirs.accid, player, 2);
    theirs.params.set("otherAccid", player);
    askToEnd(theirs);
}

HallPart social[] = {{"friendRelationApplyTips", isAsked}, {"socialAchievementTips", pays}};
CentreTipsPart again[] = {{"friendRelationApplyTips", isAsked}, {"socialAchievementTips", pays}};

Feature feature("relations", [](Replies& on) {
    on.habit(300, makeMove);
    on.link("my_relationship", myRelations);
    on.link("can_engage_list", candidates);
    on.link("establish_relation_popup", offers);
    on.link("apply_establish_relation", apply);
    on.link("relation_request_list", [](Call& call) {
        return ok({{"list", asked(call, call.params["type"].integer())}});
    });
    on.link("handle_establish_apply", answerRequest);
    on.link("relieve_establish_relation", askToEnd);
    on.link("handle_relieve_apply", answerEnd);
    on.link("force_relieve_config", [](Call&) { return ok({{"diamonds", Economy::amount("relations.endAtOnce")}}); });
    on.link("force_relieve", endAtOnce);
    on.link("achievement_task_list", achievements);
    on.link("achievement_task_reward", claim);
    on.link("social_contact_rank", board);
    on.link("ucenter_friends", shown);
    on.link("ucenter_friend_select", toShow);
    on.link("ucenter_set_location", setPlace);
});
}  // namespace

std::string dearestOf(LocalServer& server, const std::string& accid, int kind) {
    for (const Relation& one : relationsOf(server, accid))
        if (one.kind == kind) return one.accid;
    return "";
}

void broughtCloser(Call& call, const std::string& accid, int64_t value) {
    closeShared(call.server);  // the last week's, whose record this may replace
    Json* pair = pairWith(call, accid);
    if (!pair) return;
    const int64_t now = call.server.now(), number = periodAt(Period::week, now);
    const int64_t before = (*pair)["week"][0].integer(-1) == number ? (*pair)["week"][1].integer() : 0;
    pair->set("warm", now).set("week", Json::list({number, before + value}));
}
