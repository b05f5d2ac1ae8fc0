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
constexpr double kLatency =
    0.02;  // seconds of the game that a message takes to the server in process, and as many back
constexpr size_t kMaxSentLines = 10000;

// The ports that the server in process answers to. Nothing listens there; they only tell the connections apart.
constexpr int kHttpPort = 7000, kGamePort = 7001, kChatPort = 7002, kFightPort = 7003;

class LocalWire : public Wire {
public:
    LocalWire(LocalServer& server, Channel channel, WireEvents events)
        : server_(server), events_(std::make_shared<WireEvents>(events)) {
        deliver([this, channel](WireEvents& events) {
            id_ = server_.handleConnect(
                channel, [this](const LocalServer::Bytes& bytes) { received(*bytes); }, [this] { lost(); });
            events.connected();
        });
    }
    ~LocalWire() override {
        events_.reset();
        if (id_) server_.handleDisconnect(id_);
    }
    void send(std::string bytes) override {
        deliver([this, bytes = std::move(bytes)](WireEvents&) {
            if (id_) server_.receive(id_, bytes);
        });
    }

private:
    // Nothing is heard of a wire that was closed meanwhile.
    void deliver(std::function<void(WireEvents&)> what) {
        Loop::postAfter(kLatency, [look = std::weak_ptr(events_), what = std::move(what)] {
            if (auto events = look.lock()) what(*events);
        });
    }
    void received(std::string bytes) {
        deliver([bytes = std::move(bytes)](WireEvents& events) { events.received(bytes); });
    }
    void lost() {
        id_ = 0;
        deliver([](WireEvents& events) { events.lost(); });
    }

    LocalServer& server_;
    std::shared_ptr<WireEvents> events_;
    int id_ = 0;
};

class NoWire : public Wire {
    void send(std::string) override {}
};
}  // namespace

struct App::Body {
    AppOptions options;
    Engine engine;
    std::unique_ptr<LocalServer> inProcessServer;  // headless
    std::unique_ptr<NetworkServer> network;        // in a window
    std::unique_ptr<DesktopNative> native;
    std::unique_ptr<NativeArena> arena;
    std::unique_ptr<DesktopShell> phone;
    std::deque<std::string> sentLines;
    int neighbourConnection = 0;  // another player's connection

    explicit Body(AppOptions given) : options(std::move(given)), engine(options.engine) {}

    static std::string userAccountFile() {
        const std::string file = Files::writablePath() + "accounts.db",
                          before = Files::writablePath() + "accounts.json";
        std::error_code ignored;
        if (!Files::isFile(file))  // earlier games called it so
            for (const char* part : {".journal", ""}) std::filesystem::rename(before + part, file + part, ignored);
        return file;
    }
    ServerOptions serverOptions() const {
        ServerOptions about;
        about.accountFile = options.accountFile;
        if (about.accountFile.empty() && !options.engine.headless) about.accountFile = userAccountFile();
        about.packFolder = options.engine.searchPaths.empty() ? "" : options.engine.searchPaths.front() + "/packs";
        about.veterans = options.engine.headless || options.scripted;
        about.log = [](const std::string& line) {
            (line.starts_with(kGameLogPrefix) ? Log::info : Log::warn)("server: " + line);
        };
        return about;
    }
    void serveInProcess();
    void serveOnPorts();
    WireMaker wires();
    Address address() const;
    void answer(const HttpRequest& request, std::function<void(HttpReply)> done);
};

void App::Body::serveInProcess() {
    ServerOptions about = serverOptions();
    about.nowMillis = Clock::millis;
    about.later = Loop::postAfter;
    about.httpPort = kHttpPort, about.gamePort = kGamePort, about.chatPort = kChatPort, about.fightPort = kFightPort;
    inProcessServer = std::make_unique<LocalServer>(about);
    Http::setRoute([this](const HttpRequest& request, std::function<void(HttpReply)> done) {
        Loop::postAfter(kLatency, [this, request, done = std::move(done)] { answer(request, done); });
        return true;
    });
}

// At the port of the last time, if nobody else has it now: all pictures are kept by their links, and would be fetched anew.
void App::Body::serveOnPorts() {
    constexpr const char* kPort = "serverPort";
    ServerOptions about = serverOptions();
    about.httpPort = int(Storage::integer(kPort));
    try {
        network = std::make_unique<NetworkServer>(about);
    } catch (const std::system_error&) {
        about.httpPort = 0;
        network = std::make_unique<NetworkServer>(about);
    }
    Storage::setInteger(kPort, network->options().httpPort);
}

// Every other address than the server's own is one that cannot be reached.
void App::Body::answer(const HttpRequest& request, std::function<void(HttpReply)> done) {
    std::string own = "http://" + inProcessServer->options().host + ":" + std::to_string(kHttpPort);
    if (request.url.compare(0, own.size(), own) != 0) return done(HttpReply{.statusText = "no connection"});
    std::string target = request.url.substr(own.size());
    inProcessServer->handleHttp(request.method, target.empty() ? "/" : target, request.body, [done](WebReply answer) {
        HttpReply reply{.status = answer.status, .body = answer.bytes(), .headers = {{"Content-Type", answer.type}}};
        Loop::postAfter(kLatency, [done, reply = std::move(reply)] { done(reply); });
    });
}

WireMaker App::Body::wires() {
    if (!inProcessServer) return tcpWires();
    return [this](const std::string&, int port, WireEvents events) -> std::unique_ptr<Wire> {
        if (port >= kGamePort && port <= kFightPort) {
            return std::make_unique<LocalWire>(*inProcessServer, Channel(port - kGamePort), std::move(events));
        }
        Loop::postAfter(kLatency, events.lost);
        return std::make_unique<NoWire>();
    };
}

App::Address App::Body::address() const {
    if (!options.server.empty()) {
        std::string host = options.server;
        int port = kServerPort;
        if (const size_t colon = host.rfind(':'); colon != host.npos && host.back() != ']') {
            port = std::atoi(host.c_str() + colon + 1);
            host.resize(colon);
        }
        if (host.starts_with('[') && host.ends_with(']')) host = host.substr(1, host.size() - 2);
        return {host, port, port + 1, port + 2};
    }
    const ServerOptions& own = inProcessServer ? inProcessServer->options() : network->options();
    return {own.host, own.httpPort, own.gamePort, own.chatPort};
}

App::App(AppOptions options) : body_(std::make_unique<Body>(std::move(options))) {
    Body& all = *body_;
    if (!all.options.server.empty()) Log::info("playing against " + all.options.server);
    else if (all.options.engine.headless) all.serveInProcess();
    else all.serveOnPorts();
    all.native = std::make_unique<DesktopNative>(all.wires());
    all.native->observer = [this](std::string line) { recordSent(std::move(line)); };
    useNative(all.native.get());
    all.arena = std::make_unique<NativeArena>(*all.native);
    all.native->useArena(all.arena.get());
    all.arena->runRoomTestCommand = [this](const std::string& word) {
        bool heard = false;
        runOnServer([&](LocalServer& server) { heard = Matches::of(server).runTestCommand(phone().accid(), word); });
        return heard;
    };

    PhoneOptions about;
    about.platform = all.options.platform;
    if (!all.options.package.empty()) about.package = all.options.package;
    const Address server = all.address();
    about.server = "http://" + hostAndPort(server.host, server.http);
    about.usesRemoteServer = !all.options.server.empty();
    about.showPages = !all.options.engine.headless;
    about.limitedMoney = about.showPages && !all.options.scripted;
    about.player = all.options.engine.player;
    all.phone = std::make_unique<DesktopShell>(about);
    all.phone->observer = [this](std::string line) { recordSent(std::move(line)); };
    useShell(all.phone.get());
}

App::~App() {
    Stage::run(nullptr);  // the game goes first, while all that it talks to is still there
    useShell(nullptr);
    useNative(nullptr);
}

App::Address App::address() const { return body_->address(); }
Engine& App::engine() { return body_->engine; }
DesktopShell& App::phone() { return *body_->phone; }
DesktopNative& App::nativeLayer() { return *body_->native; }
NativeArena& App::arena() { return *body_->arena; }

bool App::runOnServer(const std::function<void(LocalServer&)>& fn) {
    if (body_->inProcessServer) fn(*body_->inProcessServer);
    else if (body_->network) body_->network->runOnServer(fn);
    else return false;
    return true;
}

// --- What the game meets

bool App::script(const std::string& name, const ServerScript& script) {
    if (!phone().hasAction(name)) return runOnServer([&](LocalServer& server) { server.script(name, script); });
    static const std::map<ServerScript::Action, PhoneScript::Behavior> kSame{
        {ServerScript::Action::reply, PhoneScript::Behavior::reply},
        {ServerScript::Action::delay, PhoneScript::Behavior::delay},
        {ServerScript::Action::fail, PhoneScript::Behavior::refuse},
        {ServerScript::Action::lose, PhoneScript::Behavior::refuse},
        {ServerScript::Action::drop, PhoneScript::Behavior::never}};
    phone().script(name, {kSame.at(script.action), script.body, script.seconds, script.times});
    return true;
}

void App::clearScripts() {
    phone().clearScripts();
    runOnServer([](LocalServer& server) { server.clearScripts(); });
}

bool App::push(const std::string& id, const Json& body) {
    int message = std::atoi(id.c_str());
    if (message > 0) return runOnServer([&](LocalServer& server) { server.pushToAll(message, body); });
    phone().push(id, body);
    return true;
}

bool App::actAsNeighbour(const std::string& id, const Json& body) {
    static const Json who{{"ttaccid", "200002"}, {"login_token", "token-200002"}, {"nickname", "邻居"}};
    std::string text = body.dump();
    for (size_t at; (at = text.find("\"ME\"")) != std::string::npos;) text.replace(at + 1, 2, phone().accid());
    const int message = std::atoi(id.c_str());
    return runOnServer([&](LocalServer& server) {
        if (message == 0) {
            const Json request = Json::parse(text).set("publicParams", who);
            return server.handleHttp("POST", "/link/" + id, request.dump(), [](const WebReply&) {});
        }
        int& line = body_->neighbourConnection;
        if (line == 0) {
            line = server.handleConnect(
                Channel::game, [](const LocalServer::Bytes&) {}, [&line] { line = 0; });
            const Json known = Json::list({Json{{"name", "login_token"}, {"info", who["login_token"]}}});
            const Json login{{"accId", who["ttaccid"]}, {"parameter", known}};
            server.receive(line, writeFrame(Messages::LoginIn, 0, login.dump()));
        }
        if (line) server.receive(line, writeFrame(message, 0, text));
    });
}

// --- What left the game

void App::recordSent(std::string line) {
    body_->sentLines.push_back(std::move(line));
    if (body_->sentLines.size() > kMaxSentLines) body_->sentLines.pop_front();
}

std::vector<std::string> App::sent() {
    auto notes = std::exchange(body_->sentLines, {});
    return {notes.begin(), notes.end()};
}

bool App::takeSent(std::string_view pattern) {
    std::string inside = "*" + std::string(pattern) + "*";
    auto found = std::find_if(body_->sentLines.begin(), body_->sentLines.end(),
                              [&](const std::string& line) { return matchesPattern(inside, line); });
    if (found == body_->sentLines.end()) return false;
    body_->sentLines.erase(found);
    return true;
}

bool App::matchesPattern(std::string_view pattern, std::string_view text) {
    size_t p = 0, t = 0, star = std::string_view::npos, from = 0;
    while (t < text.size()) {
        if (p < pattern.size() && pattern[p] == '*') star = p++, from = t;
        else if (p < pattern.size() && pattern[p] == text[t]) ++p, ++t;
        else if (star != std::string_view::npos) p = star + 1, t = ++from;
        else return false;
    }
    while (p < pattern.size() && pattern[p] == '*') ++p;
    return p == pattern.size();
}
