#include "server/features/Visits.h"

#include "native/Messages.h"
#include "server/features/Gifts.h"
#include "server/features/History.h"
#include "server/features/Tiers.h"
#include "server/Residents.h"
#include "server/World.h"

namespace {
constexpr int kNobody = 404;
constexpr size_t kKept = 50;
constexpr int64_t kSameVisit = 60000;  // milliseconds in which looking again is no new visit
constexpr const char* kNews[] = {"", "次新来访", "次新守护", "份新礼物"};

// The latest first.
void note(Json& list, const std::string& accid, int64_t now) {
    Json longer = Json::list({{{"accid", accid}, {"time", now}}});
    for (const Json& one : list)
        if (longer.size() < kKept) longer.push(one);
    list = std::move(longer);
}

Json listed(Call& call, const Json& kept) {
    Json list = Json::list();
    for (const Json& one : kept) {
        const std::string accid = one["accid"].text();
        const Json& account = accid == call.accid ? call.account : call.server.record(accid);
        const Json tier = tierOf(call.server, accid);
        list.push(cardOf(call.server, accid)
                      .set("location", account["user"]["location"])
                      .set("danId", tier["id"])
                      .set("danStar", tier["star"])
                      .set("pastTimes", std::max<int64_t>(0, (call.server.now() - one["time"].integer()) / 1000))
                      .set("is_light", int(hasLit(call, accid))));
    }
    return list;
}

const Json* asked(Call& call) {
    const std::string accid = call.params["_accid"].text(call.accid);
    if (accid == call.accid) return &call.account;
    return call.server.knows(accid) ? &call.server.record(accid) : nullptr;
}

Json visitors(Call& call) {
    const Json* account = asked(call);
    if (!account) return refused(kNobody, "该玩家不存在");
    const Json& visits = (*account)["visits"];
    const int64_t since = gameDay(call.server.now()) - visits["day"].integer();  // days since the last one
    return ok({{"todayTimes", since == 0 ? visits["today"].integer() : 0},
               {"yesterdayTimes", since == 0   ? visits["yesterday"].integer()
                                  : since == 1 ? visits["today"].integer()
                                               : 0},
               {"totalTimes", visits["total"].integer()},
               {"list", listed(call, visits["list"])}});
}

Json guards(Call& call) {
    const Json* account = asked(call);
    return account ? ok({{"list", listed(call, (*account)["guardedBy"])}}) : refused(kNobody, "该玩家不存在");
}

Json latest(Call& call) {
    Json news = Json::list();
    for (const auto& [type, count] : call.account["news"].members())
        if (count.integer() > 0)
            news.push({{"type", std::atoi(type.c_str())}, {"text", count.text() + kNews[std::atoi(type.c_str())]}});
    return ok({{"news", news}});
}

// Beginners have their first matches to themselves: the hall shows them one new thing a match.
bool isKnown(const Json& account) {
    constexpr int kFirstMatches = 5;
    return account["locks"].empty() || matchesOf(account) >= kFirstMatches;
}

// A resident who is online looks at a player who is, too; some light the heart there, or leave a gift.
void dropIn(Call& call) {
    std::vector<std::string> there = call.server.here();
    std::erase_if(there, [&](const std::string& id) { return !isKnown(call.server.record(id)); });
    if (there.empty()) return;
    const Resident who = Resident::byId(call.accid);
    const std::string now = std::to_string(call.server.now());
    const std::string host = there[size_t(who.pick("visits " + now, int(there.size())))];
    call.server.act(call.accid, 1, "centIndex", {{"_accid", host}});
    if (who.pick("guards " + now, 3) == 0) call.server.act(call.accid, 5, "spot_guard", {{"_accid", host}});
    if (who.pick("gives " + now, 5) == 0) bringGift(call.server, call.accid, host, 8);
}

Feature visits("visits", [](Replies& on) {
    on.habit(400, dropIn);
    on.link("visitor_record", visitors);
    on.link("guard_record", guards);
    on.link("latest_news", latest);
    on.link("clear_news", [](Call& call) {
        call.account.put("news").erase(call.params["type"].text());
        return ok();
    });
});
}  // namespace

void noteVisit(Call& call, const std::string& accid) {
    if (accid == call.accid || Resident::byId(accid)) return;
    Json& account = call.server.account(accid);
    Json& visits = account.put("visits");
    const int64_t now = call.server.now(), today = gameDay(now), since = today - visits["day"].integer();
    for (const Json& one : visits["list"])
        if (one["accid"].text() == call.accid && pauseEnd(one["time"].integer() + kSameVisit, now, kSameVisit) > now)
            return;
    if (since != 0)
        visits.set("yesterday", since == 1 ? visits["today"].integer() : 0).set("today", 0).set("day", today);
    visits.add("today", 1).add("total", 1);
    note(visits.put("list"), call.accid, now);
    tellNews(account, News::visit);
}

void noteGuard(Call& call, Json& receiver) {
    note(receiver.put("guardedBy"), call.accid, call.server.now());
    tellNews(receiver, News::guard);
}

void tellNews(Json& account, News news) { account.put("news").add(std::to_string(int(news)), 1); }
