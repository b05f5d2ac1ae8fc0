// What a player has done in the matches of each mode, as the profile's hall of honours tells it.

#include "server/features/Honours.h"

#include <algorithm>

#include "server/Accounts.h"
#include "server/features/History.h"
#include "server/features/Matches.h"
#include "server/features/Tiers.h"
#include "server/features/UserInfo.h"
#include "server/Tables.h"
#include "server/World.h"

namespace {
constexpr int kNobody = 404;
constexpr int64_t kMinute = 60;
constexpr size_t kSeasonsKept = 20;

// The two modes with seasons.
struct RoomMode {
    const char* name;   // of its record in an account's `honours`
    const char* board;  // on which its stars count
    Json (*tierAt)(int64_t stars);
    int (*season)(int64_t now);
};
constexpr RoomMode kTeams{"team", "teamStars", tierOf, rankedSeason},
    kBlackHole{"hole", "blackHole", holeTierOf, holeSeason};

// `honours` of an account has a record a mode.
Json& best(Json& record, const char* field, int64_t value) {
    return record.set(field, std::max(record[field].integer(), value));
}

// As the server's own field tells it (Matches.h).
void addRoomMatch(Call& call, Json& record, const Json& tier) {
    const Json& match = call.params;
    const int64_t kills = match["kill"].integer();
    record.add("played", 1).add("kills", kills).add("mvp", match["mvp"].flag());
    best(record, "tier", tier["id"].integer());
    best(record, "mostKills", kills);
    best(record, "longest", match["len"].integer());
    best(record, "heaviest", match["weight"].integer());
    for (const Json& title : match["titles"]) record.put("titles").add(title.text(), 1);
}

OnMatch settled([](Call& call, const Played& match) {
    Json& honours = call.account.put("honours");
    const int64_t now = call.server.now();
    if (match.mode == arena::endless) {
        honours.put("endless").add("first", match.place == 1).add("third", match.place == 3);
        if (match.credible) score(call.account, "endlessKills", match.kills, now);
    } else if (match.mode == arena::survival) {
        honours.put("survival").add("twenty", match.seconds > 20 * kMinute).add("ten", match.seconds > 10 * kMinute);
        if (match.credible) score(call.account, "survivalKills", match.kills, now);
    } else if (match.mode == arena::team) {
        addRoomMatch(call, honours.put("team"), tierOf(call.server, call.accid));
    } else if (match.mode == arena::devour) {
        addRoomMatch(call, honours.put("hole"), holeTierOf(call.server, call.accid));
    }
});

Json earned(const Json& record) {
    Json list = Json::list();
    for (const auto& [title, count] : record["titles"].members())
        list.push({{"id", std::atoi(title.c_str())}, {"num", count}});
    return list;
}

// Returns a resident's last two seasons as noteSeason writes them for a player. They follow from the board.
Json seasonsOf(const Resident& who, const RoomMode& mode, int64_t now) {
    Json record = Json::object();
    const int running = mode.season(now);
    for (int season = std::max(1, running - 2); season < running; ++season) {
        const std::vector<int64_t> all = residentsOn(mode.board, Period::all, seasonEnd(now, running - season));
        const int64_t stars = all[size_t(who.number) - 1],
                      better = std::ranges::count_if(all, [stars](int64_t one) { return one > stars; });
        noteSeason(record, mode.name, mode.tierAt(stars).set("rank", better + 1), season);
    }
    return record["honours"][mode.name];
}

// Each with the fields that its page reads.
Json ladder(Call& call, const Json& account, const RoomMode& mode) {
    const std::string accid = account["accid"].text();
    const Resident who = Resident::byId(accid);
    const Json& record = account["honours"][mode.name];
    const Json past = who ? seasonsOf(who, mode, call.server.now()) : record;
    const Json tier = mode.tierAt(scoreOf(call.server, accid, mode.board));
    const int64_t now = tier["id"].integer(), mvp = record["mvp"].integer();
    return {{"matchInfo",
             {{"id", now},
              {"icon", tier["icon"]},
              {"name", tier["name"]},
              {"totalPlay", record["played"].integer()},
              {"totalMvp", mvp},
              {"totalMVP", mvp},
              {"totalKill", record["kills"].integer()},
              {"maxLen", record["longest"].integer()},
              {"maxWeight", record["heaviest"].integer()},
              {"maxKill", record["mostKills"].integer()}}},
            {"highestMatch", {{"id", std::max(now, past["tier"].integer())}}},
            {"honorList", earned(record)},
            {"historySeason", past.has("seasons") ? past["seasons"] : Json::list()}};
}
Json team(Call& call, const Json& account) { return ladder(call, account, kTeams); }
Json hole(Call& call, const Json& account) { return ladder(call, account, kBlackHole); }

// -1: not on the board.
int64_t placeOn(Call& call, const char* board) {
    const int64_t place = standings(call.server, board).placeOf(call.params["_accid"].text(call.accid));
    return place > 0 ? place : -1;
}

Json endless(Call& call, const Json& account) {
    const Json& record = account["honours"]["endless"];
    return {{"totalPlay", account["endless"]["played"].integer()},
            {"oneTimes", record["first"].integer()},
            {"threeTimes", record["third"].integer()},
            {"maxLen", account["endless"]["best"].integer()},
            {"maxLenRank", placeOn(call, "endless")},
            {"maxKill", account["endless"]["mostKills"].integer()},
            {"maxKillRank", placeOn(call, "endlessKills")}};
}

Json survival(Call& call, const Json& account) {
    const Json& record = account["honours"]["survival"];
    return {{"totalPlay", account["survival"]["played"].integer()},
            {"liveTime20", record["twenty"].integer()},
            {"liveTime10", record["ten"].integer()},
            {"maxScore", account["survival"]["best"].integer()},
            {"maxScoreRank", placeOn(call, "survival")},
            {"maxKill", account["survival"]["mostKills"].integer()},
            {"maxKillRank", placeOn(call, "survivalKills")}};
}

std::function<Json(Call&)> of(Json (*record)(Call& call, const Json& account)) {
    return [record](Call& call) {
        const std::string accid = call.params["_accid"].text(call.accid);
        if (!call.server.knows(accid)) return refused(kNobody, "该玩家不存在");
        return ok(record(call, accid == call.accid ? call.account : call.server.record(accid)));
    };
}

// Who stands high has played more.
void haveHistory(Json& account, const Resident& who) {
    Json& honours = account.put("honours");
    for (const auto& [mode, board, firstTitle] : {std::tuple{"team", "teamStars", 1}, {"hole", "blackHole", 6}}) {
        const int64_t played = 10 + who.standing(board) * 3 + who.pick(mode, 40);
        Json& record = honours.put(mode);
        record.set("played", played)
            .set("kills", played * (4 + who.pick("kills", 6)))
            .set("mvp", played / (5 + who.pick("mvp", 20)))
            .set("mostKills", 8 + who.pick("most kills", 20))
            .set("longest", 900 + 40 * who.pick("longest", 90))
            .set("heaviest", 200000 + 9000 * who.pick("heaviest", 300));
        for (int title = firstTitle; title < firstTitle + 4; ++title)
            record.put("titles").set(std::to_string(title),
                                     played / (6 + who.pick("title " + std::to_string(title), 12)));
    }
    const int64_t endless = account["endless"]["played"].integer();
    account.put("honours").set("endless", {{"first", endless / (5 + who.pick("first", 20))},
                                           {"third", endless / (4 + who.pick("third", 12))}});
    const int64_t survival = 12 + who.standing("survival") / 40;
    account.put("survival").set("played", survival);
    account.put("honours").set("survival", {{"twenty", survival / 30}, {"ten", survival / 7}});
}

KeptBefore teamTiers([](Json& account) {
    if (!account["honours"]["team"].exists()) return;
    Json& team = account.put("honours").put("team");
    if (team.has("tier")) team.set("tier", tierOfToday(team["tier"].integer()));
    for (int i = 0; i < int(team["seasons"].size()); ++i) {
        Json& season = team.put("seasons").item(i);
        season.set("id", tierOfToday(season["id"].integer()));
    }
});

Feature honours("honours", [](Replies& on) {
    on.residentAfter(haveHistory);
    on.link("team_pattern", of(team));
    on.link("devour_pattern", of(hole));
    on.link("endless_pattern", of(endless));
    on.link("survival_pattern", of(survival));
});
}  // namespace

void noteSeason(Json& account, const char* mode, const Json& tier, int64_t season) {
    Json& record = account.put("honours").put(mode);
    best(record, "tier", tier["id"].integer());
    Json seasons = Json::list({{{"id", tier["id"]},
                                {"star", tier["star"]},
                                {"stage", season},
                                {"season", season},
                                {"rank", tier["rank"].integer()}}});
    for (const Json& one : record["seasons"])
        if (seasons.size() < kSeasonsKept) seasons.push(one);
    record.set("seasons", seasons);
}
