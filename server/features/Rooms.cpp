// From a team that waits to the room that its match takes place in. Who waits at the same time plays in the same room;
// residents take the other seats. Stars and prizes follow from how the match has ended here (Matches.h).

#include <set>

#include "native/Messages.h"
#include "server/Economy.h"
#include "server/features/BlackHole.h"
#include "server/features/History.h"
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
constexpr int kLongestSearch = 60'000, kNotOwner = 1241;
constexpr double kRetrySeconds = 3;  // seconds

struct RoomMode {
    const char* name;
    int teams, seats;  // of each
    int mapId;
    double soonest, latest;  // seconds until there are enough players
};
constexpr RoomMode kRoomModes[] = {{"rank", 3, 5, 1, 4, 9}, {"devour", 1, 40, 13, 10, 10}};
const RoomMode& roomModeOf(std::string_view name) { return kRoomModes[name == kRoomModes[1].name]; }

Json& queue(LocalServer& server, const RoomMode& model) {  // by the owner of the team
    return server.shared("matching").ensure(model.name);
}

void sendToAll(Call& call, const std::vector<std::string>& members, int message, const Json& body) {
    for (const std::string& one : members) {
        if (one == call.accid) call.answer(message, body);
        else call.push(one, message, body);
    }
}

// --- Waiting

struct Search {
    const RoomMode* model = nullptr;  // null: the player does not wait
    std::string owner = {};
    std::vector<std::string> members = {};
};
// A search that has found nothing `until` then is given up. An older server's has no such end, and nobody looks after it.
bool isActive(LocalServer& server, const Json& party) { return server.now() < party["until"].integer(); }
Search searchOf(LocalServer& server, const std::string& accid) {
    for (const RoomMode& model : kRoomModes) {
        const Json& parties = server.sharedRecord("matching")[model.name];
        for (const auto& [owner, party] : parties.members()) {
            if (!isActive(server, party) || !party["members"].contains(accid)) continue;
            Search found{&model, owner};
            for (const Json& one : party["members"]) found.members.push_back(one.text());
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
    const RoomMode& model = roomModeOf(call.params["gameModel"].text());
    const Json answer{{"isMatching", true}, {"gameModel", model.name}};
    const Search already = searchOf(call.server, call.accid);
    if (already.model == &model && already.members == party) return call.answer(Messages::Matching, answer);
    for (const std::string& one : party)
        if (isSearching(call.server, one)) cancelSearch(call, one);
    queue(call.server, model)
        .set(call.accid, {{"since", now}, {"until", now + kLongestSearch}, {"members", Json(party)}});
    sendToAll(call, party, Messages::Matching, answer);
    const int varies = Resident{1}.pick(std::to_string(now), int(model.latest - model.soonest));
    call.server.schedule(call.accid, kOpenRoomLink, {{"since", now}, {"gameModel", model.name}},
                         model.soonest + varies);
}

// Those who wait: the party that has waited for longest is the first. Who has gone meanwhile is left out.
struct MatchCandidates {
    int64_t since = 0;  // 0: nobody
    std::vector<std::vector<std::string>> parties;
    std::vector<std::string> owners;
};
MatchCandidates findCandidates(Call& call, const RoomMode& model) {
    std::vector<std::pair<int64_t, std::string>> order;
    const Json waiting = queue(call.server, model);
    for (const auto& [owner, party] : waiting.members())
        if (isActive(call.server, party)) order.emplace_back(party["since"].integer(), owner);
    std::ranges::sort(order);
    MatchCandidates found;
    size_t players = 0;
    for (const auto& [since, owner] : order) {
        std::vector<std::string> members;
        for (const Json& one : waiting[owner]["members"])
            if (Resident::byId(one.text()) || call.server.isOnline(one.text())) members.push_back(one.text());
        const bool anybody = std::ranges::any_of(members, [](const std::string& one) { return !Resident::byId(one); });
        if (!anybody || players + members.size() > size_t(model.teams * model.seats)) continue;
        if (model.teams > 1 && found.parties.size() == size_t(model.teams)) break;
        if (found.since == 0) found.since = since;
        players += members.size();
        found.parties.push_back(std::move(members));
        found.owners.push_back(owner);
    }
    return found;
}

// --- The room

Json seatOf(Call& call, const RoomMode& model, const std::string& accid, int team, int index) {
    const Json& account = call.server.readAccount(accid);
    const Json card = cardOf(call.server, accid);
    return {
        {"accid", accid},
        {"teamId", team},
        {"index", index},
        {"nickname", card["nickname"]},
        {"headUrl", card["figure_url"]},
        {"rankId", (model.teams > 1 ? tierOf(call.server, accid) : blackHoleTierOf(call.server, accid))["id"]},
        {"skinId", account["skins"]["worn"].integer(1)},
        {"killSkinId", account["skins"]["killSkin"]},
        {"dressLv", card["dress_lv"]},
        {"dressVal", account["user"]["dress_val"].integer(card["dress_lv"].integer() * 100)},
        {"extraInfo", Json{{"picFrameId", card["picFrameId"]}, {"pendant_id", account["skins"]["pendant"]}}.dump()}};
}

// Sorts residents by how far their stars are from the players' average. Those whom a player has just met come later.
void sortByStars(LocalServer& server, std::vector<Resident>& residents, const std::set<std::string>& players,
                 int64_t since) {
    constexpr int kMostLuck = 15, kPlayedLately = 30;  // stars that a resident seems to be farther away
    const std::vector<int64_t> stars = residentScores(server, "teamStars", Period::all, server.now());
    int64_t sum = 0;
    std::set<std::string> met;
    for (const std::string& accid : players) {
        sum += scoreOf(server, accid, "teamStars");
        for (const Json& one : server.readAccount(accid)["met"]["rank"]) met.insert(one["accid"].text());
    }
    const int64_t mean = sum / int64_t(players.size());
    std::ranges::stable_sort(residents, {}, [&](const Resident& who) {
        return std::abs(stars[size_t(who.number) - 1] - mean) + who.pick(std::to_string(since), kMostLuck + 1) +
               (met.contains(who.accid()) ? kPlayedLately : 0);
    });
}

// Each party stays together; the smallest team takes the next one. `since`: the same company comes for who asks twice.
std::vector<std::vector<std::string>> teamsOf(LocalServer& server, const RoomMode& model,
                                              const std::vector<std::vector<std::string>>& parties, int64_t since) {
    std::vector<std::vector<std::string>> teams(size_t(model.teams));
    for (const auto& party : parties) {
        auto smallest = std::ranges::min_element(teams, {}, &std::vector<std::string>::size);
        smallest->insert(smallest->end(), party.begin(), party.end());
    }
    // The first residents are the best dressed. Now more, now fewer of them stay away, so that the same one seldom wins twice.
    const int first = Resident{2}.pick(std::to_string(since), kResidents / 2);
    std::vector<Resident> others;
    for (Resident who{1 + first}; who.number <= kResidents; ++who.number) others.push_back(who);
    std::set<std::string> taken;
    for (const auto& party : parties) taken.insert(party.begin(), party.end());
    const bool ranked = model.teams > 1;
    if (ranked) sortByStars(server, others, taken, since);
    size_t next = 0;
    auto somebody = [&] {  // around the black hole, of those who are there, while there are any
        for (int tried = 0;; ++tried) {
            const Resident who = others[next++ % others.size()];
            const bool there = ranked || tried >= kResidents || who.isOnline(since);
            if (there && taken.insert(who.accid()).second) return who.accid();
        }
    };
    for (auto& team : teams)
        while (team.size() < size_t(model.seats)) team.push_back(somebody());
    return teams;
}

Json battleOf(Call& call, const RoomMode& model, const std::vector<std::vector<std::string>>& teams) {
    Json battle = Json::list();
    for (size_t team = 0; team < teams.size(); ++team)
        for (const std::string& accid : teams[team])
            battle.push(seatOf(call, model, accid, int(team) + 1, int(battle.size()) + 1));
    return battle;
}

void announce(Call& call, const std::string& accid, const Json& room) {
    call.push(accid, Messages::CreateRoom,
              {{"roomId", room["id"]},
               {"mapId", room["mapId"]},
               {"ver", 0},
               {"battle", room["battle"]},
               {"match", Matches::of(call.server).joinInfo(room, accid)},
               {"fightroomip", call.server.options().host},
               {"fightroomport", call.server.options().fightPort}});
}

Json newRoom(Call& call, const RoomMode& model, const std::vector<std::vector<std::string>>& parties, int64_t since) {
    Json& all = call.server.shared("rooms");
    const int64_t id = all.addTo("made", 1)["made"].integer();
    return {{"id", id},
            {"model", model.name},
            {"mapId", model.mapId},
            {"mapVersion", "1"},
            {"made", call.server.now()},
            {"battle", battleOf(call, model, teamsOf(call.server, model, parties, since))}};
}

void openRoom(Call& call, const RoomMode& model, const std::vector<std::vector<std::string>>& parties, int64_t since) {
    const Json room = newRoom(call, model, parties, since);
    std::vector<std::string> players;
    for (const auto& party : parties)
        std::ranges::copy_if(party, std::back_inserter(players),
                             [](const std::string& accid) { return !Resident::byId(accid); });
    Matches::of(call.server).open(room, players);
    for (const auto& party : parties)
        for (const std::string& accid : party) {
            if (Resident::byId(accid)) continue;
            // Who came with friends did so, whoever of them leaves first.
            Json& account = call.server.account(accid).set("room", Json(room).set("together", party.size() > 1));
            account.set("leftHall", true);
            SoloMatches::end(account, call.server);
            announce(call, accid, room);
        }
}

// Some seconds later the team plays, with all others who wait. Whoever has lost the connection is waited for.
Json tryOpenRoom(Call& call) {
    const RoomMode& model = roomModeOf(call.params["gameModel"].text());
    auto stillWaits = [&] { return queue(call.server, model)[call.accid]["since"] == call.params["since"]; };
    if (!stillWaits()) return ok();
    const MatchCandidates all = findCandidates(call, model);
    for (const std::string& one : all.owners) queue(call.server, model).erase(one);
    if (!all.parties.empty()) openRoom(call, model, all.parties, all.since);
    if (!stillWaits()) return ok();
    const Json party = queue(call.server, model)[call.accid];
    if (isActive(call.server, party)) {
        call.server.schedule(call.accid, kOpenRoomLink, call.params, kRetrySeconds);
        return ok();
    }
    queue(call.server, model).erase(call.accid);
    for (const Json& one : party["members"]) call.push(one.text(), Messages::CancleMatching, {{"accid", ""}});
    return ok();
}

// Who comes without a room, after a lost connection or alone, gets the one there is, or a new one.
void join(Call& call) {
    enum { learnt = 2 };
    const Json room = Matches::of(call.server).roomOf(call.accid, false);
    const bool learns = !call.account.has("room") && call.account["locks"]["27"].integer(learnt) < learnt;
    if (room.exists()) announce(call, call.accid, room);
    // The first match of the black hole is a guide, which everybody plays alone.
    else if (learns) announce(call, call.accid, newRoom(call, roomModeOf("devour"), {{call.accid}}, call.server.now()));
    else openRoom(call, roomModeOf(call.account["room"]["model"].text()), {{call.accid}}, call.server.now());
}

// What the black hole's matching screen shows: how many are there, and who they are. The seats fill up before the match begins.
Json matchingScreenInfo(Call& call) {
    constexpr int kEachSecond = 5;
    const RoomMode& model = roomModeOf("devour");
    Json info{{"now", call.server.now() / 1000}};
    const MatchCandidates all = findCandidates(call, model);
    const auto own =
        std::ranges::find_if(all.parties, [&](const auto& party) { return std::ranges::count(party, call.accid) > 0; });
    if (own == all.parties.end()) return ok(info);
    std::vector<std::string> players = teamsOf(call.server, model, all.parties, all.since)[0];
    const auto self = std::ranges::find(players, call.accid);
    std::rotate(players.begin(), self, self + 1);
    Json heads = Json::list(), shown = Json::object();
    for (const std::string& accid : players) {
        const Json card = cardOf(call.server, accid);
        heads.push({{"figure_url", card["figure_url"]}, {"picFrameId", card["picFrameId"]}});
    }
    for (int second = 1; second <= int(model.latest); ++second)
        shown.set(std::to_string(second), std::min(model.seats, second * kEachSecond));
    int64_t here = 0;
    for (const auto& party : all.parties) here += int64_t(party.size());
    return ok(info.set("time", all.since / 1000)
                  .set("avatarUrlList", heads)
                  .set("totalPlayer", here)
                  .set("aiAddConf", shown));
}

// --- How it ended

// Those of the last match can be invited to the next one; of the black hole's forty the nearest.
void storeRecentPlayers(Call& call, const Json& room) {
    enum Met : int { bestMate = 1, bestRival, mate, rival };
    constexpr int kMost = 20;
    constexpr int64_t kOnlineMillis = 15 * 60'000;
    int64_t own = 0;
    for (const Json& seat : room["battle"])
        if (seat["accid"] == call.accid) own = seat["teamId"].integer();
    Json met = Json::list();
    for (const Json& seat : room["battle"]) {
        if (seat["accid"] == call.accid || met.size() == kMost) continue;
        const bool best = call.params["best"].contains(seat["accid"].text());
        const Met as = seat["teamId"] == own ? (best ? bestMate : mate) : best ? bestRival : rival;
        met.push({{"accid", seat["accid"]}, {"evaluate_type", int(as)}});
        if (Resident::byId(seat["accid"].text()))
            call.server.runtimeState<OnlineAfterMatch>().until[seat["accid"].text()] =
                call.server.steadyNow() + kOnlineMillis;
    }
    call.account.ensure("met").set(room["model"].text(), met);
}

Json recentPlayers(Call& call, const RoomMode& model) {
    Json list = Json::list();
    for (const Json& one : call.account["met"][model.name]) {
        const std::string accid = one["accid"].text();
        Json row = cardOf(call.server, accid);
        row.set("danId", (model.teams > 1 ? tierOf(call.server, accid) : blackHoleTierOf(call.server, accid))["id"])
            .set("onlineStatus", onlineStatusOf(call.server, accid))
            .set("evaluate_type", one["evaluate_type"]);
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

// As the server has played it. Each room ends once; `status` 1: this player has a part in it.
Json settle(Call& call) {
    const Json room = call.account["room"];
    if (room["id"] != call.params["roomId"]) return ok();
    returnResidentsToTeam(call);
    call.account.erase("room");
    if (call.params["status"].text() != "1") return ok();
    storeRecentPlayers(call, room);
    const Json& log = call.params;
    const bool hole = room["model"] == "devour";
    hole ? endBlackHoleSeason(call) : endRankedSeason(call);
    countMatch(call, {.mode = arena::ModeId(log["fightModel"].integer()),
                      .seconds = log["gameTime"].integer(),
                      .length = log["len"].integer(),
                      .kills = log["kill"].integer(),
                      .place = log["place"].integer(),
                      .stars = log["stars"].integer()});
    hole ? settleBlackHoleMatch(call, room["together"].flag()) : settleTeamMatch(call);
    return ok();
}

// What a game says of a match pays nothing. It may say so late, when its player is in the next one already.
Json handleGameLog(Call& call) {
    enum { left = 2 };
    const Json room = roomOf(call.server, call.accid);
    if (call.params["status"].integer() == left && room.exists() &&
        room["id"].integer() == call.params["roomId"].integer()) {
        returnResidentsToTeam(call);
        leaveMatch(call);
    }
    return Json(ok()).set("status", 0);  // else the game sends it again
}

// --- Matches that are played alone: who is in one waits for no other, and is not to be asked into a team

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
    on.message(Messages::BattleResurrection, [](Call& call) {  // the black hole's are granted by a link
        if (roomOf(call.server, call.accid)["model"] == "rank") Matches::of(call.server).revive(call.accid, true);
    });
    on.link(kOpenRoomLink, tryOpenRoom);
    on.link("gameConfig", [](Call&) { return ok({{"settings", Json::object()}}); });  // those that the game brings hold
    on.link("recent_list", [](Call& call) { return recentPlayers(call, roomModeOf("rank")); });
    on.link("devour_recent_list", [](Call& call) { return recentPlayers(call, roomModeOf("devour")); });
    on.link("devour_getRoomInfo", matchingScreenInfo);
    on.link("game_log", handleGameLog);
    on.link(kMatchOver, settle);
});
}  // namespace

Json roomOf(LocalServer& server, const std::string& accid) { return Matches::of(server).roomOf(accid); }

bool isSearching(LocalServer& server, const std::string& accid) { return searchOf(server, accid).model; }

void cancelSearch(Call& call, const std::string& accid) {
    Search party = searchOf(call.server, accid);
    if (party.model) queue(call.server, *party.model).erase(party.owner);
    else party.members = {accid};  // whose game believes so
    sendToAll(call, party.members, Messages::CancleMatching, {{"accid", call.accid}});
}

void cancelBlackHoleSearch(Call& call) {
    if (searchOf(call.server, call.accid).model == &roomModeOf("devour")) cancelSearch(call, call.accid);
}

bool isInMatch(LocalServer& server, const std::string& accid) {
    return roomOf(server, accid).exists() || server.readAccount(accid)["playsAlone"].flag();
}

bool hasLeftHall(LocalServer& server, const std::string& accid) {
    return isInMatch(server, accid) || server.readAccount(accid)["leftHall"].flag();
}

void markBackInHall(Call& call) {
    leaveSoloMatch(call);  // not every mode tells that its match is over
    call.account.erase("leftHall");
}

void leaveMatch(Call& call) {
    abandonBlackHoleMatch(call);
    Matches::of(call.server).leave(call.accid);
    call.account.erase("room");
}
