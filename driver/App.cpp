/*
 * Connects the game to one of three servers: one called directly in this process when headless,
 * one on real ports in a window, or another one named in the options. The constructor settles the
 * server first, because the native layer's sockets and the phone's server address depend on it. In
 * process, requests, replies and socket messages travel as tasks posted to Loop, so their latency
 * is game time. The native layer and the phone both report what the game sends to one bounded
 * queue, which callers empty or search.
 */
#include "driver/App.h"

#include <filesystem>

#include "engine/base/Clock.h"
#include "engine/base/Log.h"
#include "engine/io/Files.h"
#include "engine/io/Http.h"
#include "engine/io/Storage.h"
#include "engine/scene/Loop.h"
#include "engine/scene/Stage.h"
#include "native/Messages.h"
#include "server/features/Matches.h"
#include "server/NetworkServer.h"
#include "server/SocketFrames.h"

namespace {
// Game seconds until a message reaches the server in this process. A reply takes as long.
constexpr double kLatency = 0.02;
// Bounds the memory of a long run in which nobody calls `sent`: beyond this, the oldest lines are
// dropped.
constexpr size_t kMaxSentLines = 10000;

// Ports of the server in this process. Nothing listens on them. They only tell the connections apart.
constexpr int kHttpPort = 7000, kGamePort = 7001, kChatPort = 7002, kFightPort = 7003;

// A socket connection to the server in this process.
class LocalWire : public Wire {
public:
    // The events are shared only so that posted tasks can hold weak pointers to them. The wire is
    // their one lasting owner.
    LocalWire(LocalServer& server, Channel channel, WireEvents events)
        : server_(server), events_(std::make_shared<WireEvents>(events)) {
        // Until this task runs, `id_` is 0 and the server knows nothing of the connection.
        deliver([this, channel](WireEvents& events) {
            id_ = server_.handleConnect(
                channel, [this](const LocalServer::Bytes& bytes) { received(*bytes); }, [this] { lost(); });
            events.connected();
        });
    }
    ~LocalWire() override {
        // Comes first: it expires the weak pointers, so tasks still waiting do nothing and never
        // touch the destroyed wire. Should `handleDisconnect` call `lost`, the task posted there
        // would find no events either.
        events_.reset();
        if (id_) server_.handleDisconnect(id_);
    }
    void send(std::string bytes) override {
        deliver([this, bytes = std::move(bytes)](WireEvents&) {
            // Checked on arrival, not when sending: the connection may have been lost during the
            // latency, and the bytes are then dropped.
            if (id_) server_.receive(id_, bytes);
        });
    }

private:
    // Calls `deliverNow` after the latency, unless the connection has been closed by then.
    void deliver(std::function<void(WireEvents&)> deliverNow) {
        // The locked pointer keeps the events alive during the call, even if the callback destroys
        // this wire.
        Loop::postAfter(kLatency, [weakEvents = std::weak_ptr(events_), deliverNow = std::move(deliverNow)] {
            if (auto events = weakEvents.lock()) deliverNow(*events);
        });
    }
    void received(std::string bytes) {
        deliver([bytes = std::move(bytes)](WireEvents& events) { events.received(bytes); });
    }
    void lost() {
        // Cleared at once, though the game hears of the loss only after the latency. Bytes that
        // arrive in between are dropped, and the destructor doesn't disconnect a second time.
        id_ = 0;
        deliver([](WireEvents& events) { events.lost(); });
    }

    LocalServer& server_;
    std::shared_ptr<WireEvents> events_;
    int id_ = 0;
};

// A connection to an address without a server.
class NoWire : public Wire {
    void send(std::string) override {}
};
}  // namespace

// The order of the members matters, since they are destroyed in reverse: the phone, the arena and
// the native layer go before the servers they talk to, and the engine outlives them all.
struct App::Impl {
    AppOptions options;
    Engine engine;
    std::unique_ptr<LocalServer> inProcessServer;  // if headless
    std::unique_ptr<NetworkServer> network;        // if in a window
    std::unique_ptr<DesktopNative> native;
    std::unique_ptr<NativeArena> arena;
    std::unique_ptr<DesktopShell> phone;
    std::deque<std::string> sentLines;
    int neighbourConnection = 0;  // of the player who is played by `actAsNeighbour`; 0: not connected

    // The engine reads the member `options`, because `given` has been moved from by then. This
    // needs `options` to be declared before `engine`.
    explicit Impl(AppOptions given) : options(std::move(given)), engine(options.engine) {}

    static std::string userAccountFile() {
        const std::string file = Files::writablePath() + "accounts.db",
                          oldFile = Files::writablePath() + "accounts.json";
        // Renaming may fail without harm: on a first start, there is no old file.
        std::error_code ignored;
        // The journal goes first. If the program stops between the two steps, the main file is
        // still missing under its new name, so the next start tries again. In the other order, the
        // journal would stay behind.
        if (!Files::isFile(file))  // renames the file of an earlier version
            for (const char* part : {".journal", ""}) std::filesystem::rename(oldFile + part, file + part, ignored);
        return file;
    }
    ServerOptions serverOptions() const {
        ServerOptions result;
        result.accountFile = options.accountFile;
        // A headless run without a chosen file keeps the name empty, so it never touches the
        // player's own accounts.
        if (result.accountFile.empty() && !options.engine.headless) result.accountFile = userAccountFile();
        result.packFolder = options.engine.searchPaths.empty() ? "" : options.engine.searchPaths.front() + "/packs";
        result.veterans = options.engine.headless || options.scripted;
        result.log = [](const std::string& line) {
            if (line.starts_with(kGameLogPrefix)) Log::info("server: " + line);
            else Log::warn("server: " + line);
        };
        return result;
    }
    void serveInProcess();
    void serveOnPorts();
    WireMaker wires();
    Address address() const;
    void answer(const HttpRequest& request, std::function<void(HttpReply)> done);
};

void App::Impl::serveInProcess() {
    ServerOptions settings = serverOptions();
    // The server takes its time and its timers from the game, so both advance together when
    // headless ticks run at once.
    settings.nowMillis = Clock::millis;
    settings.later = Loop::postAfter;
    settings.httpPort = kHttpPort;
    settings.gamePort = kGamePort;
    settings.chatPort = kChatPort;
    settings.fightPort = kFightPort;
    inProcessServer = std::make_unique<LocalServer>(settings);
    Http::setRoute([this](const HttpRequest& request, std::function<void(HttpReply)> done) {
        // Copies the request, since the reference is no longer valid when the task runs.
        Loop::postAfter(kLatency, [this, request, done = std::move(done)] { answer(request, done); });
        return true;
    });
}

// Uses the same port as last time if it is free. Downloaded pictures are cached by their address, so with another port,
// the game would download them again.
void App::Impl::serveOnPorts() {
    constexpr const char* kPort = "serverPort";
    ServerOptions settings = serverOptions();
    settings.httpPort = int(Storage::integer(kPort));
    try {
        network = std::make_unique<NetworkServer>(settings);
    } catch (const std::system_error&) {
        // The second try gives up the remembered port. If it fails too, the exception leaves the
        // constructor of App.
        settings.httpPort = 0;
        network = std::make_unique<NetworkServer>(settings);
    }
    // Asks the server for its port, because `settings` holds 0 after a second try.
    Storage::setInteger(kPort, network->options().httpPort);
}

// Answers a request of the game. Only the address of the server in this process can be reached.
void App::Impl::answer(const HttpRequest& request, std::function<void(HttpReply)> done) {
    std::string ownAddress = "http://" + inProcessServer->options().host + ":" + std::to_string(kHttpPort);
    if (request.url.compare(0, ownAddress.size(), ownAddress) != 0)
        return done(HttpReply{.statusText = "no connection"});
    // Leaves the path: "/link/x" after the address stays as it is, and the bare address becomes
    // "/".
    std::string target = request.url.substr(ownAddress.size());
    inProcessServer->handleHttp(request.method, target.empty() ? "/" : target, request.body, [done](WebReply answer) {
        HttpReply reply{.status = answer.status, .body = answer.bytes(), .headers = {{"Content-Type", answer.type}}};
        // The second latency, for the way back. A request thus takes at least 0.04 game seconds,
        // plus the time that the server needs.
        Loop::postAfter(kLatency, [done, reply = std::move(reply)] { done(reply); });
    });
}

// Must be called after the server has been started, since it decides by `inProcessServer`. A
// window and another server both use real sockets.
WireMaker App::Impl::wires() {
    if (!inProcessServer) return tcpWires();
    return [this](const std::string&, int port, WireEvents events) -> std::unique_ptr<Wire> {
        // The channels are numbered in the order of the ports: 7002 - 7001 gives Channel(1). A new
        // port or channel must keep both orders alike.
        if (port >= kGamePort && port <= kFightPort) {
            return std::make_unique<LocalWire>(*inProcessServer, Channel(port - kGamePort), std::move(events));
        }
        // For any other port, the game gets a wire that swallows everything, and hears `lost`
        // without ever having heard `connected`.
        Loop::postAfter(kLatency, events.lost);
        return std::make_unique<NoWire>();
    };
}

App::Address App::Impl::address() const {
    if (!options.server.empty()) {
        std::string host = options.server;
        int port = kServerPort;
        // The last colon separates the port, unless the text ends with a bracket: "[::1]:9000"
        // gives port 9000 and the host "[::1]", while "[::1]" alone keeps the default port.
        if (const size_t colon = host.rfind(':'); colon != host.npos && host.back() != ']') {
            port = std::atoi(host.c_str() + colon + 1);
            host.resize(colon);
        }
        // The brackets only protect the colons of an IPv6 address, so the host is kept without
        // them.
        if (host.starts_with('[') && host.ends_with(']')) host = host.substr(1, host.size() - 2);
        return {host, port, port + 1, port + 2};
    }
    // Needs a running server: without `options.server`, one of the two pointers must be set
    // already.
    const ServerOptions& local = inProcessServer ? inProcessServer->options() : network->options();
    return {local.host, local.httpPort, local.gamePort, local.chatPort};
}

App::App(AppOptions options) : impl_(std::make_unique<Impl>(std::move(options))) {
    Impl& body = *impl_;
    if (!body.options.server.empty()) Log::info("playing on " + body.options.server);
    else if (body.options.engine.headless) body.serveInProcess();
    else body.serveOnPorts();
    // `wires` looks at the server in this process, so this can't move above the start of the
    // server.
    body.native = std::make_unique<DesktopNative>(body.wires());
    body.native->observer = [this](std::string line) { recordSent(std::move(line)); };
    useNative(body.native.get());
    body.arena = std::make_unique<NativeArena>(*body.native);
    body.native->useArena(body.arena.get());
    // Needs the phone, which is created further down, so no command may run before the constructor
    // has finished.
    body.arena->runRoomTestCommand = [this](const std::string& command) {
        // Stays false if the game plays on another server, because the function is then never
        // called.
        bool executed = false;
        runOnServer(
            [&](LocalServer& server) { executed = Matches::of(server).runTestCommand(phone().accid(), command); });
        return executed;
    };

    PhoneOptions phoneOptions;
    phoneOptions.platform = body.options.platform;
    if (!body.options.package.empty()) phoneOptions.package = body.options.package;
    const Address server = body.address();
    phoneOptions.server = "http://" + hostAndPort(server.host, server.http);
    phoneOptions.usesRemoteServer = !body.options.server.empty();
    phoneOptions.showPages = !body.options.engine.headless;
    // Money is limited only for a person at a window. Scripts and headless runs can always pay.
    phoneOptions.limitedMoney = phoneOptions.showPages && !body.options.scripted;
    phoneOptions.player = body.options.engine.player;
    body.phone = std::make_unique<DesktopShell>(phoneOptions);
    body.phone->observer = [this](std::string line) { recordSent(std::move(line)); };
    useShell(body.phone.get());
}

// The global pointers are cleared here because `impl_`, which owns the phone and the native layer,
// is destroyed right after this body.
App::~App() {
    Stage::run(nullptr);  // destroys the game's nodes while what they use still exists
    useShell(nullptr);
    useNative(nullptr);
}

App::Address App::address() const { return impl_->address(); }
Engine& App::engine() { return impl_->engine; }
DesktopShell& App::phone() { return *impl_->phone; }
DesktopNative& App::nativeLayer() { return *impl_->native; }
NativeArena& App::arena() { return *impl_->arena; }

// Callers pass functions that capture their local variables by reference, so `fn` must have
// finished before this returns.
bool App::runOnServer(const std::function<void(LocalServer&)>& fn) {
    if (impl_->inProcessServer) fn(*impl_->inProcessServer);
    else if (impl_->network) impl_->network->runOnServer(fn);
    else return false;
    return true;
}

// --- Scripted answers and messages

bool App::script(const std::string& name, const ServerScript& script) {
    // An action of the phone takes precedence over a link of the same name.
    if (!phone().hasAction(name)) return runOnServer([&](LocalServer& server) { server.script(name, script); });
    // The phone has no connection that could break, so `fail` and `lose` both become a refusal. An
    // action missing from this table makes `at` throw.
    static const std::map<ServerScript::Action, PhoneScript::Behavior> kPhoneBehavior{
        {ServerScript::Action::reply, PhoneScript::Behavior::reply},
        {ServerScript::Action::delay, PhoneScript::Behavior::delay},
        {ServerScript::Action::fail, PhoneScript::Behavior::refuse},
        {ServerScript::Action::lose, PhoneScript::Behavior::refuse},
        {ServerScript::Action::drop, PhoneScript::Behavior::never}};
    phone().script(name, {kPhoneBehavior.at(script.action), script.body, script.seconds, script.times});
    return true;
}

void App::clearScripts() {
    phone().clearScripts();
    runOnServer([](LocalServer& server) { server.clearScripts(); });
}

bool App::push(const std::string& id, const Json& body) {
    // `atoi` returns 0 for text that doesn't start with a number, so a name goes to the phone and
    // a positive number to the server.
    int message = std::atoi(id.c_str());
    if (message > 0) return runOnServer([&](LocalServer& server) { server.pushToAll(message, body); });
    phone().push(id, body);
    return true;
}

bool App::actAsNeighbour(const std::string& id, const Json& body) {
    static const Json neighbour{{"ttaccid", "200002"}, {"login_token", "token-200002"}, {"nickname", "邻居"}};
    std::string text = body.dump();
    // Searches with the quotes but replaces only the two letters between them, so a string such as
    // "MEAL" stays unchanged.
    for (size_t at; (at = text.find("\"ME\"")) != std::string::npos;) text.replace(at + 1, 2, phone().accid());
    const int message = std::atoi(id.c_str());
    return runOnServer([&](LocalServer& server) {
        // Not a number, so it is a link. Links need no connection: `publicParams` tells the server
        // who sends them.
        if (message == 0) {
            const Json request = Json::parse(text).set("publicParams", neighbour);
            return server.handleHttp("POST", "/link/" + id, request.dump(), [](const WebReply&) {});
        }
        // A reference into `impl_`, so the connection and its login last across calls. When the
        // server closes it, the callback sets it to 0, and the next message logs in again.
        int& connection = impl_->neighbourConnection;
        if (connection == 0) {
            connection = server.handleConnect(
                Channel::game, [](const LocalServer::Bytes&) {}, [&connection] { connection = 0; });
            const Json parameters = Json::list({Json{{"name", "login_token"}, {"info", neighbour["login_token"]}}});
            const Json login{{"accId", neighbour["ttaccid"]}, {"parameter", parameters}};
            server.receive(connection, writeFrame(Messages::LoginIn, 0, login.dump()));
        }
        // Checked again, because the callback may already have run during the login.
        if (connection) server.receive(connection, writeFrame(message, 0, text));
    });
}

// --- What the game has sent

void App::recordSent(std::string line) {
    impl_->sentLines.push_back(std::move(line));
    if (impl_->sentLines.size() > kMaxSentLines) impl_->sentLines.pop_front();
}

std::vector<std::string> App::sent() {
    // Leaves an empty queue, so the next call returns only newer lines.
    auto lines = std::exchange(impl_->sentLines, {});
    return {lines.begin(), lines.end()};
}

bool App::takeSent(std::string_view pattern) {
    std::string anywhere = "*" + std::string(pattern) + "*";
    auto found = std::find_if(impl_->sentLines.begin(), impl_->sentLines.end(),
                              [&](const std::string& line) { return matchesPattern(anywhere, line); });
    if (found == impl_->sentLines.end()) return false;
    // Removes just this one line. If the game has sent the same twice, two calls succeed and the
    // third fails.
    impl_->sentLines.erase(found);
    return true;
}

// Compares from left to right and remembers only the last star. For "*ab" and "aab", the star
// first matches nothing, and "b" fails at the second "a". The star then takes one letter, and "ab"
// matches the rest.
bool App::matchesPattern(std::string_view pattern, std::string_view text) {
    size_t p = 0, t = 0, star = std::string_view::npos, starEnd = 0;
    while (t < text.size()) {
        if (p < pattern.size() && pattern[p] == '*') {
            star = p++;
            starEnd = t;
        } else if (p < pattern.size() && pattern[p] == text[t]) {
            ++p;
            ++t;
        } else if (star != std::string_view::npos) {
            // Goes back to the last star, which now matches one more character.
            p = star + 1;
            t = ++starEnd;
        } else {
            // No star has come yet that could take up the difference.
            return false;
        }
    }
    while (p < pattern.size() && pattern[p] == '*') ++p;
    // Stars left at the end match nothing. Any other rest of the pattern means that the text was
    // too short.
    return p == pattern.size();
}
