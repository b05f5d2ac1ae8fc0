// Finds the players for a match, opens the room in which it takes place, and settles it. Parties that search at the
// same time play in the same room. Residents take the other seats. The result comes from the server's own simulation
// (Matches.h).

#include <set>

#include "native/Messages.h"
#include "server/Economy.h"
#include "server/features/BlackHole.h"
#include "server/features/History.h"
#include "server/features/Locks.h"
#include "server/features/Mail.h"
#include "server/features/Matches.h"
#include "server/features/Rooms.h"
#include "server/features/Seasons.h"
#include "server/features/SoloMatches.h"
#include "server/features/Teams.h"
#include "server/features/Tiers.h"
#include "server/OnlineAfterMatch.h"
#include "server/Players.h"

namespace {
constexpr const char* kOpenRoomLink = "match.ready";
constexpr int kLongestSearchMillis = 60'000;
constexpr int kNotOwner = 1241;  // error code
constexpr double kRetrySeconds = 3;

struct RoomMode {
    const char* name;  // the game calls it `gameModel`
    int teams, seats;  // `seats`: of each team
    int mapId;
    double soonest, latest;  // seconds until a search opens a room
};
constexpr RoomMode kRoomModes[] = {{"rank", 3, 5, 1, 4, 9}, {"devour", 1, 40, 13, 10, 10}};
const RoomMode& roomModeOf(std::string_view name) { return kRoomModes[name == kRoomModes[1].name]; }

// The searches for a mode, by the id of the player who started each.
Json& searchesFor(LocalServer& server, const RoomMode& mode) { return server.shared("matching").ensure(mode.name); }

void sendToAll(Call& call, const std::vector<std::string>& players, int message, const Json& body) {
    for (const std::string& accid : players) {
        if (accid == call.accid) call.answer(message, body);
        else call.push(accid, message, body);
    }
}

// --- Searches

struct Search {
    const RoomMode* mode = nullptr;  // null: the player isn't searching
    std::string owner = {};
    std::vector<std::string> members = {};
};
// A search is given up at the time `until`. Searches of older servers have no such time, and count as given up.
bool isActive(LocalServer& server, const Json& search) { return server.now() < search["until"].integer(); }
Search searchOf(LocalServer& server, const std::string& accid) {
    for (const RoomMode& mode : kRoomModes) {
        const Json& searches = server.sharedRecord("matching")[mode.name];
        for (const auto& [owner, search] : searches.members()) {
            if (!isActive(server, search) || !search["members"].contains(accid)) continue;
            Search found{&mode, owner};
            for (const Json& member : search["members"]) found.members.push_back(member.text());
            return found;
        }
    }
    return {};
}

void startSearch(Call& call) {
    const std::vector<std::string> party = partyOf(call.server, call.accid);
    if (party[0] != call.accid)
        return call.answer(Messages::SYSTEM_ERROR,
                           {{"code", kNotOwner}, {"info", "等队长开始吧"}, {"cmdIndex", Messages::Matching}});
    const int64_t now = call.server.now();
    const RoomMode& mode = roomModeOf(call.params["gameModel"].text());
    const Json reply{{"isMatching", true}, {"gameModel", mode.name}};
    const Search current = searchOf(call.server, call.accid);
    if (current.mode == &mode && current.members == party) return call.answer(Messages::Matching, reply);
    for (const std::string& member : party)
        if (isSearching(call.server, member)) cancelSearch(call, member);
    searchesFor(call.server, mode)
        .set(call.accid, {{"since", now}, {"until", now + kLongestSearchMillis}, {"members", Json(party)}});
    sendToAll(call, party, Messages::Matching, reply);
    const int extraSeconds = Resident{1}.pick(std::to_string(now), int(mode.latest - mode.soonest));
    call.server.schedule(call.accid, kOpenRoomLink, {{"since", now}, {"gameModel", mode.name}},
                         mode.soonest + extraSeconds);
}

// The parties that search, the one that has waited longest first. Players who aren't connected are left out.
struct MatchCandidates {
    int64_t since = 0;  // when the first party began to search; 0: there is none
    std::vector<std::vector<std::string>> parties;
    std::vector<std::string> owners;
};
MatchCandidates findCandidates(Call& call, const RoomMode& mode) {
    std::vector<std::pair<int64_t, std::string>> byTime;
    const Json searches = searchesFor(call.server, mode);
    for (const auto& [owner, search] : searches.members())
        if (isActive(call.server, search)) byTime.emplace_back(search["since"].integer(), owner);
    std::ranges::sort(byTime);
    MatchCandidates found;
    size_t players = 0;
    for (const auto& [since, owner] : byTime) {
        std::vector<std::string> members;
        for (const Json& member : searches[owner]["members"])
            if (Resident::byId(member.text()) || call.server.isOnline(member.text())) members.push_back(member.text());
        const bool hasPlayer =
            std::ranges::any_of(members, [](const std::string& one) { return !Resident::byId(one); });
        if (!hasPlayer || players + members.size() > size_t(mode.teams * mode.seats)) continue;
        if (mode.teams > 1 && found.parties.size() == size_t(mode.teams)) break;
        if (found.since == 0) found.since = since;
        players += members.size();
        found.parties.push_back(std::move(members));
        found.owners.push_back(owner);
    }
    return found;
}

// --- Rooms

Json seatOf(Call& call, const RoomMode& mode, const std::string& accid, int team, int index) {
    const Json& account = call.server.readAccount(accid);
    const Json card = publicDataOf(call.server, accid);
    return {
        {"accid", accid},
        {"teamId", team},
        {"index", index},
        {"nickname", card["nickname"]},
        {"headUrl", card["figure_url"]},
        {"rankId", (mode.teams > 1 ? tierOf(call.server, accid) : blackHoleTierOf(call.server, accid))["id"]},
        {"skinId", account["skins"]["worn"].integer(1)},
        {"killSkinId", account["skins"]["killSkin"]},
        {"dressLv", card["dress_lv"]},
        {"dressVal", account["user"]["dress_val"].integer(card["dress_lv"].integer() * 100)},
        {"extraInfo", Json{{"picFrameId", card["picFrameId"]}, {"pendant_id", account["skins"]["pendant"]}}.dump()}};
}

// Sorts residents by the difference between their stars and the players' average. Chance adds up to kMaxRandomStars to
// it. Residents whom a player met in the last match come later.
void sortByStars(LocalServer& server, std::vector<Resident>& residents, const std::set<std::string>& players,
                 int64_t since) {
    constexpr int kMaxRandomStars = 15, kJustMetStars = 30;  // added to the difference
    const std::vector<int64_t> stars = residentScores(server, "teamStars", Period::all, server.now());
    int64_t sum = 0;
    std::set<std::string> met;
    for (const std::string& accid : players) {
        sum += scoreOf(server, accid, "teamStars");
        for (const Json& player : server.readAccount(accid)["met"]["rank"]) met.insert(player["accid"].text());
    }
    const int64_t mean = sum / int64_t(players.size());
    std::ranges::stable_sort(residents, {}, [&](const Resident& resident) {
        return std::abs(stars[size_t(resident.number) - 1] - mean) +
               resident.pick(std::to_string(since), kMaxRandomStars + 1) +
               (met.contains(resident.accid()) ? kJustMetStars : 0);
    });
}

// Fills the teams with residents, so that all teams have about the same average tier. The best residents come first. Each
// joins the team whose free seats need the best players.
void addByTier(LocalServer& server, std::vector<std::vector<std::string>>& teams, std::vector<std::string> residents,
               size_t seats) {
    auto tier = [&](const std::string& accid) { return tierOf(server, accid)["id"].number(); };
    auto sumOfTiers = [&](const std::vector<std::string>& players) {
        double sum = 0;
        for (const std::string& accid : players) sum += tier(accid);
        return sum;
    };
    double total = sumOfTiers(residents);
    for (const auto& team : teams) total += sumOfTiers(team);
    auto neededTier = [&](const std::vector<std::string>& team) {
        if (team.size() == seats) return 0.;
        return (total / double(teams.size()) - sumOfTiers(team)) / double(seats - team.size());
    };
    std::ranges::stable_sort(residents, std::greater{}, tier);
    for (const std::string& resident : residents) std::ranges::max_element(teams, {}, neededTier)->push_back(resident);
}

// Divides the parties among the teams, and adds residents. Each party stays together, and joins the smallest team.
// `since`: for the same value, the same residents are chosen.
std::vector<std::vector<std::string>> teamsOf(LocalServer& server, const RoomMode& mode,
                                              const std::vector<std::vector<std::string>>& parties, int64_t since) {
    std::vector<std::vector<std::string>> teams(size_t(mode.teams));
    for (const auto& party : parties) {
        auto smallest = std::ranges::min_element(teams, {}, &std::vector<std::string>::size);
        smallest->insert(smallest->end(), party.begin(), party.end());
    }
    // The first residents are the best dressed. Skips a varying number of them, so that the same one seldom wins twice.
    const int skipped = Resident{2}.pick(std::to_string(since), kResidents / 2);
    std::vector<Resident> residents;
    for (Resident resident{1 + skipped}; resident.number <= kResidents; ++resident.number)
        residents.push_back(resident);
    std::set<std::string> taken;
    for (const auto& party : parties) taken.insert(party.begin(), party.end());
    const bool ranked = mode.teams > 1;
    if (ranked) sortByStars(server, residents, taken, since);
    size_t next = 0;
    auto nextResident = [&] {  // for the black hole, prefers residents who are online
        for (int tried = 0;; ++tried) {
            const Resident resident = residents[next++ % residents.size()];
            const bool available = ranked || tried >= kResidents || resident.isOnline(since);
            if (available && taken.insert(resident.accid()).second) return resident.accid();
        }
    };
    size_t freeSeats = size_t(mode.teams * mode.seats);
    for (const auto& party : parties) freeSeats -= party.size();
    std::vector<std::string> chosen(freeSeats);
    std::ranges::generate(chosen, nextResident);
    if (ranked) addByTier(server, teams, chosen, size_t(mode.seats));
    else teams[0].insert(teams[0].end(), chosen.begin(), chosen.end());
    return teams;
}

Json seatsOf(Call& call, const RoomMode& mode, const std::vector<std::vector<std::string>>& teams) {
    Json seats = Json::list();
    for (size_t team = 0; team < teams.size(); ++team)
        for (const std::string& accid : teams[team])
            seats.push(seatOf(call, mode, accid, int(team) + 1, int(seats.size()) + 1));
    return seats;
}

// Tells a player's game to enter the room.
void sendRoom(Call& call, const std::string& accid, const Json& room) {
    call.push(accid, Messages::CreateRoom,
              {{"roomId", room["id"]},
               {"mapId", room["mapId"]},
               {"ver", 0},
               {"battle", room["battle"]},
               {"match", Matches::of(call.server).joinInfo(room, accid)},
               {"fightroomip", call.server.options().host},
               {"fightroomport", call.server.options().fightPort}});
}

Json newRoom(Call& call, const RoomMode& mode, const std::vector<std::vector<std::string>>& parties, int64_t since) {
    Json& rooms = call.server.shared("rooms");
    const int64_t id = rooms.addTo("made", 1)["made"].integer();
    return {{"id", id},
            {"model", mode.name},
            {"mapId", mode.mapId},
            {"mapVersion", "1"},
            {"made", call.server.now()},
            {"battle", seatsOf(call, mode, teamsOf(call.server, mode, parties, since))}};
}

void openRoom(Call& call, const RoomMode& mode, const std::vector<std::vector<std::string>>& parties, int64_t since) {
    const Json room = newRoom(call, mode, parties, since);
    std::vector<std::string> players;
    for (const auto& party : parties)
        std::ranges::copy_if(party, std::back_inserter(players),
                             [](const std::string& accid) { return !Resident::byId(accid); });
    Matches::of(call.server).open(room, players);
    for (const auto& party : parties)
        for (const std::string& accid : party) {
            if (Resident::byId(accid)) continue;
            // stored now, because friends may leave before the match ends
            Json& account = call.server.account(accid).set("room", Json(room).set("together", party.size() > 1));
            account.set("leftHall", true);
            SoloMatches::end(account, call.server);
            sendRoom(call, accid, room);
        }
}

// Called some seconds after a search has begun. Opens a room for all parties that search. If the caller's party isn't
// among them because a connection was lost or the room was full, tries again later.
Json tryOpenRoom(Call& call) {
    const RoomMode& mode = roomModeOf(call.params["gameModel"].text());
    auto isStillSearching = [&] { return searchesFor(call.server, mode)[call.accid]["since"] == call.params["since"]; };
    if (!isStillSearching()) return ok();
    const MatchCandidates candidates = findCandidates(call, mode);
    for (const std::string& owner : candidates.owners) searchesFor(call.server, mode).erase(owner);
    if (!candidates.parties.empty()) openRoom(call, mode, candidates.parties, candidates.since);
    if (!isStillSearching()) return ok();
    const Json search = searchesFor(call.server, mode)[call.accid];
    if (isActive(call.server, search)) {
        call.server.schedule(call.accid, kOpenRoomLink, call.params, kRetrySeconds);
        return ok();
    }
    searchesFor(call.server, mode).erase(call.accid);
    for (const Json& member : search["members"]) call.push(member.text(), Messages::CancleMatching, {{"accid", ""}});
    return ok();
}

// Handles a game that wants to enter a room. It gets its player's current room. If the match has been cancelled since the
// game's login, it gets a new room for the same mode.
void join(Call& call) {
    const Json room = Matches::of(call.server).roomOf(call.accid, false);
    const std::string model = call.account["room"]["model"].text(call.account["roomModelAtLogin"].text());
    const bool needsGuide = model.empty() && lockStateOf(call.account, FunctionId::blackHole) != LockState::open;
    if (room.exists()) sendRoom(call, call.accid, room);
    // The first match of the black hole is a guide. The game plays it without the server.
    else if (needsGuide)
        sendRoom(call, call.accid, newRoom(call, roomModeOf("devour"), {{call.accid}}, call.server.now()));
    else openRoom(call, roomModeOf(model), {{call.accid}}, call.server.now());
}

// Returns the players whom the black hole's matching screen shows. The screen fills up with residents before the match
// begins.
Json matchingScreenInfo(Call& call) {
    constexpr int kPlayersPerSecond = 5;
    const RoomMode& mode = roomModeOf("devour");
    Json info{{"now", call.server.now() / 1000}};
    const MatchCandidates candidates = findCandidates(call, mode);
    const auto ownParty = std::ranges::find_if(
        candidates.parties, [&](const auto& party) { return std::ranges::count(party, call.accid) > 0; });
    if (ownParty == candidates.parties.end()) return ok(info);
    std::vector<std::string> players = teamsOf(call.server, mode, candidates.parties, candidates.since)[0];
    const auto self = std::ranges::find(players, call.accid);
    std::rotate(players.begin(), self, self + 1);
    Json avatars = Json::list(), countBySecond = Json::object();
    for (const std::string& accid : players) {
        const Json card = publicDataOf(call.server, accid);
        avatars.push({{"figure_url", card["figure_url"]}, {"picFrameId", card["picFrameId"]}});
    }
    for (int second = 1; second <= int(mode.latest); ++second)
        countBySecond.set(std::to_string(second), std::min(mode.seats, second * kPlayersPerSecond));
    int64_t playerCount = 0;
    for (const auto& party : candidates.parties) playerCount += int64_t(party.size());
    return ok(info.set("time", candidates.since / 1000)
                  .set("avatarUrlList", avatars)
                  .set("totalPlayer", playerCount)
                  .set("aiAddConf", countBySecond));
}

// --- Results

// Stores the other players of the match, so that the player can invite them to the next one. Residents among them count
// as online for a while.
void storeRecentPlayers(Call& call, const Json& room) {
    enum Relation : int { bestMate = 1, bestRival, mate, rival };
    constexpr int kMaxPlayers = 20;
    constexpr int64_t kOnlineMillis = 15 * 60'000;
    int64_t ownTeam = 0;
    for (const Json& seat : room["battle"])
        if (seat["accid"] == call.accid) ownTeam = seat["teamId"].integer();
    Json players = Json::list();
    for (const Json& seat : room["battle"]) {
        if (seat["accid"] == call.accid || players.size() == kMaxPlayers) continue;
        const bool best = call.params["best"].contains(seat["accid"].text());
        const bool isMate = seat["teamId"] == ownTeam;
        Relation relation = isMate ? mate : rival;
        if (best) relation = isMate ? bestMate : bestRival;
        players.push({{"accid", seat["accid"]}, {"evaluate_type", int(relation)}});
        if (Resident::byId(seat["accid"].text()))
            call.server.runtimeState<OnlineAfterMatch>().until[seat["accid"].text()] =
                call.server.steadyNow() + kOnlineMillis;
    }
    call.account.ensure("met").set(room["model"].text(), players);
}

Json recentPlayers(Call& call, const RoomMode& mode) {
    Json list = Json::list();
    for (const Json& met : call.account["met"][mode.name]) {
        const std::string accid = met["accid"].text();
        Json row = publicDataOf(call.server, accid);
        row.set("danId", (mode.teams > 1 ? tierOf(call.server, accid) : blackHoleTierOf(call.server, accid))["id"])
            .set("onlineStatus", onlineStatusOf(call.server, accid))
            .set("evaluate_type", met["evaluate_type"]);
        list.push(row);
    }
    return ok({{"list", list}});
}

void settleTeamMatch(Call& call) {
    Json& rank = call.account.ensure("rank");
    const int64_t change = std::clamp<int64_t>(call.params["stars"].integer(), -1, 1);
    rank.set("stars", std::max<int64_t>(1, rank["stars"].integer(1) + change));
    call.account.ensure("progress").addTo("teamMatches", 1);
    if (!hasPaidMatchLeft(call)) return;
    countPaidMatch(call);
    Goods pay = Economy::goods(call.params["place"].integer() == 1 ? "match.team.won" : "match.team.lost");
    if (call.params["mvp"].flag()) pay.gold += Economy::goods("match.team.mvp").gold;
    addToMail(call, "组队排位奖金", "每一局都有奖金，攒在这封信里，随时来领。", pay);
}

// Settles a match for the caller. The parameters are the result of the server's own simulation. `status` is "1" if the
// player has steered for long enough.
Json settle(Call& call) {
    const Json room = call.account["room"];
    if (room["id"] != call.params["roomId"]) return ok();
    returnResidentsToTeam(call);
    call.account.erase("room");
    if (call.params["status"].text() != "1") return ok();
    call.account.erase("roomModelAtLogin");  // the game won't ask for a room of this match again
    storeRecentPlayers(call, room);
    const Json& result = call.params;
    const bool isBlackHole = room["model"] == "devour";
    if (isBlackHole) endBlackHoleSeason(call);
    else endRankedSeason(call);
    countMatch(call, {.mode = arena::ModeId(result["fightModel"].integer()),
                      .seconds = result["gameTime"].integer(),
                      .length = result["len"].integer(),
                      .kills = result["kill"].integer(),
                      .place = result["place"].integer(),
                      .stars = result["stars"].integer()});
    if (isBlackHole) settleBlackHoleMatch(call, room["together"].flag());
    else settleTeamMatch(call);
    return ok();
}

// Handles a game's own report of a match. It doesn't pay anything. A late report may be about an earlier match.
Json handleGameLog(Call& call) {
    enum { hasLeft = 2 };
    const Json room = roomOf(call.server, call.accid);
    if (call.params["status"].integer() == hasLeft && room.exists() &&
        room["id"].integer() == call.params["roomId"].integer()) {
        returnResidentsToTeam(call);
        leaveMatch(call);
    }
    return Json(ok()).set("status", 0);  // else the game sends it again
}

// --- Matches that are played alone. A player in such a match isn't searching, and can't be invited to a team.

void enterSoloMatch(Call& call) {
    if (isSearching(call.server, call.accid)) cancelSearch(call, call.accid);
    call.account.set("playsAlone", true).set("leftHall", true);
}
void leaveSoloMatch(Call& call) { call.account.erase("playsAlone"); }

Feature rooms("rooms", [](Handlers& on) {
    on.message(Messages::BattleStartSingle, [](Call& call) {
        SoloMatches::beginOrContinue(call, "");
        enterSoloMatch(call);
    });
    on.message(Messages::BattleSettleSingle, leaveSoloMatch);
    on.disconnect(leaveSoloMatch);
    on.message(Messages::Matching, startSearch);
    on.message(Messages::CancleMatching, [](Call& call) { cancelSearch(call, call.accid); });
    on.message(Messages::JoInRoom, join);
    // the black hole's revivals come by a link (blackHole.cpp)
    on.message(Messages::BattleResurrection, [](Call& call) {
        if (roomOf(call.server, call.accid)["model"] == "rank") Matches::of(call.server).revive(call.accid, true);
    });
    on.link(kOpenRoomLink, tryOpenRoom);
    on.link("gameConfig", [](Call&) { return ok({{"settings", Json::object()}}); });  // the game's own settings apply
    on.link("recent_list", [](Call& call) { return recentPlayers(call, roomModeOf("rank")); });
    on.link("devour_recent_list", [](Call& call) { return recentPlayers(call, roomModeOf("devour")); });
    on.link("devour_getRoomInfo", matchingScreenInfo);
    on.link("game_log", handleGameLog);
    on.link(kSettleMatchLink, settle);
});
}  // namespace

Json roomOf(LocalServer& server, const std::string& accid) { return Matches::of(server).roomOf(accid); }

bool isSearching(LocalServer& server, const std::string& accid) { return searchOf(server, accid).mode; }

void cancelSearch(Call& call, const std::string& accid) {
    Search search = searchOf(call.server, accid);
    if (search.mode) searchesFor(call.server, *search.mode).erase(search.owner);
    else search.members = {accid};  // not searching, although the player's game believes so
    sendToAll(call, search.members, Messages::CancleMatching, {{"accid", call.accid}});
}

void cancelBlackHoleSearch(Call& call) {
    if (searchOf(call.server, call.accid).mode == &roomModeOf("devour")) cancelSearch(call, call.accid);
}

bool isInMatch(LocalServer& server, const std::string& accid) {
    return roomOf(server, accid).exists() || server.readAccount(accid)["playsAlone"].flag();
}

bool hasLeftHall(LocalServer& server, const std::string& accid) {
    return isInMatch(server, accid) || server.readAccount(accid)["leftHall"].flag();
}

void markBackInHall(Call& call) {
    leaveSoloMatch(call);  // not every mode reports the end of a match
    call.account.erase("leftHall");
}

void leaveMatch(Call& call) {
    abandonBlackHoleMatch(call);
    Matches::of(call.server).leave(call.accid);
    call.account.erase("room");
    call.account.erase("roomModelAtLogin");
}
