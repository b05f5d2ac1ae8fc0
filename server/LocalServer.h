#pragma once
// The game's servers in one class: the gateway, the HTTP links, three sockets and the resource packs. It keeps one
// account for each player and saves all accounts in one file. It runs inside the game's process, in game time
// (headless), or on network ports (NetworkServer.h).
//
// The features in server/features/ handle the requests. Feature.h lists everything that they can take part in.
//
// The reply to a link without a handler is {"code":0,"message":"","data":{}}. The reply to a message without a handler
// has the same id and the body {}. Both are logged. In replies, "{host}" becomes the server's own address. In requests,
// the address becomes "{host}" again, so that accounts contain no port numbers.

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
#include "server/Feature.h"
#include "server/Ranking.h"
#include "server/Refusal.h"
#include "server/WebReply.h"

// The three socket servers. A player's game has a connection to each.
enum class Channel : int { game, chat, fight };

class LocalServer;

// A request that a handler processes: a link, a message, or an action that the server starts on behalf of a player.
struct Call {
    LocalServer& server;
    std::string link;  // "" for a socket message
    int messageId = 0;
    int connection = 0;  // 0 for a link
    std::string accid;
    Json& account;  // the caller's. Like all others, it is saved after the call, or restored if the call throws
    Json params;    // the parameters of a link, or the body of a message
    std::string nickname = {};  // the player's name as the game knows it; only for links
    // Returns whether data that the player saw, and that the game has sent as the parameter `shown`, is still the same.
    // Returns true if the parameter is missing, because older games don't send it. If this is false, return
    // `outOfDate()`, and the game loads the data again.
    bool isUpToDate(const char* shown, const Json& now) const {
        return !params[shown].isSet() || params[shown].text() == now.text();
    }
    // Returns a number of the request, limited to a range in which sums can't overflow.
    int number(const char* name, int otherwise = 0) const {
        constexpr int64_t kMost = 1'000'000'000;
        return int(std::clamp(params[name].integer(otherwise), -kMost, kMost));
    }
    // Sends a message on the connection from which this one came.
    void answer(int messageId, const Json& body);
    // Sends a message to a player's game.
    void push(const std::string& accid, int messageId, const Json& body);
};

// Replies of a link: success, a refusal with a text for the player, and the refusal after `isUpToDate` was false. If a
// link returns a refusal, the changes that it has made are kept. To undo them, throw a `Refusal` instead.
Json ok(Json data = Json::object());
Json refused(int code, const std::string& message);
Json outOfDate();

// Changes what the server does with a request, for tests and play scripts.
//   reply: sends `body` without calling the handler
//   delay: sends the handler's reply, or `body` if it is given, `seconds` later
//   fail: sends an error without calling the handler
//   lose: calls the handler, but sends an error instead of its reply (only for links)
//   drop: ignores the request and never replies
struct ServerScript {
    enum class Action { reply, delay, fail, lose, drop } action = Action::reply;
    Json body;
    double seconds = 0;
    int times = -1;  // number of requests that it applies to; -1: all until `clearScripts`
};

// Log lines with this prefix repeat a line that a player's game has already logged itself.
inline constexpr std::string_view kGameLogPrefix = "the game of ";

struct ServerOptions {
    std::string accountFile;  // "" keeps the accounts in memory only
    // Replaces an account file in which nothing can be read by a new one. Otherwise, the server doesn't start.
    bool resetIfUnreadable = true;
    std::string packFolder;
    bool veterans = false;  // new accounts belong to experienced players (Veterans.h)
    // Lets new players use ranked teams and the black hole at once. Otherwise, they must unlock these modes first.
    bool unlockSharedModes = false;
    std::function<int64_t()> nowMillis;  // the game's clock if the server runs in its process; otherwise empty
    // Calls a function after some time, on the server's thread.
    std::function<void(double seconds, std::function<void()>)> later;
    std::function<void(const std::string&)> log;
    std::string host = "127.0.0.1";
    int httpPort = 0, gamePort = 0, chatPort = 0, fightPort = 0;  // sent to the games by the gateway
};

class LocalServer {
public:
    // Throws if the accounts can't be loaded, for example AccountsInUse.
    explicit LocalServer(ServerOptions options);
    ~LocalServer();
    ServerOptions& options();

    // `done` may be called during the call or later. It is never called for a dropped request.
    void handleHttp(const std::string& method, const std::string& target, const std::string& body,
                    std::function<void(WebReply)> done);

    using Bytes = std::shared_ptr<const std::string>;  // many clients may get the same message
    using Send = std::function<void(const Bytes&)>;
    // Returns the number of the connection.
    int handleConnect(Channel channel, Send send, std::function<void()> close);
    void receive(int connection, std::string_view bytes);  // part of a stream; a frame may arrive in pieces
    // Like `receive`, but handles at most one frame. If it returns true, call it again with no bytes for the next
    // frame.
    bool receiveFrame(int connection, std::string_view bytes);
    void handleDisconnect(int connection);

    // Returns a player's account for writing. Creates it if it is missing, and saves it after the call. To read only,
    // use `readAccount`, which is cheaper. Both references are valid during the call.
    Json& account(const std::string& accid);
    const Json& readAccount(const std::string& accid) const;  // absent if there is no such account
    bool hasPlayer(const std::string& accid) const;  // whether this is a resident or a player who has an account
    void deleteAccount(const std::string& accid);    // the player begins with a new account next time
    std::vector<std::string> connectedPlayers(Channel channel = Channel::game) const;
    const Ranking& rankedList(const std::string& name) const;                      // includes players who are offline
    int64_t valueOnList(const std::string& name, const std::string& accid) const;  // 0 if the player is not on the list
    // Counts how often the accounts of residents were opened for writing. While the count stays the same, so do the
    // accounts, and values computed from them can be cached.
    int64_t residentWriteCount() const;
    // Returns a record for writing that belongs to no player, such as the list of all families.
    Json& shared(const std::string& name);
    const Json& sharedRecord(const std::string& name) const;
    // Runs a part of a handler. If it throws, undoes the changes to accounts and shared records that it has made, drops
    // its messages, and throws the exception again. Use this if the handler catches the exception.
    void undoIfThrows(const std::function<void()>& action);
    // Calls `fn` each time that changes of the running request are undone, for values that depend on them.
    void whenUndone(std::function<void()> fn);
    bool save();                // false if the file could not be written
    int64_t now() const;        // milliseconds; may jump if the clock is set
    int64_t steadyNow() const;  // milliseconds since some start; never goes back

    // Sends a message to all connections of a player. Returns false if there are none.
    bool sendMessage(Channel channel, const std::string& accid, int messageId, const Json& body);
    void sendMessage(Channel channel, const std::vector<std::string>& accids, int messageId, const Json& body);
    void broadcast(Channel channel, int messageId, const Json& body);
    bool isOnline(const std::string& accid) const;
    // Lets a resident use a link, or send a message if the name is "#id", after some time. Plans survive a restart of
    // the server.
    void scheduleResident(const std::string& resident, double seconds, const std::string& linkOrMessage,
                          Json params = Json::object());
    // Calls a link once on behalf of a player, after some time. Plans survive a restart of the server. The link's name
    // contains a dot, so that clients can't request it.
    void schedule(const std::string& accid, const std::string& link, Json params, double seconds = 0);
    bool sendToConnection(int connection, int messageId, const std::string& body);  // false if the connection is closed

    const Handlers& handlers() const;  // of all features

    // Returns data that a feature keeps only while the server runs. Creates it at the first call.
    template <class T>
    T& runtimeState() {
        std::shared_ptr<void>& state = runtimeStateOf(typeid(T));
        if (!state) state = std::make_shared<T>(*this);
        return *static_cast<T*>(state.get());
    }

    // For tests and play scripts. `linkOrMessage` is the name of a link, "#id" for a message, or the path of any other
    // HTTP request.
    void script(const std::string& linkOrMessage, ServerScript script);
    void clearScripts();
    void pushToAll(int messageId, const Json& body);  // to all game connections, even before their login
    void pushBytes(Channel channel, int messageId, int kind, const std::string& body);
    void disconnectAll(Channel channel);
    std::vector<std::string> unhandledRequests() const;  // links and "#id" messages without a handler

private:
    std::shared_ptr<void>& runtimeStateOf(std::type_index type);

    struct Impl;
    std::unique_ptr<Impl> impl_;
    friend struct Call;
};

std::string hostAndPort(const std::string& host, int port);  // 192.168.1.5:9700, [fd00::5]:9700
