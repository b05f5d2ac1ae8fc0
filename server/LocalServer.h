#pragma once
// The game's servers, small enough to live inside the program: gateway, links, three sockets, resource packs. One
// account record a player, saved to one file. Runs in process (headless, in game time) or on ports of its own
// (NetworkServer.h); the same code answers.
//
// Each feature registers its replies in one file under server/features/:
//
//     static Feature sign("sign", [](Replies& on) {
//         on.link("sign_index", [](Call& call) { return ok({{"days", call.account["sign"]["days"].integer()}}); });
//         on.message(1105, [](Call& call) { call.answer(1105, {{"code", 0}}); });
//     });
//
// The residents (Residents.h) are players, too, whom nobody plays. A feature says in its own file what they have of it,
// how they take what they are told, and what they do by themselves; they do it as a player's game does, with links and
// messages, in the game's time:
//
//     on.resident([](Json& account, const Resident& who) { account.set("motto", kMottos[who.pick("motto", 20)]); });
//     on.hears(Messages::BeInvitation, [](Call& call) {
//         call.server.act(call.accid, 3, "#1023", {{"teamId", call.params["teamId"]}, {"isAgree", true}});
//     });
//     on.habit(40, [](Call& call) { say(call, kLines); });  // each 40 seconds or so, somebody who is online
//
// A link that nobody registered answers {"code":0,"message":"","data":{}}, a message its own id with {}; both are named
// in the log. "{host}" in an answer becomes the server's own address, and back again in what comes in, so that accounts
// keep no port numbers.

#include <algorithm>
#include <cstdint>
#include <functional>
#include <map>
#include <memory>
#include <string>
#include <string_view>
#include <typeindex>
#include <vector>

#include "engine/io/Json.h"
#include "server/Ranking.h"
#include "server/WebReply.h"

enum class Channel : int { game, chat, fight };

class LocalServer;
struct Resident;

struct Call {
    LocalServer& server;
    std::string link;  // or "" for a socket message
    int messageId = 0;
    int connection = 0;  // 0 for a link
    std::string accid;
    Json& account;              // the caller's record; saved after the call, and as before it when the call throws
    Json params;                // the request's parameters, or the message's body
    std::string nickname = {};  // that the caller's phone knows the player by; of a link only
    // What the player had on the screen, and the game sent along, is still so. True where it names nothing, as older games
    // do. Else answer `outOfDate()`: the game then asks afresh.
    bool isUpToDate(const char* shown, const Json& now) const {
        return !params[shown].isSet() || params[shown].text() == now.text();
    }
    // One of the request's numbers, in a range that leaves room to reckon with it.
    int number(const char* name, int otherwise = 0) const {
        constexpr int64_t kMost = 1'000'000'000;
        return int(std::clamp(params[name].integer(otherwise), -kMost, kMost));
    }
    void answer(int messageId, const Json& body);                          // to the caller's own connection
    void push(const std::string& accid, int messageId, const Json& body);  // to another player's game connection
};

Json ok(Json data = Json::object());
Json refused(int code, const std::string& message);
Json outOfDate();

struct Handlers {
    std::function<void(const std::string& link, std::function<Json(Call&)>)> link;
    std::function<void(int messageId, std::function<void(Call&)>)> message;
    std::function<void(std::function<void(Json& account)>)>
        newAccount;  // fills in this feature's part of a fresh record
    // ... and of a resident's, after that. It must not depend on the time.
    std::function<void(std::function<void(Json& account, const Resident& who)>)> newResident;
    // ... and what follows from the rest of the record, once all features have told theirs.
    std::function<void(std::function<void(Json& account, const Resident& who)>)> finishResident;
    std::function<void(int messageId, std::function<void(Call&)>)> residentMessage;
    std::function<void(double seconds, std::function<void(Call&)>)> residentHabit;  // only while a player is there
    std::function<void(std::function<void(Call&)>)> disconnect;  // a player's connection to the game server is lost
    // The lists that somebody with this record is on, and with how much: asked for by their names (LocalServer::list).
    std::function<void(std::function<void(const Json& account, const EnterList& enter)>)> enterLists;
};

class Feature {
public:
    Feature(const char* name, std::function<void(Handlers&)> fill);
};

// What a test or a play script does to one answer.
//   reply  `body` answers, the feature is not asked
//   delay  the answer leaves `seconds` later (`body` in its place, when given)
//   fail   a broken answer, the feature is not asked
//   lose   the feature does what it is asked, and its answer gets lost (links alone)
//   drop   the request is lost on its way, and no answer ever comes
struct ServerScript {
    enum class Action { reply, delay, fail, lose, drop } action = Action::reply;
    Json body;
    double seconds = 0;
    int times = -1;  // how often; -1: until cleared
};

// So begins a line of the log that only repeats what a player's game has already told in its own.
inline constexpr std::string_view kGameLogPrefix = "the game of ";

struct ServerOptions {
    std::string accountFile;             // "": in memory only
    bool resetIfUnreadable = true;       // when nothing of that file can be read; else there is no server
    std::string packFolder;              // the resource packs that it offers
    bool veterans = false;               // new accounts have played for a while (Veterans.h)
    bool unlockSharedModes = false;      // who play together: nobody has to open the modes in which they meet
    std::function<int64_t()> nowMillis;  // the game's clock, when it lives in process
    std::function<void(double seconds, std::function<void()>)>
        later;  // runs something after some time, on the server's thread
    std::function<void(const std::string&)> log;
    std::string host = "127.0.0.1";
    int httpPort = 0, gamePort = 0, chatPort = 0, fightPort = 0;  // what the gateway tells the clients
};

class LocalServer {
public:
    explicit LocalServer(ServerOptions options);  // throws when the accounts can't be kept, AccountsInUse among others
    ~LocalServer();
    ServerOptions& options();

    // `done` may come inside the call, later, or (a dropped request) never.
    void handleHttp(const std::string& method, const std::string& target, const std::string& body,
                    std::function<void(WebReply)> done);

    using Bytes = std::shared_ptr<const std::string>;  // many may get the same
    using Send = std::function<void(const Bytes&)>;
    int handleConnect(Channel channel, Send send, std::function<void()> close);  // a client has connected; its number
    void receive(int connection, std::string_view bytes);                        // a stream: frames may come in pieces
    bool receiveFrame(int connection, std::string_view bytes);  // no more than a frame. True: call again, with nothing
    void handleDisconnect(int connection);

    // A player's record, to be written: made when missing, and saved after the call. Who only reads asks for `record`, which
    // costs nothing; what is read stays good while the call lasts.
    Json& account(const std::string& accid);
    const Json& readAccount(const std::string& accid) const;  // absent when there is nobody
    bool knows(const std::string& accid) const;               // a player who has been here, or a resident
    void deleteAccount(const std::string& accid);             // the next who comes begins anew
    std::vector<std::string> connectedPlayers(
        Channel channel = Channel::game) const;                // the ids of the players who are connected
    const Ranking& rankedList(const std::string& name) const;  // of all who have ever been here
    int64_t valueOnList(const std::string& name, const std::string& accid) const;  // with how much; 0: not there
    Json& shared(const std::string& name);  // a record that belongs to nobody: all families, a channel's talk
    const Json& sharedRecord(const std::string& name) const;  // the same, only to be read
    bool save();                                              // false: the old file is still there
    int64_t now() const;                                      // milliseconds; may be set back
    int64_t steadyNow() const;  // milliseconds that only go on, for as long as the server runs

    // To the connections of one player; false when there is none.
    bool sendMessage(Channel channel, const std::string& accid, int messageId, const Json& body);
    void sendMessage(Channel channel, const std::vector<std::string>& accids, int messageId, const Json& body);
    void broadcast(Channel channel, int messageId, const Json& body);
    bool isOnline(const std::string& accid) const;
    // A resident does this some time from now: a link, or a message by "#id". It stays planned over a restart.
    void scheduleResident(const std::string& resident, double seconds, const std::string& linkOrMessage,
                          Json params = Json::object());
    // The server itself settles something for a player, once, so long from now, and over a restart, too. Its name has a
    // point in it: no client can ask for such a link.
    void schedule(const std::string& accid, const std::string& link, Json params, double seconds = 0);
    bool sendToConnection(int connection, int messageId, const std::string& body);  // false: it has gone

    // What a feature keeps only as long as the server runs; made when it is first asked for.
    template <class T>
    T& runtimeState() {
        std::shared_ptr<void>& kept = runtimeStateOf(typeid(T));
        if (!kept) kept = std::make_shared<T>(*this);
        return *static_cast<T*>(kept.get());
    }

    // For tests and play scripts. A link by name, a message by "#id", anything else on the web by its path.
    void script(const std::string& linkOrMessage, ServerScript script);
    void clearScripts();
    void pushToAll(int messageId, const Json& body);  // to every game connection
    void pushBytes(Channel channel, int messageId, int kind, const std::string& body);
    void disconnectAll(Channel channel);  // cuts every connection of the kind
    std::vector<std::string> unhandledRequests()
        const;  // links and "#id" messages that nobody registered, as asked for

private:
    std::shared_ptr<void>& runtimeStateOf(std::type_index type);

    struct Body;
    std::unique_ptr<Body> body_;
    friend struct Call;
};

std::string hostAndPort(const std::string& host, int port);  // 192.168.1.5:9700, [fd00::5]:9700
