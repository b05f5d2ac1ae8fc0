/*
 * Keeps the scores of players and residents and ranks them on boards. `score` writes a deed into
 * the account, under "scores" for each period and in the board's own field for all time, and
 * `recorded` reads it back. What residents achieve by themselves in a period isn't stored: it
 * comes from `residentsOn`, and `together` joins it with the record. `scoreOf` and `standings`
 * build on that. An unknown board name throws `std::out_of_range`.
 */
#include "server/World.h"

#include <algorithm>
#include <set>
#include <stdexcept>

namespace {
// How a board counts, and where a record holds the value of all time.
struct Board {
    const char* name;
    enum { best, sum, state } counts;  // state: as the record has it, whatever led there; without periods
    // The value of all time is at `account[part][field]`.
    const char *part, *field;
};
constexpr Board kBoards[] = {{"endless", Board::best, "endless", "best"},
                             {"survival", Board::best, "survival", "best"},
                             {"charm", Board::sum, "user", "charm_value"},
                             {"guard", Board::sum, "user", "guard_value"},
                             {"dress", Board::state, "user", "dress_val"},
                             {"teamStars", Board::state, "rank", "stars"},
                             {"blackHole", Board::state, "blackHole", "stars"},
                             {"petMetres", Board::state, "soulSnake", "metres"},
                             {"melee0", Board::best, "melee", "speed0"},
                             {"melee1", Board::best, "melee", "speed1"},
                             {"melee2", Board::best, "melee", "speed2"},
                             {"baping", Board::best, "baping", "speed"},
                             {"pipeline", Board::best, "pipeline", "speed"},
                             {"activity", Board::sum, "family", "activity"},
                             {"endlessKills", Board::state, "endless", "mostKills"},
                             {"survivalKills", Board::state, "survival", "mostKills"},
                             {"carnival", Board::sum, "carnival", "points"},
                             {"recharge", Board::sum, "recharge", "points"}};
// Indexed by `int(period)`, so the rows must keep the order of `Period`. `Period::all` has no row
// and must be handled before a lookup.
constexpr std::pair<Period, const char*> kPeriods[] = {
    {Period::day, "day"}, {Period::week, "week"}, {Period::month, "month"}};

const Board& boardOf(std::string_view name) {
    auto found = std::ranges::find(kBoards, name, &Board::name);
    if (found == std::end(kBoards)) throw std::out_of_range("there is no board " + std::string(name));
    return *found;
}

int64_t added(const Board& board, int64_t before, int64_t value) {
    // With 5 before and a value of 3, a sum becomes 8 and a best stays 5.
    return board.counts == Board::sum ? before + value : std::max(before, value);
}

// `scores` of a record holds by board and period [the period's number, the value, and both of the one before].
int64_t recorded(const Json& account, const Board& board, Period period, int64_t now) {
    if (period == Period::all || board.counts == Board::state) return account[board.part][board.field].integer();
    const Json& entry = account["scores"][board.name][kPeriods[int(period)].second];
    // An entry is not cleared when its period ends; its number tells that it is outdated. [40,
    // 900, 39, 700] gives 900 in period 40 and 0 in period 41.
    return entry[0].integer(-1) == periodAt(period, now) ? entry[1].integer() : 0;
}

// `lived`: what a resident has done in the period by themselves.
int64_t together(const Json& account, const Board& board, Period period, int64_t now, int64_t lived) {
    const int64_t own = recorded(account, board, period, now);
    // A resident's record already contains the value of all time, so adding `lived` there would
    // count it twice.
    return period == Period::all || board.counts == Board::state ? own : added(board, own, lived);
}

// What residents have of all time stands in their records, as a real player's does.
Feature totals("boards", [](Replies& on) {
    on.newAccount([](Json& account) {
        account.set("scores", Json::object()).set("survival", {{"played", 0}, {"best", 0}});
    });
    on.resident([](Json& account, const Resident& who) {
        // Fills only the fields of all time. The periods need nothing here, because `together`
        // adds them when they are read.
        for (const Board& board : kBoards) account.put(board.part).set(board.field, who.standing(board.name));
    });
});
}  // namespace

Json cardOf(LocalServer& server, const std::string& accid) {
    const Json& user = server.record(accid)["user"];
    Json card{{"accid", accid}};
    for (const char* field : {"nickname", "figure_url", "picFrameId", "dress_lv", "sex"}) card.set(field, user[field]);
    const Resident who = Resident::byId(accid);
    // Always 0 for a real player, for whom `who` is false.
    return card.set("is_tiktok", int(who && who.pick("channel", 8) == 0));
}

Call callOf(LocalServer& server, const std::string& accid) {
    return {server, "", 0, 0, accid, server.account(accid), Json::object()};
}

void score(Json& account, std::string_view name, int64_t value, int64_t now) {
    // Looked up first, so that a wrong name throws before the account is changed.
    const Board& board = boardOf(name);
    Json& scores = account.put("scores").put(name);
    for (const auto& [period, key] : kPeriods) {
        // Must be read before the entry is replaced. On a board that sums, [40, 900, 39, 700] and
        // a value of 50 in period 41 give [41, 50, 40, 900]; another 30 gives [41, 80, 40, 900].
        const EndedScore before = endedScore(account, name, period, now);
        scores.set(key, Json::list({periodAt(period, now), added(board, recorded(account, board, period, now), value),
                                    before.number, before.value}));
    }
    account.put(board.part).set(board.field, added(board, recorded(account, board, Period::all, now), value));
}

// `period` must be a day, week or month, as `kPeriods` has no row for all time.
EndedScore endedScore(const Json& account, std::string_view board, Period period, int64_t now) {
    const Json& entry = account["scores"][board][kPeriods[int(period)].second];
    // If the newest period in the entry is over, it is the one wanted, at index 0. If it is still
    // running, the one before it is, at index 2. Without an entry, the result is number -1 and
    // value 0.
    const int last = entry[0].integer(-1) < periodAt(period, now) ? 0 : 2;
    return {entry[last].integer(-1), entry[last + 1].integer()};
}

int64_t scoreOf(LocalServer& server, const std::string& accid, std::string_view name, Period period) {
    const Resident who = Resident::byId(accid);
    const std::vector<int64_t> lived = who ? residentsOn(name, period, server.now()) : std::vector<int64_t>{};
    // Residents are numbered from 1. The list is empty for a real player and can be empty for a
    // board.
    return together(server.record(accid), boardOf(name), period, server.now(),
                    lived.empty() ? 0 : lived[size_t(who.number) - 1]);
}

std::vector<Standing> standings(LocalServer& server, std::string_view name, Period period, std::string_view province) {
    const Board& board = boardOf(name);
    std::vector<int64_t> lived = residentsOn(name, period, server.now());
    // Fills up with zeros, so that each resident's number is a valid index even if the board has
    // no figures for them.
    lived.resize(kResidents);
    std::vector<Standing> all;
    auto add = [&](const std::string& accid, int64_t value, const std::string& home) {
        if (value > 0 && (province.empty() || province == home)) all.push_back({accid, value});
    };
    // Those met are ranked by their records, which can hold more than their own deeds. The set
    // keeps them from being listed again as residents below.
    std::set<std::string> met;
    for (const std::string& accid : server.met()) {
        const Json& account = server.record(accid);
        const Resident who = Resident::byId(accid);
        add(accid, together(account, board, period, server.now(), who ? lived[size_t(who.number) - 1] : 0),
            account["user"]["location"]["province"].text());
        met.insert(accid);
    }
    // Nothing has happened yet to the others.
    for (Resident who{1}; who.number <= kResidents; ++who.number)
        if (!met.contains(who.accid())) add(who.accid(), lived[size_t(who.number) - 1], who.home().province);
    // Stable, so that equal values keep their order: first those met, then the other residents by
    // number.
    std::ranges::stable_sort(all, std::ranges::greater{}, &Standing::value);
    return all;
}

int64_t placeOf(const std::vector<Standing>& standings, std::string_view accid) {
    auto found = std::ranges::find(standings, accid, &Standing::accid);
    // Equal values get different places here, by their order in the list.
    return found == standings.end() ? 0 : found - standings.begin() + 1;
}

int64_t placeThen(LocalServer& server, std::string_view name, Period period, int64_t moment, int64_t value) {
    const std::vector<int64_t> residents = residentsOn(name, period, moment);
    // Only higher values count, so equal ones share a place: with 900, 700 and 700, the place for
    // 700 is 2. The person asked about doesn't count against themselves either.
    int64_t place = 1 + std::ranges::count_if(residents, [value](int64_t theirs) { return theirs > value; });
    for (const std::string& accid : server.players())
        if (recorded(server.record(accid), boardOf(name), period, moment) > value) ++place;
    return place;
}
