#pragma once
// The game's servers, small enough to live inside the program: gateway, links, three sockets, resource packs. One account record a
// player, saved to one file. Runs in process (headless, in game time) or on loopback ports (Network.h); the same code answers.
//
// Each feature registers its replies in one file under server/features/:
//
//     static Feature sign("sign", [](Replies& on) {
//         on.link("sign_index", [](Call& call) { return ok({{"days", call.account["sign"].value("days", 0)}}); });
//         on.message(1105, [](Call& call) { call.answer(1105, {{"code", 0}}); });
//     });
//
// A link that nobody registered answers {"code":0,"message":"","data":{}} and is named in the log.

#include <cstdint>
#include <functional>
#include <map>
#include <memory>
#include <nlohmann/json.hpp>
#include <string>
#include <vector>

using ordered = nlohmann::ordered_json;

enum class Channel : int { game, chat, fight };

class LocalServer;

struct Call {
    LocalServer& server;
    std::string link;      // or "" for a socket message
    int message = 0;
    int connection = 0;    // 0 for a link
    std::string accid;
    ordered& account;      // the caller's record; changes are saved after the call
    ordered params;        // the request's parameters, or the message's body
    void answer(int messageId, const ordered& body);                       // to the caller's own connection
    void push(const std::string& accid, int messageId, const ordered& body);  // to another player's game connection
};

ordered ok(ordered data = ordered::object());
ordered refused(int code, const std::string& message);

struct Replies {
    std::function<void(const std::string& link, std::function<ordered(Call&)>)> link;
    std::function<void(int messageId, std::function<void(Call&)>)> message;
    std::function<void(std::function<void(ordered& account)>)> newAccount;  // fills in this feature's part of a fresh record
};

class Feature {
public:
    Feature(const char* name, std::function<void(Replies&)> fill);
};

// What a test or a play script does to one answer.
struct Script {
    enum class What { reply, delay, fail, drop } what = What::reply;
    ordered body;
    double seconds = 0;
    int times = -1;  // how often; -1: until cleared
};

struct ServerOptions {
    std::string accountFile;                      // "": in memory only
    std::string packFolder;                       // the resource packs that it offers
    std::function<int64_t()> nowMillis;           // the game's clock, when it lives in process
    std::function<void(double seconds, std::function<void()>)> later;  // runs something after some time, on the server's thread
    std::function<void(const std::string&)> log;
    std::string host = "127.0.0.1";
    int httpPort = 0, gamePort = 0, chatPort = 0, fightPort = 0;  // what the gateway tells the clients
};

struct WebAnswer {
    int status = 200;
    std::string body, type = "application/json";
};

class LocalServer {
public:
    explicit LocalServer(ServerOptions options);
    ~LocalServer();
    ServerOptions& options();

    void web(const std::string& method, const std::string& target, const std::string& body,
             std::function<void(WebAnswer)> done);

    using Send = std::function<void(std::string bytes)>;
    int open(Channel channel, Send send, std::function<void()> close);  // a client connected; its number
    void receive(int connection, std::string_view bytes);               // a stream: frames may come in pieces
    void closed(int connection);

    ordered& account(const std::string& accid);  // made when missing
    void save();
    int64_t now() const;  // milliseconds

    // For tests and play scripts. A link by name, a message by "#id".
    void script(const std::string& linkOrMessage, Script script);
    void clearScripts();
    void push(int messageId, const ordered& body);  // to every game connection
    void pushBytes(Channel channel, int messageId, int kind, const std::string& body);
    void drop(Channel channel);                     // cuts every connection of the kind
    std::vector<std::string> unanswered() const;    // links that nobody registered, as asked for

private:
    struct Body;
    std::unique_ptr<Body> body_;
    friend struct Call;
};
