/*
 * Keeps the scores of players in their accounts and works out places on boards from them.
 * `addScore` writes a result into an account, and `enterBoards` later turns the account into
 * entries of ranked lists. Residents are not on those lists: their scores are put together on
 * request from a simulation and their accounts. `Standings` then merges both groups by counting,
 * without building a common list. This works only because writers and readers build the name of a
 * list with the same `listNameOf`.
 */
#include "server/Players.h"

#include <algorithm>
#include <stdexcept>

#include "engine/base/Whole.h"

namespace {
// How a board counts results, and which field of an account has the value of all time.
struct Board {
    // Also the key in the account's `scores` and the start of the list names, so a renamed board
    // loses sight of its saved period scores.
    const char* name;
    // `best` keeps the highest result and `sum` adds all of them. `state` is a current value of the account and has no
    // periods.
    enum { best, sum, state } counts;
    // The value of all time of `charm`, for example, is in account["user"]["charm_value"].
    const char *part, *field;
    bool seasonal = false;  // residents' scores depend on the day, not on their accounts
};
constexpr Board kBoards[] = {{"endless", Board::best, "endless", "best"},
                             {"survival", Board::best, "survival", "best"},
                             {"charm", Board::sum, "user", "charm_value"},
                             {"guard", Board::sum, "user", "guard_value"},
                             {"dress", Board::state, "user", "dress_val"},
                             {"teamStars", Board::state, "rank", "stars", true},
                             {"blackHole", Board::state, "blackHole", "stars", true},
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
constexpr const char* kResidentsList = "residents";  // the ranked list of residents whose accounts have been created
// Indexed by `int(period)`, so the rows must keep the order of the enum. `Period::all` has no row,
// and callers must handle it before they index.
constexpr std::pair<Period, const char*> kPeriods[] = {
    {Period::day, "day"}, {Period::week, "week"}, {Period::month, "month"}};

// The result refers to an element of the static table, so its address stays the same and can be a
// key of the cache below.
const Board& boardOf(std::string_view name) {
    auto found = std::ranges::find(kBoards, name, &Board::name);
    if (found == std::end(kBoards)) throw std::out_of_range("there is no board " + std::string(name));
    return *found;
}

// For a previous 40 and a value of 55, a `sum` board gives 95 and a `best` board gives 55.
int64_t combined(const Board& board, int64_t previous, int64_t value) {
    return board.counts == Board::sum ? Whole::clampedSum(previous, value) : std::max(previous, value);
}

// The account's `scores` has an entry for each board and period: [number of the period, value, number of the last
// period before it, value in that one].
int64_t recordedScore(const Json& account, const Board& board, Period period, int64_t now) {
    // These cases have no entry in `scores`, and this must come before the lookup in `kPeriods`.
    if (period == Period::all || board.counts == Board::state) return account[board.part][board.field].integer();
    const Json& entry = account["scores"][board.name][kPeriods[int(period)].second];
    // An entry isn't reset when its period ends, so its number decides whether it still counts.
    // With [5, 30, 4, 12] the score is 30 in period 5 and 0 in period 6. A missing entry has the
    // number -1 and gives 0.
    return entry[0].integer(-1) == periodAt(period, now) ? entry[1].integer() : 0;
}

// Adds what a resident has done alone (`simulated`) to what is in the account (`recorded`).
int64_t withSimulated(const Board& board, Period period, int64_t recorded, int64_t simulated) {
    if (board.seasonal) return simulated;
    // The account of a resident starts with a score of all time (`newResident` below), so the
    // simulated part is not added to it again.
    return period == Period::all || board.counts == Board::state ? recorded : combined(board, recorded, simulated);
}

// Caches the scores in the residents' accounts, by number. Boards are opened all the time, and there are 300 residents.
struct RecordedResidentScores {
    explicit RecordedResidentScores(LocalServer&) {}
    const std::vector<int64_t>& of(LocalServer& server, const Board& board, Period period, int64_t at) {
        // A write to a resident's account or the start of another period makes the cached scores
        // stale.
        const std::pair version(server.residentWriteCount(), periodAt(period, at));
        auto& [cachedVersion, scores] = all[{&board, period}];
        // An entry that was just created, or whose update threw, is still empty and is computed
        // here.
        if (scores.empty() || cachedVersion != version) {
            std::vector<int64_t> updated;  // not yet cached, because `readAccount` may throw
            for (Resident resident{1}; resident.number <= kResidents; ++resident.number)
                updated.push_back(recordedScore(server.readAccount(resident.accid()), board, period, at));
            scores = std::move(updated);
            cachedVersion = version;
        }
        // The reference is good until the next update of the same board and period, so callers
        // should copy what they keep.
        return scores;
    }
    std::map<std::pair<const Board*, Period>, std::pair<std::pair<int64_t, int64_t>, std::vector<int64_t>>> all = {};
};

// Returns the name of a board's ranked list for a period, either of the whole country or of one province.
std::string listNameOf(const Board& board, const char* period, const std::string& number, const std::string& province) {
    // The list of the whole country has an empty province and ends with a space, for example
    // "charm day 123 ". The lists of all time have an empty number too.
    return std::string(board.name) + " " + period + " " + number + " " + province;
}
std::string listNameOf(const Board& board, Period period, int64_t now, const std::string& province = {}) {
    if (period == Period::all || board.counts == Board::state) return listNameOf(board, "all", "", province);
    return listNameOf(board, kPeriods[int(period)].second, std::to_string(periodAt(period, now)), province);
}

void enterBoards(const Json& account, const EnterList& enter) {
    // Residents' scores change with the time, so they are on no ranked list.
    if (Resident::byId(account["accid"].text())) return;
    // The account's present province applies to all its entries, also to those of the period
    // before.
    const std::string province = regionOf(account);
    for (const Board& board : kBoards) {
        const auto enterLists = [&](const char* period, const std::string& number, int64_t value) {
            // An account without a result stays off the list, which `placeOf` reports as place 0.
            if (value <= 0) return;
            enter(listNameOf(board, period, number, ""), value);
            enter(listNameOf(board, period, number, province), value);
        };
        enterLists("all", "", account[board.part][board.field].integer());
        const Json& scores = account["scores"][board.name];
        // Index 0 is the latest period with a result and index 2 the one before it. Both are
        // entered, so a list of an ended period keeps players who have already scored in the next
        // one.
        for (const auto& [key, entry] : scores.members())
            for (int i : {0, 2}) enterLists(key.c_str(), entry[i].text(), entry[i + 1].integer());
    }
}

Feature boards("boards", [](Handlers& on) {
    on.enterLists(enterBoards);
    on.enterLists([](const Json& account, const EnterList& enter) {
        for (const Json& id : account["follows"])
            enter("fans " + id.text(),
                  account["followedAt"][id.text()].integer());  // 0 if it is too old to have a time
        // The value is 0 because `fansOf` needs only the size of this list, to see whether all
        // residents have accounts.
        if (account.has("follows") && Resident::byId(account["accid"].text())) enter(kResidentsList, 0);
    });
    on.newAccount([](Json& account) {
        account.set("scores", Json::object()).set("survival", {{"played", 0}, {"best", 0}});
    });
    on.newResident([](Json& account, const Resident& resident) {
        // A part may not exist yet in the new account, so `ensure` creates it.
        for (const Board& board : kBoards)
            account.ensure(board.part).set(board.field, resident.allTimeScore(board.name));
    });
});
}  // namespace

const Ranking& fansOf(LocalServer& server, const std::string& accid) {
    // Creates the accounts of all residents, so that their follows count.
    if (server.rankedList(kResidentsList).size() < kResidents)
        for (Resident resident{1}; resident.number <= kResidents; ++resident.number) server.account(resident.accid());
    return server.rankedList("fans " + accid);
}

Json publicDataOf(LocalServer& server, const std::string& accid) {
    const Json& user = server.readAccount(accid)["user"];
    Json card{{"accid", accid}};
    for (const char* field : {"nickname", "figure_url", "picFrameId", "dress_lv", "sex"}) card.set(field, user[field]);
    const Resident resident = Resident::byId(accid);
    // Players always get 0, and so do residents whose pick is not 0.
    return card.set("is_tiktok", int(resident && resident.pick("channel", 8) == 0));
}

std::string regionOf(const Json& account) {
    // A chosen region goes before the home province, and the fixed name is used if both are empty.
    const std::string region = account["region"].text(account["user"]["location"]["province"].text());
    return region.empty() ? "上海" : region;
}

Call callOnBehalfOf(LocalServer& server, const std::string& accid) {
    // Takes the account for writing, since code that receives a call may change it.
    return {server, "", 0, 0, accid, server.account(accid), Json::object()};
}

void addScore(Json& account, std::string_view name, int64_t value, int64_t now) {
    const Board& board = boardOf(name);
    Json& scores = account.ensure("scores").ensure(name);
    for (const auto& [period, key] : kPeriods) {
        // Must be read before the entry is overwritten. In period 6, a result of 20 on a `best`
        // board turns [5, 30, 4, 12] into [6, 20, 5, 30]. Another result in period 6 keeps the 5
        // and 30.
        const EndedScore before = endedScore(account, name, period, now);
        scores.set(
            key, Json::list({periodAt(period, now), combined(board, recordedScore(account, board, period, now), value),
                             before.periodNumber, before.value}));
    }
    account.ensure(board.part)
        .set(board.field, combined(board, recordedScore(account, board, Period::all, now), value));
}

EndedScore endedScore(const Json& account, std::string_view board, Period period, int64_t now) {
    const Json& entry = account["scores"][board][kPeriods[int(period)].second];
    // If the latest entry is from an earlier period, it is itself the ended one. Otherwise that
    // period still runs, and the ended one is at index 2. Without any entry, the result is -1 and
    // 0.
    const int i = entry[0].integer(-1) < periodAt(period, now) ? 0 : 2;
    return {entry[i].integer(-1), entry[i + 1].integer()};
}

int64_t scoreOf(LocalServer& server, const std::string& accid, std::string_view name, Period period) {
    const int64_t recorded = recordedScore(server.readAccount(accid), boardOf(name), period, server.now());
    const Resident resident = Resident::byId(accid);
    if (!resident) return recorded;
    const std::vector<int64_t> simulated = simulatedScores(name, period, server.now());
    // The simulation may have no scores for a board, which counts as 0. Resident 1 is at index 0.
    return withSimulated(boardOf(name), period, recorded,
                         simulated.empty() ? 0 : simulated[size_t(resident.number) - 1]);
}

std::vector<int64_t> residentScores(LocalServer& server, std::string_view name, Period period, int64_t at) {
    const Board& board = boardOf(name);
    std::vector<int64_t> scores = simulatedScores(name, period, at);
    // Fills up with zeros if the simulation has no scores for the board, so that each resident has
    // an index.
    scores.resize(kResidents);
    const std::vector<int64_t>& recorded = server.runtimeState<RecordedResidentScores>().of(server, board, period, at);
    for (size_t i = 0; i < scores.size(); ++i) scores[i] = withSimulated(board, period, recorded[i], scores[i]);
    return scores;
}

Standings standings(LocalServer& server, std::string_view name, Period period, const std::string& province) {
    const std::vector<int64_t> scores = residentScores(server, name, period, server.now());
    std::vector<Standing> residents;
    for (Resident resident{1}; resident.number <= kResidents; ++resident.number)
        if (const int64_t score = scores[size_t(resident.number) - 1];
            score > 0 && (province.empty() || resident.home().province == province))
            residents.push_back({resident.accid(), score});
    return {server, listNameOf(boardOf(name), period, server.now(), province), std::move(residents)};
}

// `players_` is looked up with the member `list_`, because `list` has been moved from by then.
// This relies on `list_` being declared before `players_`.
Standings::Standings(const LocalServer& server, std::string list, std::vector<Standing> residents)
    : server_(server), list_(std::move(list)), players_(server.rankedList(list_)), residents_(std::move(residents)) {
    // `countBefore` and the binary search need the highest value first.
    std::ranges::stable_sort(residents_, std::ranges::greater{}, &Standing::value);
}

// If a player and a resident have the same value, the player comes first.
Standing Standings::operator[](int64_t index) const {
    // `countBefore(i)` is the index of resident i in the merged order, and it grows with i, so a
    // binary search finds the first resident at or after `index`. With players 50 and 30 and
    // residents 50 and 20, the residents are at 1 and 3. For index 2 the search stops at the
    // second resident, whose 3 doesn't match, so the result is players_[2 - 1], the 30.
    size_t residentsAhead = 0, end = residents_.size();
    while (residentsAhead < end) {
        const size_t middle = (residentsAhead + end) / 2;
        if (countBefore(middle) < index) residentsAhead = middle + 1;
        else end = middle;
    }
    if (residentsAhead < residents_.size() && countBefore(residentsAhead) == index) return residents_[residentsAhead];
    return players_[index - int64_t(residentsAhead)];
}

int64_t Standings::placeOf(const std::string& accid) const {
    const auto resident = std::ranges::find(residents_, accid, &Standing::accid);
    if (resident != residents_.end()) return countBefore(size_t(resident - residents_.begin())) + 1;
    const Standing own{accid, server_.valueOnList(list_, accid)};
    if (own.value <= 0) return 0;
    // Residents with an equal value are not counted, which agrees with the order of `operator[]`.
    return 1 + players_.countAhead(own) + countResidentsAbove(own.value);
}

int64_t Standings::countAbove(int64_t value) const { return players_.countAbove(value) + countResidentsAbove(value); }
int64_t Standings::countResidentsAbove(int64_t value) const {
    return std::ranges::count_if(residents_, [value](const Standing& standing) { return standing.value > value; });
}

int64_t placeAtMoment(LocalServer& server, std::string_view name, Period period, int64_t moment, int64_t value) {
    const std::vector<int64_t> residents = simulatedScores(name, period, moment);
    // Only higher scores count, so equal results share a place: beside 90, 70 and 70, a value of
    // 70 gets place 2. The list is named after the period of `moment`, not the current one.
    return 1 + std::ranges::count_if(residents, [value](int64_t score) { return score > value; }) +
           server.rankedList(listNameOf(boardOf(name), period, moment)).countAbove(value);
}
