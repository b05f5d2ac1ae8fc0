// Counts what players do in the matches of each mode, for the hall of honours in their profile.

#include "server/features/Honours.h"

#include <algorithm>

#include "server/features/History.h"
#include "server/features/Matches.h"
#include "server/features/Tiers.h"
#include "server/Players.h"
#include "server/Tables.h"

namespace {
// Keeps a record for each mode under `honours` in the account and turns it into the profile pages.
// countHonours updates it after each match, while storeSeason adds a finished season to it. The
// four page links share honourReply, which finds the account and passes it to the function of the
// mode. Residents get invented totals from fillHonours, but their past seasons are worked out from
// the simulated boards at each request.
constexpr int kNoSuchPlayer = 404;
constexpr int64_t kMinuteSeconds = 60;
constexpr size_t kSeasonsKept = 20;

// One of the two modes with seasons
struct RoomMode {
    const char* name;   // of its record in `honours`, which has one for each mode
    const char* board;  // the board for its stars
    // Makes a tier from a number of stars, so it also works for the stars of a past season.
    Json (*tierAt)(int64_t stars);
    int (*season)(int64_t now);
};
constexpr RoomMode kTeams{"team", "teamStars", tierOf, rankedSeason},
    kBlackHole{"hole", "blackHole", blackHoleTierOf, blackHoleSeason};

// Raises a field of a record to this value, unless it is higher already.
Json& raiseTo(Json& record, const char* field, int64_t value) {
    // Returns the record, so calls can be chained.
    return record.set(field, std::max(record[field].integer(), value));
}

// Adds a match of a room. The call's parameters are the result from the server's own simulation (Matches.h).
void addRoomMatch(Call& call, Json& record, const Json& tier) {
    const Json& match = call.params;
    const int64_t kills = match["kill"].integer();
    // `mvp` is a flag and adds 1 or 0.
    record.addTo("played", 1).addTo("kills", kills).addTo("mvp", match["mvp"].flag());
    // The tier is the one that the player has now. Comparing ids works only as long as better
    // tiers have higher ids.
    raiseTo(record, "tier", tier["id"].integer());
    raiseTo(record, "mostKills", kills);
    raiseTo(record, "longest", match["len"].integer());
    raiseTo(record, "heaviest", match["weight"].integer());
    for (const Json& title : match["titles"]) record.ensure("titles").addTo(title.text(), 1);
}

void countHonours(Call& call, const MatchResult& match) {
    Json& honours = call.account.ensure("honours");
    const int64_t now = call.server.now();
    if (match.mode == arena::endless) {
        // The comparisons add 1 or 0. `third` counts third places only, not every place among the
        // first three.
        honours.ensure("endless").addTo("first", match.place == 1).addTo("third", match.place == 3);
        // Kills reach the board only from credible results, while the places above are counted in
        // any case.
        if (match.credible) addScore(call.account, "endlessKills", match.kills, now);
    } else if (match.mode == arena::survival) {
        honours.ensure("survival")
            .addTo("twenty", match.seconds > 20 * kMinuteSeconds)
            .addTo("ten", match.seconds > 10 * kMinuteSeconds);
        if (match.credible) addScore(call.account, "survivalKills", match.kills, now);
    } else if (match.mode == arena::team) {
        addRoomMatch(call, honours.ensure("team"), tierOf(call.server, call.accid));
    } else if (match.mode == arena::devour) {
        addRoomMatch(call, honours.ensure("hole"), blackHoleTierOf(call.server, call.accid));
    }
}

Json titleRows(const Json& record) {
    Json list = Json::list();
    // Titles are keys of an object and therefore text, but the list has numbers as ids.
    for (const auto& [title, count] : record["titles"].members())
        list.push({{"id", std::atoi(title.c_str())}, {"num", count}});
    return list;
}

// Returns a resident's last two seasons as storeSeason writes them for a player. They follow from the board.
Json seasonsOf(const Resident& resident, const RoomMode& mode, int64_t now) {
    Json record = Json::object();
    const int current = mode.season(now);
    // In season 5 this covers 3 and 4, in season 2 only 1, and in season 1 none, which leaves the
    // record without seasons. Going upwards matters, because storeSeason puts each season before
    // the earlier ones.
    for (int season = std::max(1, current - 2); season < current; ++season) {
        // Takes the board as it stood when that season ended. For season 3 during season 5, that
        // is the end two seasons back.
        const std::vector<int64_t> scores = simulatedScores(mode.board, Period::all, seasonEnd(now, current - season));
        // Residents are numbered from 1, the scores from 0. The rank is one more than the number
        // of better scores, so equals share it: of 90, 70 and 70, both 70s are second.
        const int64_t stars = scores[size_t(resident.number) - 1],
                      betterCount = std::ranges::count_if(scores, [stars](int64_t score) { return score > stars; });
        storeSeason(record, mode.name, mode.tierAt(stars).set("rank", betterCount + 1), season);
    }
    return record["honours"][mode.name];
}

// Returns the honours of a mode with seasons. The pages of both modes read different fields of it.
Json seasonHonours(Call& call, const Json& account, const RoomMode& mode) {
    const std::string accid = account["accid"].text();
    const Resident resident = Resident::byId(accid);
    const Json& record = account["honours"][mode.name];
    // Only the seasons and the highest tier come from here. The totals below are read from the
    // stored record for residents too.
    const Json past = resident ? seasonsOf(resident, mode, call.server.now()) : record;
    const Json tier = mode.tierAt(scoreOf(call.server, accid, mode.board));
    const int64_t currentTier = tier["id"].integer(), mvp = record["mvp"].integer();
    return {{"matchInfo",
             {{"id", currentTier},
              {"icon", tier["icon"]},
              {"name", tier["name"]},
              {"totalPlay", record["played"].integer()},
              {"totalMvp", mvp},
              {"totalMVP", mvp},
              {"totalKill", record["kills"].integer()},
              {"maxLen", record["longest"].integer()},
              {"maxWeight", record["heaviest"].integer()},
              {"maxKill", record["mostKills"].integer()}}},
            {"highestMatch", {{"id", std::max(currentTier, past["tier"].integer())}}},
            {"honorList", titleRows(record)},
            {"historySeason", past.has("seasons") ? past["seasons"] : Json::list()}};
}
Json team(Call& call, const Json& account) { return seasonHonours(call, account, kTeams); }
Json blackHole(Call& call, const Json& account) { return seasonHonours(call, account, kBlackHole); }

// Returns the player's place on a board; -1: not on it.
int64_t placeOn(Call& call, const char* board) {
    // Reads the accid in the same way as honourReply, so the place belongs to the account whose
    // page is shown.
    const int64_t place = standings(call.server, board).placeOf(call.params["_accid"].text(call.accid));
    return place > 0 ? place : -1;
}

Json endless(Call& call, const Json& account) {
    // Only the places are in `honours`. The matches played and the bests come from the account's
    // own `endless` record.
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

std::function<Json(Call&)> honourReply(Json (*honoursOf)(Call& call, const Json& account)) {
    return [honoursOf](Call& call) {
        const std::string accid = call.params["_accid"].text(call.accid);
        // The check comes before the account is read. Without `_accid`, players get their own
        // page.
        if (!call.server.hasPlayer(accid)) return refused(kNoSuchPlayer, "该玩家不存在");
        return ok(honoursOf(call, accid == call.accid ? call.account : call.server.readAccount(accid)));
    };
}

// Invents the honours of a resident. Those with more stars have played more matches.
void fillHonours(Json& account, const Resident& resident) {
    Json& honours = account.ensure("honours");
    // The last value is the first of four title ids: 1 to 4 for `team`, 6 to 9 for `hole`.
    for (const auto& [mode, board, firstTitle] : {std::tuple{"team", "teamStars", 1}, {"hole", "blackHole", 6}}) {
        // With 20 stars and a pick of 15, this is 10 + 60 + 15 = 85 matches. Kills, MVPs and
        // titles are derived from it, so they stay in proportion.
        const int64_t played = 10 + resident.allTimeScore(board) * 3 + resident.pick(mode, 40);
        Json& record = honours.ensure(mode);
        record.set("played", played)
            .set("kills", played * (4 + resident.pick("kills", 6)))
            .set("mvp", played / (5 + resident.pick("mvp", 20)))
            .set("mostKills", 8 + resident.pick("most kills", 20))
            .set("longest", 900 + 40 * resident.pick("longest", 90))
            .set("heaviest", 200000 + 9000 * resident.pick("heaviest", 300));
        for (int title = firstTitle; title < firstTitle + 4; ++title)
            record.ensure("titles").set(std::to_string(title),
                                        played / (6 + resident.pick("title " + std::to_string(title), 12)));
    }
    // The number of endless matches must be in the account already, because the places are
    // fractions of it.
    const int64_t endless = account["endless"]["played"].integer();
    account.ensure("honours").set("endless", {{"first", endless / (5 + resident.pick("first", 20))},
                                              {"third", endless / (4 + resident.pick("third", 12))}});
    // A score of 1200 gives 42 matches, of which 1 lasted over 20 minutes and 6 over 10. The
    // divisors keep `twenty` from exceeding `ten`, as in countHonours.
    const int64_t survival = 12 + resident.allTimeScore("survival") / 40;
    account.ensure("survival").set("played", survival);
    account.ensure("honours").set("survival", {{"twenty", survival / 30}, {"ten", survival / 7}});
}

void migrateTeamTiers(Json& account) {
    // Without this check, ensure would create an empty record in accounts that have never had one.
    if (!account["honours"]["team"].exists()) return;
    Json& team = account.ensure("honours").ensure("team");
    if (team.has("tier")) team.set("tier", migratedTier(team["tier"].integer()));
    for (int i = 0; i < int(team["seasons"].size()); ++i) {
        Json& season = team.ensure("seasons").item(i);
        // The `id` of a stored season is a tier and needs the same conversion. `stage` and
        // `season` are season numbers and stay.
        season.set("id", migratedTier(season["id"].integer()));
    }
}

Feature honours("honours", [](Handlers& on) {
    on.finishResident(fillHonours);
    on.link("team_pattern", honourReply(team));
    on.link("devour_pattern", honourReply(blackHole));
    on.link("endless_pattern", honourReply(endless));
    on.link("survival_pattern", honourReply(survival));
    on.match(countHonours);
    on.migrate(migrateTeamTiers);
});
}  // namespace

// Must be called once for each season and from old to new, since it neither looks for duplicates
// nor sorts.
void storeSeason(Json& account, const char* mode, const Json& tier, int64_t season) {
    Json& record = account.ensure("honours").ensure(mode);
    raiseTo(record, "tier", tier["id"].integer());
    Json seasons = Json::list({{{"id", tier["id"]},
                                {"star", tier["star"]},
                                {"stage", season},
                                {"season", season},
                                {"rank", tier["rank"].integer()}}});
    // The new season is first, and the old ones follow until there are 20, so the oldest drops
    // out.
    for (const Json& old : record["seasons"])
        if (seasons.size() < kSeasonsKept) seasons.push(old);
    record.set("seasons", seasons);
}
