// Logins on the three sockets, and notices that players send to each other.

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
    Json extraInfo{{"data", {{"extraInfo", {{"totalMatchTimes", call.account["progress"]["teamMatches"].integer()}}}}}};
    enum State { idle = 1, matching, playing };
    enum Mode { none, rankedTeams, blackHole = 5 };
    const Json room = roomOf(call.server, call.accid);
    Mode mode = none;
    // A search continues after a broken connection.
    State state = isSearching(call.server, call.accid) ? matching : idle;
    if (room.exists()) {
        mode = room["model"] == "devour" ? blackHole : rankedTeams;
        state = playing;
    }
    call.account.set("roomModelAtLogin", room["model"].text());  // the game will ask for this room
    return {
        {"roomId", room["id"].integer()}, {"mode", int(mode)}, {"state", int(state)}, {"jsonStr", extraInfo.dump()}};
}

// Returns the channels for broadcasts, the server, friends and the family.
Json channelsOf(const Json& account) {
    std::string family = account["familyId"].text();
    return Json::list({"area_1", "server_1_1", "friend_0", family.empty() ? "family_0" : "group_" + family});
}

// Passes a player's notice on to everybody or to some players.
void relay(Call& call) {
    enum { everybody = 1 };
    constexpr size_t kMaxBytes = 2000, kMaxReceivers = 200;
    // The limits for ten seconds: for one player, and for notices to everybody from all players.
    constexpr int kMaxNotices = 10, kMaxNoticesToAll = 40;
    const Json notice{{"type", call.params["type"].integer()}, {"msg", call.params["msg"].text()}};
    if (notice["msg"].text().size() > kMaxBytes || !withinRateLimit(call, "notices", kMaxNotices, 10'000)) return;
    if (notice["type"] == everybody) {
        if (withinRateLimit(call.server, "notices to everybody", kMaxNoticesToAll, 10'000))
            call.server.broadcast(Channel::game, Messages::SendSysMsg, notice);
        return;
    }
    std::vector<std::string> receivers;
    if (call.params["accid"].isList())
        for (const Json& receiver : call.params["accid"])
            if (receivers.size() < kMaxReceivers && !std::ranges::count(receivers, receiver.text()))
                receivers.push_back(receiver.text());
    call.server.sendMessage(Channel::game, receivers, Messages::SendSysMsg, notice);
}

struct OnlinePlayers {
    explicit OnlinePlayers(LocalServer&) {}
    std::set<std::string> ids = {};
};

// On a server for friends, logs when players come online and when they leave. A player who logs in on another device,
// or before the server has noticed a broken connection, was online all the time.
void logPresence(Call& call, bool isLogin) {
    const ServerOptions& options = call.server.options();
    std::set<std::string>& online = call.server.runtimeState<OnlinePlayers>().ids;
    const bool hasChanged = isLogin ? online.insert(call.accid).second : online.erase(call.accid) > 0;
    if (!hasChanged || !options.unlockSharedModes || !options.log) return;
    options.log(sanitizeName(call.account["user"]["nickname"].text()) + (isLogin ? " has joined" : " has left") +
                "; players online: " + std::to_string(online.size()));
}

Feature connections("connections", [](Handlers& on) {
    on.newAccount([](Json& account) { account.set("progress", {{"teamMatches", 0}}); });
    on.message(Messages::LoginIn, [](Call& call) {
        const Json answer = gameLogin(call);
        leaveTeam(call);  // a player who logs in is in no team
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
        enum State { none, starting, running, gone = 4 };
        const Matches& matches = Matches::of(call.server);
        const Json room = matches.roomOf(call.accid, false),
                   lostRoom = call.account["room"];  // set if the server was restarted during a match
        State state = lostRoom.exists() ? gone : none;
        if (room.exists()) state = matches.hasBegun(room) ? running : starting;
        call.answer(Messages::CrossLogin, {{"roomId", (room.exists() ? room : lostRoom)["id"].integer()},
                                           {"state", int(state)},
                                           {"mapid", room["mapId"].integer()},
                                           {"mapversion", room["mapVersion"].text("")}});
    });
    on.message(Messages::GetDataInfo, [](Call& call) {
        call.answer(Messages::GetDataInfo, {{"getType", call.params["getType"].integer()}, {"data", Json::list()}});
    });
});
}  // namespace
