// The logins of the three sockets, and what a player is told who is in no room and no match.

#include <algorithm>
#include <set>

#include "native/Messages.h"
#include "server/features/Chat.h"
#include "server/features/Families.h"
#include "server/features/Matches.h"
#include "server/features/Paces.h"
#include "server/features/Rooms.h"
#include "server/features/Teams.h"
#include "server/LocalServer.h"
#include "server/Names.h"
#include "server/Requests.h"

namespace {
Json gameLogin(Call& call) {
    Json known{{"data", {{"extraInfo", {{"totalMatchTimes", call.account["progress"]["teamMatches"].integer()}}}}}};
    enum { idle = 1, matching, playing };
    enum { rankedTeams = 1, blackHole = 5 };
    const Json room = roomOf(call.server, call.accid);
    // Who waited when the connection broke goes on waiting.
    return {{"roomId", room["id"].integer()},
            {"mode", !room.exists()              ? 0
                     : room["model"] == "devour" ? blackHole
                                                 : rankedTeams},
            {"state", room.exists()                    ? playing
                      : waits(call.server, call.accid) ? matching
                                                       : idle},
            {"jsonStr", known.dump()}};
}

// Broadcast, server, friends, family.
Json channelsOf(const Json& account) {
    std::string family = account["familyId"].text();
    return Json::list({"area_1", "server_1_1", "friend_0", family.empty() ? "family_0" : "group_" + family});
}

// A notice of one player to all who are there, or to some.
void relay(Call& call) {
    enum { everybody = 1 };
    constexpr size_t kLongest = 2000, kMostReceivers = 200;  // bytes
    constexpr int kOften = 10, kOftenToAll = 40;             // in ten seconds; these of all players
    const Json notice{{"type", call.params["type"].integer()}, {"msg", call.params["msg"].text()}};
    if (notice["msg"].text().size() > kLongest || !inPace(call, "notices", kOften, 10'000)) return;
    if (notice["type"] == everybody) {
        if (inPace(call.server, "notices to everybody", kOftenToAll, 10'000))
            call.server.tellAll(Channel::game, Messages::SendSysMsg, notice);
        return;
    }
    std::vector<std::string> receivers;
    if (call.params["accid"].isList())
        for (const Json& one : call.params["accid"])
            if (receivers.size() < kMostReceivers && !std::ranges::count(receivers, one.text()))
                receivers.push_back(one.text());
    call.server.tell(Channel::game, receivers, Messages::SendSysMsg, notice);
}

struct Guests {
    explicit Guests(LocalServer&) {}
    std::set<std::string> there = {};
};

// Who keeps a server for friends reads who comes and goes. Who logs in on another device, or before a broken line was
// noticed, has been there all the time.
void tellKeeper(Call& call, bool comes) {
    const ServerOptions& options = call.server.options();
    std::set<std::string>& there = call.server.running<Guests>().there;
    const bool news = comes ? there.insert(call.accid).second : there.erase(call.accid) > 0;
    if (!news || !options.forFriends || !options.log) return;
    options.log(nameIn(call.account["user"]["nickname"].text()) + (comes ? " has come" : " has gone") +
                "; playing now: " + std::to_string(there.size()));
}

Feature connections("connections", [](Replies& on) {
    on.newAccount([](Json& account) { account.set("progress", {{"teamMatches", 0}}); });
    on.message(Messages::LoginIn, [](Call& call) {
        const Json answer = gameLogin(call);
        leaveTeam(call);  // one who comes back is in none
        call.answer(Messages::LoginIn, answer);
        tellWhoWasAway(call);
        tellKeeper(call, true);
    });
    on.gone([](Call& call) { tellKeeper(call, false); });
    on.message(Messages::SendSysMsg, relay);
    on.message(Messages::LoginInChat, [](Call& call) {
        call.answer(Messages::LoginInChat, {{"chatId", channelsOf(call.account)}});
        giveMissed(call);
    });
    on.message(Messages::CrossLogin, [](Call& call) {
        enum { none, starting, running, gone = 4 };
        const Matches& matches = Matches::of(call.server);
        const Json room = matches.roomOf(call.accid, false),
                   lost = call.account["room"];  // when the server was started anew
        const int state = room.exists() ? (matches.begun(room) ? running : starting) : lost.exists() ? gone : none;
        call.answer(Messages::CrossLogin, {{"roomId", (room.exists() ? room : lost)["id"].integer()},
                                           {"state", state},
                                           {"mapid", room["mapId"].integer()},
                                           {"mapversion", room["mapVersion"].text("")}});
    });
    on.message(Messages::GetDataInfo, [](Call& call) {
        call.answer(Messages::GetDataInfo, {{"getType", call.params["getType"].integer()}, {"data", Json::list()}});
    });
});
}  // namespace
