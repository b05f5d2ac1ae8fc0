// The logins of the three sockets, and what a player is told who is in no room and no match.

#include <algorithm>
#include <set>

#include "native/Messages.h"
#include "server/features/Chat.h"
#include "server/features/Families.h"
#include "server/features/Matches.h"
#include "server/features/RateLimits.h"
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
            {"state", room.exists()                          ? playing
                      : isSearching(call.server, call.accid) ? matching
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
    if (notice["msg"].text().size() > kLongest || !withinRateLimit(call, "notices", kOften, 10'000)) return;
    if (notice["type"] == everybody) {
        if (withinRateLimit(call.server, "notices to everybody", kOftenToAll, 10'000))
            call.server.broadcast(Channel::game, Messages::SendSysMsg, notice);
        return;
    }
    std::vector<std::string> receivers;
    if (call.params["accid"].isList())
        for (const Json& one : call.params["accid"])
            if (receivers.size() < kMostReceivers && !std::ranges::count(receivers, one.text()))
                receivers.push_back(one.text());
    call.server.sendMessage(Channel::game, receivers, Messages::SendSysMsg, notice);
}

struct OnlinePlayers {
    explicit OnlinePlayers(LocalServer&) {}
    std::set<std::string> there = {};
};

// Who keeps a server for friends reads who comes and goes. Who logs in on another device, or before a broken line was
// noticed, has been there all the time.
void logPresence(Call& call, bool comes) {
    const ServerOptions& options = call.server.options();
    std::set<std::string>& there = call.server.runtimeState<OnlinePlayers>().there;
    const bool news = comes ? there.insert(call.accid).second : there.erase(call.accid) > 0;
    if (!news || !options.unlockSharedModes || !options.log) return;
    options.log(sanitizeName(call.account["user"]["nickname"].text()) + (comes ? " has come" : " has gone") +
                "; playing now: " + std::to_string(there.size()));
}

Feature connections("connections", [](Handlers& on) {
    on.newAccount([](Json& account) { account.set("progress", {{"teamMatches", 0}}); });
    on.message(Messages::LoginIn, [](Call& call) {
        const Json answer = gameLogin(call);
        leaveTeam(call);  // one who comes back is in none
        call.answer(Messages::LoginIn, answer);
        sendMissedFamilyNews(call);
        logPresence(call, true);
    });
    on.disconnect([](Call& call) { logPresence(call, false); });
    on.message(Messages::SendSysMsg, relay);
    on.message(Messages::LoginInChat, [](Call& call) {
        call.answer(Messages::LoginInChat, {{"chatId", channelsOf(call.account)}});
        sendMissedMessages(call);
    });
    on.message(Messages::CrossLogin, [](Call& call) {
        enum { none, starting, running, gone = 4 };
        const Matches& matches = Matches::of(call.server);
        const Json room = matches.roomOf(call.accid, false),
                   lost = call.account["room"];  // when the server was started anew
        const int state = room.exists() ? (matches.hasBegun(room) ? running : starting) : lost.exists() ? gone : none;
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
