// From a team that waits to the room that its match takes place in. Who waits at the same time plays in the same room;
// residents take the other seats. The game tells how a match has ended, and ranked stars follow from that.

#include <set>

#include "native/Messages.h"
#include "server/Economy.h"
#include "server/features/History.h"
#include "server/features/Mail.h"
#include "server/features/Rooms.h"
#include "server/features/Teams.h"
#include "server/features/Tiers.h"
#include "server/World.h"

namespace {
constexpr int kTeams = 3, kSeats = 5;
constexpr int64_t kLongestMatch = 8 * 60'000;  // milliseconds
constexpr double kWaits[] = {4, 9};            // seconds until there are enough players
constexpr const char* kDue = "match_ready";    // a resident's word: nobody else may say it
constexpr int kTeamMap = 1;
constexpr int kStars[] = {1, 0, -1};           // by a team's place

Json& queue(Call& call) { return call.server.shared("matching"); }  // by the owner of the team

void tellAll(Call& call, const std::vector<std::string>& members, int message, const Json& body) {
    for (const std::string& one : members) {
        if (one == call.accid) call.answer(message, body);
        else call.push(one, message, body);
    }
}

// --- Waiting

void wait(Call& call) {
    const std::vector<std::string> party = partyOf(call.server, call.accid);
    if (party[0] != call.accid) return;  // its owner decides
    const int64_t now = call.server.now();
    Json members = Json::list();
    for (const std::string& one : party) members.push(one);
    queue(call).set(call.accid, {{"since", now}, {"members", members}});
    tellAll(call, party, Messages::Matching, {{"isMatching", true}});
    const Resident keeper{1};
    call.server.act(keeper.accid(), kWaits[0] + keeper.pick(std::to_string(now), int(kWaits[1] - kWaits[0])),
                    kDue, {{"owner", call.accid}, {"since", now}});
}

void stopWaiting(Call& call) {
    const std::vector<std::string> party = partyOf(call.server, call.accid);
    queue(call).erase(party[0]);
    tellAll(call, party, Messages::CancleMatching, {{"accid", call.accid}});
}

// --- The room

Json seatOf(Call& call, const std::string& accid, int team, int index) {
    const Json& account = call.server.account(accid);
    const Json card = cardOf(call.server, accid);
    return {{"accid", accid},
            {"teamId", team},
            {"index", index},
            {"nickname", card["nickname"]},
            {"headUrl", card["figure_url"]},
            {"rankId", tierOf(account)["id"]},
            {"skinId", account["skins"]["worn"].integer(1)},
            {"killSkinId", account["skins"]["killSkin"]},
            {"dressLv", card["dress_lv"]},
            {"dressVal", card["dress_lv"].integer() * 100},
            {"extraInfo", Json{{"picFrameId", card["picFrameId"]}, {"pendant_id", account["skins"]["pendant"]}}.dump()}};
}

// Each party stays together; the smallest team takes the next one.
Json battleOf(Call& call, const std::vector<std::vector<std::string>>& parties) {
    std::vector<std::vector<std::string>> teams(kTeams);
    for (const auto& party : parties) {
        auto smallest = std::ranges::min_element(teams, {}, &std::vector<std::string>::size);
        smallest->insert(smallest->end(), party.begin(), party.end());
    }
    int next = Resident{2}.pick(std::to_string(call.server.now()), kResidents);
    std::set<std::string> taken;
    for (const auto& party : parties) taken.insert(party.begin(), party.end());
    auto somebody = [&] {  // of those who are there, while there are any
        for (int tried = 0;; ++tried) {
            const Resident who{1 + next++ % kResidents};
            const bool there = tried >= kResidents || who.online(call.server.now());
            if (there && taken.insert(who.accid()).second) return who.accid();
        }
    };
    Json battle = Json::list();
    int index = 0;
    for (int team = 0; team < kTeams; ++team) {
        while (teams[size_t(team)].size() < kSeats) teams[size_t(team)].push_back(somebody());
        for (const std::string& accid : teams[size_t(team)]) battle.push(seatOf(call, accid, team + 1, ++index));
    }
    return battle;
}

void announce(Call& call, const std::string& accid, const Json& room) {
    call.push(accid, Messages::CreateRoom,
              {{"roomId", room["id"]},
               {"mapId", room["mapId"]},
               {"ver", 0},
               {"battle", room["battle"]},
               {"fightroomip", call.server.options().host},
               {"fightroomport", call.server.options().fightPort}});
}

void open(Call& call, const std::vector<std::vector<std::string>>& parties) {
    Json& all = call.server.shared("rooms");
    const int64_t id = all.add("made", 1)["made"].integer();
    const Json room{{"id", id},
                    {"model", "rank"},
                    {"mapId", kTeamMap},
                    {"mapVersion", "1"},
                    {"made", call.server.now()},
                    {"battle", battleOf(call, parties)}};
    for (const auto& party : parties) {
        for (const std::string& accid : party) {
            if (Resident::byId(accid)) continue;
            call.server.account(accid).set("room", room);
            announce(call, accid, room);
        }
    }
}

// Some seconds later the team plays, with all others who wait.
void ready(Call& call) {
    if (!Resident::byId(call.accid)) return;
    const Json waiting = queue(call);
    if (waiting[call.params["owner"].text()]["since"] != call.params["since"]) return;
    std::vector<std::vector<std::string>> parties;
    for (const auto& [owner, party] : waiting.members()) {
        if (parties.size() == kTeams) break;
        std::vector<std::string> members;
        for (const Json& one : party["members"]) members.push_back(one.text());
        if (owner == call.params["owner"].text()) parties.insert(parties.begin(), members);
        else parties.push_back(members);
        queue(call).erase(owner);
    }
    open(call, parties);
}

// Who comes without a room, after a lost connection or alone, gets the one there is, or a new one.
void join(Call& call) {
    if (!roomOf(call).exists()) open(call, {{call.accid}});
    else announce(call, call.accid, roomOf(call));
}

// --- How it ended

// Those of the last match can be invited to the next one.
void remember(Call& call, const Json& battle) {
    constexpr int kTeammate = 3, kOpponent = 4;
    int64_t own = 0;
    for (const Json& seat : battle)
        if (seat["accid"] == call.accid) own = seat["teamId"].integer();
    Json met = Json::list();
    for (const Json& seat : battle) {
        if (seat["accid"] == call.accid) continue;
        met.push({{"accid", seat["accid"]}, {"evaluate_type", seat["teamId"] == own ? kTeammate : kOpponent}});
    }
    call.account.set("lately", met);
}

Json lately(Call& call) {
    Json list = Json::list();
    for (const Json& one : call.account["lately"]) {
        const std::string accid = one["accid"].text();
        Json row = cardOf(call.server, accid);
        row.set("danId", tierOf(call.server.account(accid))["id"])
            .set("onlineStatus", call.server.online(accid) ? 1 : 0)
            .set("evaluate_type", one["evaluate_type"])
            .set("is_tiktok", 0);
        list.push(row);
    }
    return ok({{"list", list}});
}

void settleTeamMatch(Call& call) {
    const Json room = roomOf(call);
    if (!room.exists() || room["model"] != "rank") return;
    call.account.erase("room");
    if (call.params["status"].text() != "1") return;
    remember(call, room["battle"]);
    countMatch(call);
    call.account.put("progress").add("teamMatches", 1);
    const int64_t place = std::clamp<int64_t>(call.params["place"].integer(kTeams), 1, kTeams);
    Json& rank = call.account.put("rank");
    rank.set("stars", std::max<int64_t>(1, rank["stars"].integer(1) + kStars[place - 1]));
    score(call.account, "teamStars", rank["stars"].integer(), call.server.now());
    if (!stillPaid(call)) return;
    addPaid(call);
    Goods pay = Economy::goods(place == 1 ? "match.team.won" : "match.team.lost");
    if (call.params["mvp"].flag()) pay.gold += Economy::goods("match.team.mvp").gold;
    addToMail(call, "组队排位奖金", "每一局都有奖金，攒在这封信里，随时来领。", pay);
}

Feature rooms("rooms", [](Replies& on) {
    on.message(Messages::Matching, wait);
    on.message(Messages::CancleMatching, stopWaiting);
    on.message(Messages::JoInRoom, join);
    on.link(kDue, [](Call& call) {
        ready(call);
        return ok();
    });
    on.link("recent_list", lately);
    on.link("game_log", [](Call& call) {
        if (call.params["fightModel"].integer() == 1) settleTeamMatch(call);
        Json taken = ok();
        taken.set("status", 0);  // else the game sends it again
        return taken;
    });
});
}  // namespace

Json roomOf(Call& call) {
    const Json room = call.account["room"];
    return room.exists() && call.server.now() - room["made"].integer() < kLongestMatch ? room : Json();
}
