#include "server/LocalServer.h"

#include <algorithm>
#include <array>
#include <cctype>
#include <chrono>
#include <deque>
#include <filesystem>
#include <optional>
#include <set>
#include <utility>

#include "engine/io/Undo.h"
#include "native/Messages.h"
#include "server/Accounts.h"
#include "server/Bag.h"
#include "server/OnlineAfterMatch.h"
#include "server/ProductCatalog.h"
#include "server/RateLimiter.h"
#include "server/Requests.h"
#include "server/Residents.h"
#include "server/ResidentWriteCount.h"
#include "server/SocketFrames.h"
#include "server/Veterans.h"
#include "server/WebFiles.h"

namespace {
// How long written data may wait before it is moved to the disk, in seconds. After a power failure, about one second of
// play is lost, including the time that the disk needs. A crash of the program loses nothing.
constexpr double kCheckpointDelay = 0.5;
// The shortest time before a resident reacts, and the time between two rounds of their habits.
constexpr double kMinDelaySeconds = 0.2, kPollSeconds = 10;
// Names of shared records. Each planned link or message has one, with a number after `kPlan`. `kLastPlan` holds the last
// number.
const std::string kPlan = "plan ", kLastPlan = "last plan";
constexpr int kBadRequest = 400, kLoginExpired = 1, kBadParameters = -4, kLoggedInElsewhere = -2;
constexpr const char* kHost = "{host}";
// Accounts store avatars as "{host}/avatar/3.png". Games cache every picture by its address. Since the avatars were
// redrawn, the server therefore sends the address with "/portrait/". WebFiles.cpp serves both.
const std::string kStoredAvatarPath = "/avatar/", kSentAvatarPath = "/portrait/";
constexpr const char* kPleaseLogIn = "登录已过期，请重新登录";
constexpr const char* kTryLater = "服务器开小差了，请稍后再试";
constexpr const char* kAnswers = "answers";  // replies to an account's last numbered requests
constexpr size_t kMaxReplies = 60, kMaxFullReplies = 20, kMaxReplyBytes = 40'000, kLongestRequestId = 64;
constexpr uint32_t kLargestMessage = 64 * 1024;
constexpr size_t kMaxUnhandled = 1000;

using MessageHandler = std::function<void(Call&)>;

// Sorted by name, so that a new account doesn't depend on the order in which the files were linked.
std::multimap<std::string, std::function<void(Handlers&)>>& features() {
    static std::multimap<std::string, std::function<void(Handlers&)>> all;
    return all;
}

std::string replaced(std::string_view text, std::string_view from, std::string_view to) {
    std::string out;
    for (size_t at; (at = text.find(from)) != text.npos; text.remove_prefix(at + from.size()))
        out.append(text.substr(0, at)).append(to);
    return out.append(text);
}

// Replaces control characters, so that texts of players can't look like other log lines or control the terminal.
std::string sanitizeLine(std::string line) {
    for (size_t i = 0; i < line.size(); ++i) {
        const auto byte = [&](size_t at) { return at < line.size() ? uint8_t(line[at]) : 0; };
        if (byte(i) == 0xc2 && byte(i + 1) >= 0x80 && byte(i + 1) < 0xa0) line[i] = line[i + 1] = ' ';
        else if (byte(i) < 0x20 || byte(i) == 0x7f) line[i] = ' ';
    }
    return line;
}

bool isLinkName(const std::string& name) {
    return !name.empty() && name.size() <= 64 &&
           std::all_of(name.begin(), name.end(), [](unsigned char c) { return std::isalnum(c) || c == '_'; });
}

int loginMessageOf(Channel channel) {
    switch (channel) {
        case Channel::game:
            return Messages::LoginIn;
        case Channel::chat:
            return Messages::LoginInChat;
        case Channel::fight:
            return Messages::CrossLogin;
    }
    return 0;
}

bool isLoginMessage(int id) {
    return id == Messages::LoginIn || id == Messages::LoginInChat || id == Messages::CrossLogin;
}
bool isHeartbeat(int id) {
    return id == Messages::HeartBeat || id == Messages::HeartBeat2 || id == Messages::ChatHeartbeat;
}
// The fight server doesn't check who logs in, so it handles only messages that a match needs.
bool isAllowedOn(Channel channel, int id) { return channel != Channel::fight || Messages::isFight(id); }
// The game loads the configuration of a match before it logs in. In a running match, the match's key identifies the
// player.
bool needsNoLogin(int id) {
    return id == Messages::GetDataInfo || id == Messages::MatchJoin || id == Messages::MatchSteer;
}
}  // namespace

Json ok(Json data) { return {{"code", 0}, {"message", ""}, {"data", std::move(data)}}; }

Json refused(int code, const std::string& message) {
    return {{"code", code}, {"message", message}, {"data", Json::object()}};
}

Json outOfDate() { return refused(ReplyCode::outOfDate, "这里刚刚更新啦，再看一眼吧"); }

Feature::Feature(const char* name, std::function<void(Handlers&)> fill) { features().emplace(name, std::move(fill)); }

std::string hostAndPort(const std::string& host, int port) {
    return (host.find(':') == host.npos ? host : "[" + host + "]") + ":" + std::to_string(port);
}

struct LocalServer::Body {
    struct Client {
        Channel channel;
        Send send;
        std::function<void()> close;
        FrameReader frames{kLargestMessage};
        std::string accid = {};  // "" before the login
    };

    Body(LocalServer& owner, ServerOptions serverOptions)
        : self(owner),
          options(std::move(serverOptions)),
          accounts(options.accountFile, {.log = [this](const std::string& line) { log(line); },
                                         .fill = [this](Json& record) { fillAccount(record); },
                                         .migrate =
                                             [this](Json& record) {
                                                 for (const auto& [migrate] : handlers.migrate) migrate(record);
                                             },
                                         .enterLists =
                                             [this](const Json& record, const EnterList& enter) {
                                                 for (const auto& [enterLists] : handlers.enterLists)
                                                     enterLists(record, enter);
                                             },
                                         .isOnline = [this](const std::string& accid) { return self.isOnline(accid); },
                                         .resetIfUnreadable = options.resetIfUnreadable}),
          files(options.packFolder, pictureFolder()) {
        if (options.log) options.log = rateLimited(std::move(options.log));
        clearProductCatalogue();
        for (auto& [name, fill] : features()) fill(handlers);
        logDuplicates("", handlers.link);
        logDuplicates("#", handlers.message);
        logDuplicates("business.", handlers.business);
        logDuplicates("userInfo.", handlers.userInfo);
        logDuplicates("refresh_hall.", handlers.hall);
        logDuplicates("limited_activity_tips.", handlers.activityTips);
        logDuplicates("activity red dot ", handlers.activityRedDots);
        logDuplicates("farm.", handlers.farm);
        for (const std::string& what : catalogueDuplicates())
            log("two features sell the " + what + "; the first stays");
        for (auto next = features().begin(); next != features().end(); next = features().upper_bound(next->first))
            if (features().count(next->first) > 1) log("two features are called " + next->first);
        accounts.load();
    }

    void fillAccount(Json& record) {
        for (const auto& [fill] : handlers.newAccount) fill(record);
        if (const Resident resident = Resident::byId(record["accid"].text())) {
            for (const auto& [fill] : handlers.newResident) fill(record, resident);
            for (const auto& [finish] : handlers.finishResident) finish(record, resident);
        } else if (options.veterans) {
            makeVeteran(record);
        }
    }

    template <class Key, class Handler>
    void logDuplicates(const std::string& prefix, const HandlerMap<Key, Handler>& handlersByKey) const {
        for (const Key& key : handlersByKey.duplicates())
            log(prefix + Json(key).text() + " has two handlers; the first stays");
    }

    // Limits the number of log lines, because any client can cause log lines and could fill the disk with them.
    std::function<void(const std::string&)> rateLimited(std::function<void(const std::string&)> log) const {
        constexpr int kMostAMinute = 1000;
        return [this, log = std::move(log), minute = int64_t{0}, lines = 0](const std::string& line) mutable {
            const int64_t currentMinute = now() / 60'000;
            if (currentMinute != minute) {
                minute = currentMinute;
                if (lines > kMostAMinute) log(std::to_string(lines - kMostAMinute) + " more lines were left out");
                lines = 0;
            }
            if (++lines <= kMostAMinute) log(sanitizeLine(line));
        };
    }

    int64_t now() const {
        if (options.nowMillis) return options.nowMillis();
        using namespace std::chrono;
        return duration_cast<milliseconds>(system_clock::now().time_since_epoch()).count();
    }

    // ---- HTTP

    void handleHttp(const std::string& method, const std::string& target, const std::string& body,
                    std::function<void(WebReply)> done) {
        size_t queryStart = std::min(target.find('?'), target.size());
        std::string path = target.substr(0, queryStart), query = target.substr(std::min(queryStart + 1, target.size()));
        std::string name = path.substr(path.rfind('/') + 1);
        bool isGateway = path.find("/gateway/getGameServer") != std::string::npos;
        bool isLink = isGateway || (method == "POST" && path != "/upload") || path.compare(0, 6, "/link/") == 0;

        std::string scriptName = isLink ? name : path;
        if (isGateway) scriptName = "getGameServer";
        ServerScript script;
        bool scripted = takeScript(scriptName, script);
        if (scripted && script.action == ServerScript::Action::drop) return;
        if (scripted && script.action == ServerScript::Action::fail) return done({500, "", "text/plain"});
        WebReply reply;
        if (scripted && script.body.exists()) reply.body = outgoing(script.body);
        else if (isGateway) reply.body = outgoing(refuseOnError(name, [&] { return gatewayReply(query, body); }));
        else if (path == "/upload") reply.body = outgoing(refuseOnError(path, [&] { return upload(query, body); }));
        else if (!isLink) reply = files.get(path);
        else if (!isLinkName(name)) reply = {404, "", "text/plain"};
        else reply.body = outgoing(refuseOnError(name, [&] { return linkReply(name, query, body); }));
        if (scripted && script.action == ServerScript::Action::lose) reply = {500, "", "text/plain"};
        later(scripted ? script.seconds : 0,
              [done = std::move(done), reply = std::move(reply)]() mutable { done(std::move(reply)); });
    }

    // Calls a handler and refuses the request if it throws. An account that can't be read must not be replaced by a new
    // one.
    Json refuseOnError(const std::string& name, const std::function<Json()>& handler) const {
        try {
            return handler();
        } catch (const std::exception& e) {
            log(name + " failed: " + e.what());
            return refused(ReplyCode::serverError, kTryLater);
        }
    }

    Json linkReply(const std::string& name, const std::string& query, const std::string& body) {
        Json params = readParams(query, incoming(body));
        if (!params.isObject()) return refused(kBadRequest, "请求格式不正确");
        std::string accid = callerId(params);
        if (accid.empty()) return refused(kLoginExpired, kPleaseLogIn);
        const Caller caller = callerOf(params);
        params.erase("publicParams");
        return linkReply(name, accid, std::move(params), caller);
    }

    Json linkReply(const std::string& name, const std::string& accid, Json params, const Caller& caller = {}) {
        const auto* handler = handlers.link.find(name);
        if (!handler) {
            noteUnhandled(name);
            return ok();
        }
        std::string requestId = params["requestId"].text();
        if (requestId.size() > kLongestRequestId) requestId.clear();
        params.erase("requestId");
        Call call{self, name, 0, 0, accid, accounts.getWithoutTouch(accid), std::move(params), caller.nickname};
        for (const Json& stored : call.account[kAnswers])
            if (!requestId.empty() && stored["number"] == requestId && stored["link"] == name)
                return (stored.has("reply") ? Json(stored["reply"]) : ok()).set("repeated", true);
        Json reply;
        bool succeeded = runInTransaction(call, name, [&] {
            reply = (*handler)(call);
            if (!requestId.empty()) storeReply(call, requestId, reply);
        });
        return succeeded ? std::move(reply) : refused(ReplyCode::serverError, kTryLater);
    }

    // Stores the reply to a numbered request. A game that gets no reply repeats the request with the same number, and
    // the server doesn't execute it twice. Refusals have changed nothing, so they are not stored.
    static void storeReply(Call& call, const std::string& requestId, const Json& reply) {
        if (reply["code"].integer(-1) != 0) return;
        Json& answers = call.account.ensure(kAnswers);
        Json stored{{"number", requestId}, {"link", call.link}};
        if (!(reply == ok())) stored.set("reply", reply);  // most reports get an empty reply, which needs no copy
        answers.push(std::move(stored));
        const auto hasReply = [](const Json& entry) { return entry.has("reply"); };
        for (;;) {  // the last reply stays, whatever its size
            const size_t fullReplies = size_t(std::count_if(answers.begin(), answers.end(), hasReply));
            if (fullReplies <= 1 || (fullReplies <= kMaxFullReplies && answers.dump().size() <= kMaxReplyBytes)) break;
            answers.erase(&*std::find_if(answers.begin(), answers.end(), hasReply));
        }
        if (answers.size() > kMaxReplies) answers.erase(0);
    }

    Json gatewayReply(const std::string& query, const std::string& body) {
        Json params = readParams(query, body);
        if (!params.isObject()) return refused(kBadRequest, "请求格式不正确");
        std::string accid = callerId(params);
        if (accid.empty() || accid != params["accid"].text()) return refused(kLoginExpired, kPleaseLogIn);
        return ok({{"ip", options.host},
                   {"port", options.gamePort},
                   {"chat", {{"ip", options.host}, {"port", options.chatPort}}}});
    }

    // Returns the account that has sent the request, or "" if the account and its token don't match. A request without
    // `publicParams` may name another player in `accid`, so it counts as one of the token's owner.
    std::string callerId(const Json& params) {
        Caller caller = callerOf(params);
        std::string owner = params.has("publicParams") ? "" : accounts.accidOfToken(caller.token);
        if (!owner.empty()) return owner;
        return accounts.authenticate(caller.accid, caller.token) ? caller.accid : "";
    }

    // The body is the picture, so the query names the sender. Only permanent accounts and connected players may upload.
    Json upload(const std::string& query, const std::string& picture) {
        const std::string accid = callerId(readParams(query, ""));
        if (!accounts.isPermanent(accid) && !self.isOnline(accid)) return refused(kLoginExpired, kPleaseLogIn);
        constexpr int kMostPictures = 20, kMinute = 60'000;  // an album has eight
        if (!self.runtimeState<RateLimiter>().count("picture " + accid, kMostPictures, kMinute, self.steadyNow()))
            return refused(kBadRequest, "图片传得太快啦，歇一会儿");
        const std::string path = files.storePicture(picture);
        return path.empty() ? refused(kBadRequest, "图片无法识别") : ok({{"url", kHost + path}});
    }

    // ---- Sockets

    bool receive(int connection, std::string_view bytes) {
        auto found = clients.find(connection);
        if (found == clients.end()) return false;
        FrameReader& frames = found->second.frames;
        frames.add(bytes);
        SocketFrame frame;
        const FrameReader::Result result = frames.next(frame);
        if (result == FrameReader::Result::complete) {
            const Json refusal = refuseOnError("#" + std::to_string(frame.id), [&] {
                handle(connection, frame);
                return Json();
            });
            if (refusal.exists()) sendError(connection, ReplyCode::serverError, kTryLater, frame.id);
        }
        if (result != FrameReader::Result::invalid) return result == FrameReader::Result::complete;
        log("a client sent invalid data; its connection is closed");
        disconnect(connection);
        return false;
    }

    void handle(int connection, const SocketFrame& frame) {
        Client& client = clients.at(connection);
        Json body = frame.body.empty() ? Json::object() : Json::parse(incoming(frame.body));
        if (frame.kind != int(Messages::BodyKind::json) ||
            !(body.isObject() || (body.isList() && frame.id == Messages::OnlineStatus)))
            return sendError(connection, kBadParameters, "消息格式不正确", frame.id);

        ServerScript script;
        bool scripted = takeScript("#" + std::to_string(frame.id), script);
        if (scripted && script.action == ServerScript::Action::drop) return;
        if (scripted && script.action == ServerScript::Action::fail)
            return sendError(connection, ReplyCode::serverError, "服务器繁忙，请稍后再试", frame.id);
        answerDelay = scripted ? script.seconds : 0;
        bool isLogin = frame.id == loginMessageOf(client.channel);
        if (scripted && script.body.exists()) send(connection, frame.id, script.body, answerDelay);
        else if (isHeartbeat(frame.id)) send(connection, frame.id, Json::object(), answerDelay);
        else if (isAllowedOn(client.channel, frame.id) &&
                 (isLogin ? logIn(connection, body) : !client.accid.empty() || needsNoLogin(frame.id)))
            handleMessage(connection, client.accid, frame.id, std::move(body));
        else sendError(connection, kLoginExpired, kPleaseLogIn, frame.id);
        answerDelay = 0;
    }

    bool logIn(int connection, const Json& body) {
        Client& client = clients.at(connection);
        Caller caller = callerOfLogin(body);
        // A login to the fight server has no token. The match's key proves whose snake a client steers (Matches.h).
        const bool isValid = client.channel == Channel::fight
                                 ? accounts.has(caller.accid) && !Resident::byId(caller.accid)
                                 : accounts.authenticate(caller.accid, caller.token);
        if (!isValid) return false;
        const std::vector<int> earlierConnections = connectionsOf(client.channel, caller.accid);
        detachPlayer(connection);
        client.accid = caller.accid;
        playerConnections[size_t(client.channel)][caller.accid].push_back(connection);
        if (client.channel != Channel::game) return true;
        if (!habitsRunning) runHabits();
        for (int earlier : earlierConnections) {
            if (earlier == connection) continue;
            sendError(earlier, kLoggedInElsewhere, "账号在其他地方登录", Messages::LoginIn);
            disconnect(earlier);
        }
        return true;
    }

    void handleMessage(int connection, const std::string accid, int id, Json body) {
        const auto* handler = handlers.message.find(id);
        if (!handler) {
            noteUnhandled("#" + std::to_string(id));
            return send(connection, id, Json::object(), answerDelay);
        }
        Json noAccount = Json::object();
        Call call{self,           "",    id,
                  connection,     accid, accid.empty() ? noAccount : accounts.getWithoutTouch(accid),
                  std::move(body)};
        if (!runInTransaction(call, "#" + std::to_string(id), [&] { (*handler)(call); }))
            sendError(connection, ReplyCode::serverError, kTryLater, id);
    }

    void sendError(int connection, int code, const std::string& info, int requestId) {
        auto found = clients.find(connection);
        if (found == clients.end()) return;
        int id = found->second.channel == Channel::chat ? Messages::ERRORMSG : Messages::SYSTEM_ERROR;
        send(connection, id, {{"code", code}, {"info", info}, {"cmdIndex", requestId}});
    }

    void send(int connection, int id, const Json& body, double delay = 0) {
        sendBytes(connection, frameOf(id, body), delay);
    }

    Bytes frameOf(int id, const Json& body) const {
        return std::make_shared<std::string>(writeFrame(id, int(Messages::BodyKind::json), outgoing(body)));
    }

    void sendToAll(Channel channel, const Bytes& bytes) {
        if (callDepth > 0) return unsent.push_back({.bytes = bytes, .broadcastChannel = channel});
        std::vector<int> targets;
        for (const auto& [accid, connections] : playerConnections[size_t(channel)])
            targets.insert(targets.end(), connections.begin(), connections.end());
        for (int connection : targets) sendBytes(connection, bytes);
    }

    void sendBytes(int connection, const Bytes& bytes, double delay = 0) {
        if (callDepth > 0) return unsent.push_back({connection, bytes, delay});
        if (delay > 0) return later(delay, [this, connection, bytes] { sendBytes(connection, bytes); });
        const auto found = clients.find(connection);
        if (found != clients.end()) found->second.send(bytes);
    }

    void disconnect(int connection) {
        auto found = clients.find(connection);
        if (found == clients.end()) return;
        auto close = std::move(found->second.close);
        handleDisconnect(connection);
        if (close) close();
    }

    // The disconnect handlers run only if the player has no other connection to the game server.
    void handleDisconnect(int connection) {
        auto found = clients.find(connection);
        if (found == clients.end()) return;
        const std::string accid = found->second.channel == Channel::game ? found->second.accid : "";
        detachPlayer(connection);
        clients.erase(found);
        if (accid.empty() || self.isOnline(accid)) return;
        for (const auto& [handler] : handlers.disconnect) runOnBehalfOf(accid, 0, Json::object(), handler);
    }

    const std::vector<int>& connectionsOf(Channel channel, const std::string& accid) const {
        static const std::vector<int> kNone;
        const auto found = playerConnections[size_t(channel)].find(accid);
        return found == playerConnections[size_t(channel)].end() ? kNone : found->second;
    }

    // Forgets which player has logged in on this connection.
    void detachPlayer(int connection) {
        const Client& client = clients.at(connection);
        auto found = playerConnections[size_t(client.channel)].find(client.accid);
        if (found == playerConnections[size_t(client.channel)].end()) return;
        std::erase(found->second, connection);
        if (found->second.empty()) playerConnections[size_t(client.channel)].erase(found);
    }

    std::vector<int> connectionsOf(Channel channel) const {
        std::vector<int> found;
        for (auto& [number, client] : clients)
            if (client.channel == channel) found.push_back(number);
        return found;
    }

    // ---- Residents

    void plan(const std::string& accid, double seconds, const std::string& linkOrMessage, Json params) {
        const int64_t dueAt = self.now() + int64_t(seconds * 1000);
        const std::string number = accounts.shared(kLastPlan).addTo("number", 1)["number"].text();
        accounts.shared(kPlan + number) = {
            {"who", accid}, {"at", dueAt}, {"what", linkOrMessage}, {"params", std::move(params)}};
        runWhenDue(kPlan + number);
    }

    void runWhenDue(const std::string& name) {
        const int64_t dueAt = accounts.sharedRecord(name)["at"].integer();
        later(std::max(kMinDelaySeconds, double(dueAt - self.now()) / 1000), [this, name] {
            const Json plan = accounts.sharedRecord(name);
            if (!plan.exists()) return;  // the change that created the plan was undone
            const std::string accid = plan["who"].text(), linkOrMessage = plan["what"].text();
            const bool wasDeleted = !self.knows(accid);
            const Json refusal = refuseOnError(linkOrMessage, [&] {
                accounts.getWithoutTouch(accid);
                return Json();
            });
            commitFailed = refusal.exists();
            if (!commitFailed) {
                accounts.shared(name) = Json();
                if (linkOrMessage[0] == '#')
                    handleMessage(0, accid, std::atoi(linkOrMessage.c_str() + 1), plan["params"]);
                else linkReply(linkOrMessage, accid, plan["params"]);
            }
            if (wasDeleted) accounts.deleteAccount(accid);  // the plan has created the account again
            // A plan runs only once, even if its handler fails. It is repeated only if the database has failed.
            accounts.shared(name) = commitFailed ? plan : Json();
            if (commitFailed) later(kPollSeconds, [this, name] { runWhenDue(name); });
        });
    }

    void notifyResident(const std::string& accid, int id, const Json& body) {
        for (const auto& [messageId, handler] : handlers.residentMessage)
            if (messageId == id)
                later(kMinDelaySeconds,
                      [this, accid, id, body, &act = handler] { runOnBehalfOf(accid, id, body, act); });
    }

    // Runs a handler for a player or resident who has sent no request.
    void runOnBehalfOf(const std::string& accid, int id, const Json& body, const MessageHandler& handler) {
        const std::string name = "on behalf of " + accid;
        refuseOnError(name, [&] {
            Call call{self, "", id, 0, accid, accounts.getWithoutTouch(accid), body};
            runInTransaction(call, name, [&] { handler(call); });
            return Json();
        });
    }

    // Runs the habits of residents from time to time, as long as a player is connected.
    void runHabits() {
        habitsRunning = !handlers.residentHabit.empty() && options.later;
        if (!habitsRunning) return;
        later(kPollSeconds, [this] {
            habitsRunning = !playerConnections[size_t(Channel::game)].empty();
            if (!habitsRunning) return;
            const int64_t now = self.now();
            int index = -1;
            for (const auto& [seconds, act] : handlers.residentHabit) {
                ++index;
                if (Resident{index}.pick(std::to_string(now), int(seconds / kPollSeconds)) != 0) continue;
                if (Resident resident = randomOnlineResident(now + index))
                    runOnBehalfOf(resident.accid(), 0, Json::object(), act);
            }
            runHabits();
        });
    }

    static Resident randomOnlineResident(int64_t now) {
        std::vector<Resident> online;
        for (Resident resident{1}; resident.number <= kResidents; ++resident.number)
            if (resident.isOnline(now)) online.push_back(resident);
        return online.empty() ? Resident{} : online[size_t(Resident{}.pick(std::to_string(now), int(online.size())))];
    }

    // ---- Transactions, tests, helpers

    // Runs a handler as a transaction. Returns false if it throws or if its changes can't be saved. Then its changes
    // are undone. Messages that it sends leave after the changes are saved.
    bool runInTransaction(Call& call, const std::string& name, const std::function<void()>& handler) {
        if (callDepth == 0) {
            commitFailed = !accounts.ensureConsistent();
            if (commitFailed) return false;
        }
        Undo undo(call.account, [&] {
            if (!call.accid.empty()) markChanged(call.accid);
        });
        const size_t unsentBefore = unsent.size();
        int64_t& residentWrites = self.runtimeState<ResidentWriteCount>().count;
        const int64_t writesBefore = residentWrites;
        bool succeeded = false;
        ++callDepth;
        try {
            handler();
            if (Json items = bagChanges(undo, call.account); !items.empty())
                self.sendMessage(Channel::game, call.accid, Messages::GAME_PUSH_INVENTORY_CHG,
                                 {{"items", std::move(items)}});
            // An account becomes permanent when a player changes something while connected. A payment also counts
            // without a connection.
            if (!accounts.isPermanent(call.accid) && !isLoginMessage(call.messageId) &&
                (self.isOnline(call.accid) || call.link == "pay") && undo.changed())
                accounts.makePermanent(call.accid);
            succeeded = callDepth > 1 || commit();
            commitFailed = !succeeded;
        } catch (const std::exception& e) {
            log(name + " failed: " + e.what());
        } catch (...) {
            log(name + " failed");
        }
        if (!succeeded) {
            undo.rollBack();
            if (callDepth == 1) accounts.rollBack();
            unsent.resize(unsentBefore);
        }
        // Values may have been cached while the handler was still writing.
        if (residentWrites != writesBefore) ++residentWrites;
        --callDepth;
        if (callDepth > 0) return succeeded;
        for (const Unsent& message : std::exchange(unsent, {})) {
            if (message.broadcastChannel) sendToAll(*message.broadcastChannel, message.bytes);
            else sendBytes(message.connection, message.bytes, message.delay);
        }
        return succeeded;
    }

    void markChanged(const std::string& accid) {
        accounts.touch(accid);
        if (Resident::byId(accid)) ++self.runtimeState<ResidentWriteCount>().count;
    }

    bool takeScript(const std::string& name, ServerScript& script) {
        auto found = scripts.find(name);
        if (found == scripts.end()) return false;
        std::deque<ServerScript>& queue = found->second;
        script = queue.front();
        if (script.times > 0 && --queue.front().times == 0) queue.pop_front();
        if (queue.empty()) scripts.erase(found);
        return true;
    }

    void noteUnhandled(const std::string& name) {
        if (unhandledRequests.size() < kMaxUnhandled && unhandledRequests.insert(name).second)
            log(name + " has no handler in server/features");
    }

    bool commit() {
        const bool succeeded = accounts.commit();
        if (!options.accountFile.empty() && options.later && !checkpointScheduled) {
            checkpointScheduled = true;
            scheduleCheckpoint();
        }
        return succeeded;
    }

    void scheduleCheckpoint() {
        later(kCheckpointDelay, [this] {
            checkpointScheduled = !accounts.checkpoint();
            if (checkpointScheduled) scheduleCheckpoint();
        });
    }

    void later(double seconds, std::function<void()> fn) {
        if (seconds <= 0 || !options.later) return fn();
        options.later(seconds, [fn = std::move(fn), alive = std::weak_ptr<int>(life)] {
            if (alive.lock()) fn();
        });
    }

    std::string address() const { return "http://" + hostAndPort(options.host, options.httpPort); }
    std::string outgoing(const Json& body) const {
        return replaced(replaced(body.dump(), kHost + kStoredAvatarPath, kHost + kSentAvatarPath), kHost, address());
    }
    std::string incoming(std::string_view body) const {
        std::string text(body);
        for (const char* slash : {"/", "\\/"}) {  // some JSON writers escape the slash
            text = replaced(text, replaced(address() + kSentAvatarPath, "/", slash), kHost + kStoredAvatarPath);
            text = replaced(text, replaced(address(), "/", slash), kHost);
        }
        return text;
    }
    std::string pictureFolder() const {
        if (options.accountFile.empty()) return {};
        return (std::filesystem::path(options.accountFile).parent_path() / "pictures").string();
    }
    void log(const std::string& line) const {
        if (options.log) options.log(line);
    }

    LocalServer& self;
    ServerOptions options;
    Handlers handlers;
    bool habitsRunning = false;
    Accounts accounts;
    WebFiles files;
    std::map<int, Client> clients;
    // By channel and player, for clients that have logged in.
    std::array<std::map<std::string, std::vector<int>>, 3> playerConnections;
    int lastConnection = 0;
    std::map<std::string, std::deque<ServerScript>> scripts;
    std::set<std::string> unhandledRequests;
    double answerDelay = 0;  // seconds; set by a script for the current message
    bool checkpointScheduled = false;
    int64_t steadyMillis = 0, lastNow = 0;  // for `steadyNow` if the server uses the game's clock
    int callDepth = 0;                      // nested calls of `runInTransaction`
    bool commitFailed = false;              // the database could not be read or written
    struct Unsent {
        int connection = 0;
        Bytes bytes;
        double delay = 0;
        std::optional<Channel> broadcastChannel = {};  // set if it goes to all players
    };
    std::vector<Unsent> unsent;
    std::shared_ptr<int> life = std::make_shared<int>(0);  // callbacks of `later` do nothing after this is gone
    std::map<std::type_index, std::shared_ptr<void>> runtimeStates;
};

LocalServer::LocalServer(ServerOptions options) : body_(std::make_unique<Body>(*this, std::move(options))) {
    for (const Json& plan : Json(shared("plans")))  // the form in which older servers saved them
        scheduleResident(plan["who"].text(), double(plan["at"].integer() - now()) / 1000, plan["what"].text(),
                         plan["params"]);
    shared("plans") = Json();
    for (const std::string& plan : body_->accounts.sharedNames(kPlan)) body_->runWhenDue(plan);
}
LocalServer::~LocalServer() { save(); }

ServerOptions& LocalServer::options() { return body_->options; }

void LocalServer::handleHttp(const std::string& method, const std::string& target, const std::string& body,
                             std::function<void(WebReply)> done) {
    body_->handleHttp(method, target, body, std::move(done));
}

int LocalServer::handleConnect(Channel channel, Send send, std::function<void()> close) {
    int number = ++body_->lastConnection;
    body_->clients[number] = {channel, std::move(send), std::move(close)};
    return number;
}

void LocalServer::receive(int connection, std::string_view bytes) {
    while (receiveFrame(connection, bytes)) bytes = {};
}
bool LocalServer::receiveFrame(int connection, std::string_view bytes) { return body_->receive(connection, bytes); }
void LocalServer::handleDisconnect(int connection) { body_->handleDisconnect(connection); }

Json& LocalServer::account(const std::string& accid) {
    body_->markChanged(accid);
    return body_->accounts.getWithoutTouch(accid);
}
const Json& LocalServer::readAccount(const std::string& accid) const { return body_->accounts.readAccount(accid); }

bool LocalServer::knows(const std::string& accid) const { return Resident::byId(accid) || body_->accounts.has(accid); }

void LocalServer::deleteAccount(const std::string& accid) { body_->accounts.deleteAccount(accid); }

std::vector<std::string> LocalServer::connectedPlayers(Channel channel) const {
    std::vector<std::string> ids;
    for (const auto& [accid, connections] : body_->playerConnections[size_t(channel)]) ids.push_back(accid);
    return ids;
}
const Ranking& LocalServer::rankedList(const std::string& name) const { return body_->accounts.rankedList(name); }
int64_t LocalServer::valueOnList(const std::string& name, const std::string& accid) const {
    return body_->accounts.valueOnList(name, accid);
}
Json& LocalServer::shared(const std::string& name) { return body_->accounts.shared(name); }
const Json& LocalServer::sharedRecord(const std::string& name) const { return body_->accounts.sharedRecord(name); }
bool LocalServer::save() { return body_->accounts.saveAll(); }

int64_t LocalServer::now() const { return body_->now(); }

int64_t LocalServer::steadyNow() const {
    using namespace std::chrono;
    if (!body_->options.nowMillis) return duration_cast<milliseconds>(steady_clock::now().time_since_epoch()).count();
    const int64_t now = body_->options.nowMillis();
    body_->steadyMillis += std::max<int64_t>(0, now - std::exchange(body_->lastNow, now));
    return body_->steadyMillis;
}

bool LocalServer::sendMessage(Channel channel, const std::string& accid, int messageId, const Json& body) {
    if (Resident::byId(accid)) {
        body_->notifyResident(accid, messageId, body);
        return isOnline(accid);
    }
    const std::vector<int> connections = body_->connectionsOf(channel, accid);
    for (int connection : connections) body_->send(connection, messageId, body);
    return !connections.empty();
}

void LocalServer::sendMessage(Channel channel, const std::vector<std::string>& accids, int messageId,
                              const Json& body) {
    const Bytes frame = body_->frameOf(messageId, body);
    for (const std::string& accid : accids) {
        for (int connection : body_->connectionsOf(channel, accid)) body_->sendBytes(connection, frame);
        if (Resident::byId(accid)) body_->notifyResident(accid, messageId, body);
    }
}

void LocalServer::broadcast(Channel channel, int messageId, const Json& body) {
    body_->sendToAll(channel, body_->frameOf(messageId, body));
}

bool LocalServer::isOnline(const std::string& accid) const {
    if (Resident resident = Resident::byId(accid))
        return resident.isOnline(now()) || body_->self.runtimeState<OnlineAfterMatch>().has(accid, steadyNow());
    return !accid.empty() && !body_->connectionsOf(Channel::game, accid).empty();
}

void LocalServer::scheduleResident(const std::string& resident, double seconds, const std::string& linkOrMessage,
                                   Json params) {
    if (Resident::byId(resident)) body_->plan(resident, seconds, linkOrMessage, std::move(params));
}

void LocalServer::schedule(const std::string& accid, const std::string& link, Json params, double seconds) {
    body_->plan(accid, seconds, link, params);
    if (body_->commit() || body_->callDepth > 0) return;
    body_->accounts.rollBack();
    body_->later(kPollSeconds, [=, this] { schedule(accid, link, params, seconds); });
}

bool LocalServer::sendToConnection(int connection, int messageId, const std::string& body) {
    body_->sendBytes(connection,
                     std::make_shared<std::string>(writeFrame(messageId, int(Messages::BodyKind::json), body)));
    return body_->clients.contains(connection);
}

const Handlers& LocalServer::handlers() const { return body_->handlers; }

std::shared_ptr<void>& LocalServer::runtimeStateOf(std::type_index type) { return body_->runtimeStates[type]; }

void LocalServer::script(const std::string& linkOrMessage, ServerScript script) {
    if (script.times == 0) return;
    std::deque<ServerScript>& queue = body_->scripts[linkOrMessage];
    if (!queue.empty() && queue.back().times < 0)
        queue.pop_back();  // it would never end, so the new script replaces it
    queue.push_back(std::move(script));
}

void LocalServer::clearScripts() { body_->scripts.clear(); }

void LocalServer::pushToAll(int messageId, const Json& body) {
    for (int connection : body_->connectionsOf(Channel::game)) body_->send(connection, messageId, body);
}

void LocalServer::pushBytes(Channel channel, int messageId, int kind, const std::string& body) {
    for (int connection : body_->connectionsOf(channel))
        body_->sendBytes(connection, std::make_shared<std::string>(writeFrame(messageId, kind, body)));
}

void LocalServer::disconnectAll(Channel channel) {
    for (int connection : body_->connectionsOf(channel)) body_->disconnect(connection);
}

std::vector<std::string> LocalServer::unhandledRequests() const {
    return {body_->unhandledRequests.begin(), body_->unhandledRequests.end()};
}

void Call::answer(int messageId, const Json& body) {
    server.body_->send(connection, messageId, body, server.body_->answerDelay);
}

void Call::push(const std::string& accid, int messageId, const Json& body) {
    server.sendMessage(Channel::game, accid, messageId, body);
}
