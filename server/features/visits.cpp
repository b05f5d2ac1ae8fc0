/*
 * Records who looked at a player's page and who guarded them, and answers the requests that show
 * this. `noteVisit` and `noteGuard` write to the other player's account: an entry at the front of
 * a list, and a count of news that stays until the game clears it. The numbers of visits move on
 * to a new day only when a visit is noted, so `visitors` has to allow for the days since then.
 * Residents bring life to this by visiting players who are online.
 */
#include "server/features/Visits.h"

#include "native/Messages.h"
#include "server/features/Gifts.h"
#include "server/features/History.h"
#include "server/features/Tiers.h"
#include "server/Players.h"
#include "server/Residents.h"

namespace {
constexpr int kNoSuchPlayer = 404;
// Holds for the visitors and the guards separately.
constexpr size_t kMaxEntries = 50;
constexpr int64_t kSameVisitMillis = 60000;  // another look within this time is no new visit
// `latest` puts the count in front, as in 3次新来访. A new kind of news needs its text at the place of
// its number.
constexpr const char* kNewsTexts[] = {"", "次新来访", "次新守护", "份新礼物"};  // by `News`

// Adds an entry to the front of a list and drops the oldest ones.
void addEntry(Json& list, const std::string& accid, int64_t now) {
    // Builds the list anew with the latest entry first. Once there are 50 entries, the last and
    // oldest one finds no room. Someone who comes again later gets a second entry.
    Json longer = Json::list({{{"accid", accid}, {"time", now}}});
    for (const Json& entry : list)
        if (longer.size() < kMaxEntries) longer.push(entry);
    list = std::move(longer);
}

Json visitorRows(Call& call, const Json& entries) {
    Json list = Json::list();
    for (const Json& entry : entries) {
        const std::string accid = entry["accid"].text();
        // For the player's own entry, the account that the call already holds is used instead of
        // being read again.
        const Json& account = accid == call.accid ? call.account : call.server.readAccount(accid);
        const Json tier = tierOf(call.server, accid);
        // Names, tiers and places are looked up now, as the entries hold only an id and a time.
        // The time becomes whole seconds, 90500 ms giving 90, and never less than 0.
        list.push(publicDataOf(call.server, accid)
                      .set("location", account["user"]["location"])
                      .set("danId", tier["id"])
                      .set("danStar", tier["star"])
                      .set("pastTimes", std::max<int64_t>(0, (call.server.now() - entry["time"].integer()) / 1000))
                      .set("is_light", int(hasLitHeart(call, accid))));
    }
    return list;
}

// Returns the player's own account if the request names nobody, and null for an unknown id, which
// the callers must check.
const Json* requestedAccount(Call& call) {
    const std::string accid = call.params["_accid"].text(call.accid);
    if (accid == call.accid) return &call.account;
    return call.server.hasPlayer(accid) ? &call.server.readAccount(accid) : nullptr;
}

Json visitors(Call& call) {
    const Json* account = requestedAccount(call);
    if (!account) return refused(kNoSuchPlayer, "该玩家不存在");
    const Json& visits = (*account)["visits"];
    const int64_t since = gameDay(call.server.now()) - visits["day"].integer();  // days since the last visit
    // `today` in the record means the day of the last visit. If that was yesterday with 4 visits,
    // the reply says 0 for today and 4 for yesterday. After a longer gap both are 0.
    int64_t today = 0, yesterday = 0;
    if (since == 0) {
        today = visits["today"].integer();
        yesterday = visits["yesterday"].integer();
    } else if (since == 1) {
        yesterday = visits["today"].integer();
    }
    return ok({{"todayTimes", today},
               {"yesterdayTimes", yesterday},
               {"totalTimes", visits["total"].integer()},
               {"list", visitorRows(call, visits["list"])}});
}

Json guards(Call& call) {
    const Json* account = requestedAccount(call);
    return account ? ok({{"list", visitorRows(call, (*account)["guardedBy"])}})
                   : refused(kNoSuchPlayer, "该玩家不存在");
}

Json latest(Call& call) {
    Json news = Json::list();
    // The keys are the numbers of `News` as text, written by `addNews`. Reading leaves the counts
    // in place, and only `clear_news` removes them.
    for (const auto& [type, count] : call.account["news"].members())
        if (count.integer() > 0)
            news.push(
                {{"type", std::atoi(type.c_str())}, {"text", count.text() + kNewsTexts[std::atoi(type.c_str())]}});
    return ok({{"news", news}});
}

// Nobody visits new players during their first matches, when the hall shows them one new thing after each match.
bool canBeVisited(const Json& account) {
    constexpr int kFirstMatches = 5;
    return account["locks"].empty() || matchCountOf(account) >= kFirstMatches;
}

// A resident visits a random player who is online. Some also light the player's heart or leave a gift.
void visitPlayer(Call& call) {
    std::vector<std::string> players = call.server.connectedPlayers();
    std::erase_if(players, [&](const std::string& id) { return !canBeVisited(call.server.readAccount(id)); });
    if (players.empty()) return;
    const Resident who = Resident::byId(call.accid);
    // The time is part of each key below, so that a resident's choices aren't tied to its id
    // alone.
    const std::string now = std::to_string(call.server.now());
    const std::string host = players[size_t(who.pick("visits " + now, int(players.size())))];
    call.server.scheduleResident(call.accid, 1, "centIndex", {{"_accid", host}});
    // The guard and the gift are picked separately, so one visit can bring both, one of them or
    // neither.
    if (who.pick("guards " + now, 3) == 0)
        call.server.scheduleResident(call.accid, 5, "spot_guard", {{"_accid", host}});
    if (who.pick("gives " + now, 5) == 0) sendLollipopAsResident(call.server, call.accid, host, 8);
}

Feature visits("visits", [](Handlers& on) {
    on.residentHabit(400, visitPlayer);
    on.link("visitor_record", visitors);
    on.link("guard_record", guards);
    on.link("latest_news", latest);
    // Erases the count of one kind, and the others stay.
    on.link("clear_news", [](Call& call) {
        call.account.ensure("news").erase(call.params["type"].text());
        return ok();
    });
});
}  // namespace

void noteVisit(Call& call, const std::string& accid) {
    // Looking at one's own page doesn't count, and neither do visits to residents.
    if (accid == call.accid || Resident::byId(accid)) return;
    Json& account = call.server.account(accid);
    Json& visits = account.ensure("visits");
    const int64_t now = call.server.now(), today = gameDay(now), since = today - visits["day"].integer();
    // A second look within a minute returns before anything is written, so the numbers, the list
    // and the news all stay as they are.
    for (const Json& visit : visits["list"])
        if (visit["accid"].text() == call.accid &&
            cooldownEnd(visit["time"].integer() + kSameVisitMillis, now, kSameVisitMillis) > now)
            return;
    // The old count must be saved as yesterday's before it is set to 0. It counts only if the last
    // visit was exactly one day ago. After three days without visits, yesterday's number is 0.
    if (since != 0)
        visits.set("yesterday", since == 1 ? visits["today"].integer() : 0).set("today", 0).set("day", today);
    visits.addTo("today", 1).addTo("total", 1);
    addEntry(visits.ensure("list"), call.accid, now);
    addNews(account, News::visit);
}

// Changes only the account that the caller passes in. Unlike visits, guards have no waiting time
// here.
void noteGuard(Call& call, Json& receiver) {
    addEntry(receiver.ensure("guardedBy"), call.accid, call.server.now());
    addNews(receiver, News::guard);
}

void addNews(Json& account, News news) { account.ensure("news").addTo(std::to_string(int(news)), 1); }
