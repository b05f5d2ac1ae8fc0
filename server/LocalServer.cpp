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
#include "server/ResidentsWritten.h"
#include "server/SocketFrames.h"
#include "server/Veterans.h"
#include "server/WebFiles.h"

namespace {
// Seconds; the disk is asked once for all that happens together. A power cut costs this and twice what the disk takes for
// it: about a second. A crash of the program costs nothing.
constexpr double kCheckpointDelay = 0.5;
constexpr double kMinDelaySeconds = 0.2, kPollSeconds = 10;  // before a resident reacts, between two of their habits
const std::string kPlan = "plan ", kLastPlan = "last plan";  // what residents are going to do, by number
constexpr int kServerError = 500, kBadRequest = 400, kLoginExpired = 1, kBadParameters = -4, kLoggedInElsewhere = -2;
constexpr const char* kHost = "{host}";
// Accounts keep "{host}/avatar/3.png" for good. Games keep each picture by its link, so they hear another one since the
// avatars were drawn anew. WebFiles.cpp knows both.
const std::string kAvatar = "/avatar/", kAvatarNow = "/portrait/";
constexpr const char* kPleaseLogIn = "登录已过期，请重新登录";
constexpr const char* kTryLater = "服务器开小差了，请稍后再试";
constexpr const char* kAnswers = "answers";  // the last ones of a player's numbered requests
constexpr size_t kMaxReplies = 60, kMaxFullReplies = 20, kMaxReplyBytes = 40'000, kLongestRequestId = 64;
constexpr uint32_t kLargestMessage = 64 * 1024;  // that a client may send
constexpr size_t kMaxUnhandled = 1000;           // links and messages that are remembered

using LinkHandler = std::function<Json(Call&)>;
using MessageHandler = std::function<void(Call&)>;
using Lister = std::function<void(const Json& account, const EnterList& enter)>;

// By name, so that a fresh account is the same whatever order the files were linked in.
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

// What players write must not look like lines of the server, nor steer the terminal.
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
// Nobody proves at the fight's door who they are, so no more is answered behind it than a match needs.
bool isAllowedOn(Channel channel, int id) { return channel != Channel::fight || Messages::isFight(id); }
// A match's configuration is fetched before its login. Who plays in it, its own key proves.
bool needsNoLogin(int id) {
    return id == Messages::GetDataInfo || id == Messages::MatchJoin || id == Messages::MatchSteer;
}
}  // namespace

Json ok(Json data) { return {{"code", 0}, {"message", ""}, {"data", std::move(data)}}; }

Json refused(int code, const std::string& message) {
    return {{"code", code}, {"message", message}, {"data", Json::object()}};
}

Json outOfDate() {
    constexpr int kOutOfDate = 409;
    return refused(kOutOfDate, "这里刚刚更新啦，再看一眼吧");
}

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

    Body(LocalServer& owner, ServerOptions given)
        : self(owner),
          options(std::move(given)),
          accounts(options.accountFile, {.log = [this](const std::string& line) { log(line); },
                                         .fill =
                                             [this](Json& record) {
                                                 for (auto& fill : accountFillers) fill(record);
                                                 if (Resident who = Resident::byId(record["accid"].text()))
                                                     for (const auto* fills : {&residentFillers, &residentFinishers})
                                                         for (auto& fill : *fills) fill(record, who);
                                                 else if (options.veterans) makeVeteran(record);
                                             },
                                         .enterLists =
                                             [this](const Json& record, const EnterList& enter) {
                                                 for (const Lister& lister : listers) lister(record, enter);
                                             },
                                         .isOnline = [this](const std::string& accid) { return self.isOnline(accid); },
                                         .resetIfUnreadable = options.resetIfUnreadable}),
          files(options.packFolder, pictureFolder()) {
        Handlers on{
            [this](const std::string& name, LinkHandler reply) { addHandler(linkHandlers, name, std::move(reply)); },
            [this](int id, MessageHandler reply) { addHandler(messageHandlers, id, std::move(reply)); },
            [this](std::function<void(Json&)> fill) { accountFillers.push_back(std::move(fill)); },
            [this](std::function<void(Json&, const Resident&)> fill) { residentFillers.push_back(std::move(fill)); },
            [this](std::function<void(Json&, const Resident&)> fill) { residentFinishers.push_back(std::move(fill)); },
            [this](int id, MessageHandler hear) { residentMessageHandlers.emplace(id, std::move(hear)); },
            [this](double seconds, MessageHandler act) {
                habits.push_back({seconds, std::move(act)});
            },
            [this](MessageHandler act) { disconnectHandlers.push_back(std::move(act)); },
            [this](Lister lister) { listers.push_back(std::move(lister)); }};
        if (options.log) options.log = rateLimited(std::move(options.log));
        clearProductCatalogue();
        for (auto& [name, fill] : features()) fill(on);
        for (const std::string& what : catalogueDuplicates())
            log("two features sell the " + what + "; the first stays");
        for (auto next = features().begin(); next != features().end(); next = features().upper_bound(next->first))
            if (features().count(next->first) > 1) log("two features are called " + next->first);
        accounts.load();
    }

    template <class Key, class Reply>
    void addHandler(std::map<Key, Reply>& replies, const Key& key, Reply reply) {
        if (!replies.emplace(key, std::move(reply)).second)
            log(nameOf(key) + " is answered by two features; the first stays");
    }
    static std::string nameOf(const std::string& link) { return link; }
    static std::string nameOf(int message) { return "#" + std::to_string(message); }

    // Anybody can make the server say something. The disk has room for more than that.
    std::function<void(const std::string&)> rateLimited(std::function<void(const std::string&)> log) const {
        constexpr int kMostAMinute = 1000;
        return [this, log = std::move(log), minute = int64_t{0}, lines = 0](const std::string& line) mutable {
            if (const int64_t current = now() / 60'000; current != std::exchange(minute, current)) {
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

    // ---- the web

    void handleHttp(const std::string& method, const std::string& target, const std::string& body,
                    std::function<void(WebReply)> done) {
        size_t mark = std::min(target.find('?'), target.size());
        std::string path = target.substr(0, mark), query = target.substr(std::min(mark + 1, target.size()));
        std::string name = path.substr(path.rfind('/') + 1);
        bool gateway = path.find("/gateway/getGameServer") != std::string::npos;
        bool link = gateway || (method == "POST" && path != "/upload") || path.compare(0, 6, "/link/") == 0;

        ServerScript script;
        bool scripted = takeScript(gateway ? "getGameServer" : link ? name : path, script);
        if (scripted && script.action == ServerScript::Action::drop) return;
        if (scripted && script.action == ServerScript::Action::fail) return done({kServerError, "", "text/plain"});
        WebReply answer;
        if (scripted && script.body.exists()) answer.body = outgoing(script.body);
        else if (gateway) answer.body = outgoing(refuseOnError(name, [&] { return gatewayReply(query, body); }));
        else if (path == "/upload") answer.body = outgoing(refuseOnError(path, [&] { return upload(query, body); }));
        else if (!link) answer = files.get(path);
        else if (!isLinkName(name)) answer = {404, "", "text/plain"};
        else answer.body = outgoing(refuseOnError(name, [&] { return linkReply(name, query, body); }));
        if (scripted && script.action == ServerScript::Action::lose) answer = {kServerError, "", "text/plain"};
        later(scripted ? script.seconds : 0,
              [done = std::move(done), answer = std::move(answer)]() mutable { done(std::move(answer)); });
    }

    // An account that cannot be read just now is nobody's beginning: the call is refused, and nothing is written.
    Json refuseOnError(const std::string& name, const std::function<Json()>& reply) const {
        try {
            return reply();
        } catch (const std::exception& e) {
            log(name + " failed: " + e.what());
            return refused(kServerError, kTryLater);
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
        auto found = linkHandlers.find(name);
        if (found == linkHandlers.end()) {
            noteUnhandled(name);
            return ok();
        }
        std::string number = params["requestId"].text();
        if (number.size() > kLongestRequestId) number.clear();
        params.erase("requestId");
        Call call{self, name, 0, 0, accid, accounts.getWithoutTouch(accid), std::move(params), caller.nickname};
        for (const Json& kept : call.account[kAnswers])
            if (!number.empty() && kept["number"] == number && kept["link"] == name)
                return (kept.has("reply") ? Json(kept["reply"]) : ok()).set("repeated", true);
        Json reply;
        bool good = runInTransaction(call, name, [&] {
            reply = found->second(call);
            if (!number.empty()) storeReply(call, number, reply);
        });
        return good ? std::move(reply) : refused(kServerError, kTryLater);
    }

    // A game that heard no answer asks again under the same number, and it is done once. What was refused has changed
    // nothing, and may go well the next time.
    static void storeReply(Call& call, const std::string& number, const Json& reply) {
        if (reply["code"].integer(-1) != 0) return;
        Json& answers = call.account.ensure(kAnswers);
        Json kept{{"number", number}, {"link", call.link}};
        if (!(reply == ok())) kept.set("reply", reply);  // most reports hear no more than that, and there may be many
        answers.push(std::move(kept));
        const auto whole = [](const Json& one) { return one.has("reply"); };
        for (;;) {  // the last one stays, however large
            const size_t all = size_t(std::count_if(answers.begin(), answers.end(), whole));
            if (all <= 1 || (all <= kMaxFullReplies && answers.dump().size() <= kMaxReplyBytes)) break;
            answers.erase(&*std::find_if(answers.begin(), answers.end(), whole));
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

    // Who sent it; "" when the account and its token do not belong together. A client that sends its parameters flat
    // may name another player by `accid`, so there the token alone tells.
    std::string callerId(const Json& params) {
        Caller caller = callerOf(params);
        std::string owner = params.has("publicParams") ? "" : accounts.accidOfToken(caller.token);
        if (!owner.empty()) return owner;
        return accounts.authenticate(caller.accid, caller.token) ? caller.accid : "";
    }

    // The body is the picture, so the address says whose it is: somebody's who plays here, not any name's.
    Json upload(const std::string& query, const std::string& picture) {
        const std::string accid = callerId(readParams(query, ""));
        if (!accounts.isPermanent(accid) && !self.isOnline(accid)) return refused(kLoginExpired, kPleaseLogIn);
        constexpr int kMostPictures = 20, kMinute = 60'000;  // an album holds eight
        if (!self.runtimeState<RateLimiter>().count("picture " + accid, kMostPictures, kMinute, self.steadyNow()))
            return refused(kBadRequest, "图片传得太快啦，歇一会儿");
        const std::string path = files.storePicture(picture);
        return path.empty() ? refused(kBadRequest, "图片无法识别") : ok({{"url", kHost + path}});
    }

    // ---- the sockets

    bool receive(int connection, std::string_view bytes) {
        auto found = clients.find(connection);
        if (found == clients.end()) return false;
        FrameReader& frames = found->second.frames;
        frames.add(bytes);
        SocketFrame frame;
        const FrameReader::Result result = frames.next(frame);
        if (result == FrameReader::Result::complete) {
            const Json done = refuseOnError(nameOf(frame.id), [&] { return handle(connection, frame), Json(); });
            if (done.exists()) sendError(connection, kServerError, kTryLater, frame.id);
        }
        if (result != FrameReader::Result::invalid) return result == FrameReader::Result::complete;
        log("a client sent what is no frame; its connection is closed");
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
            return sendError(connection, kServerError, "服务器繁忙，请稍后再试", frame.id);
        answerDelay = scripted ? script.seconds : 0;
        bool door = frame.id == loginMessageOf(client.channel);
        if (scripted && script.body.exists()) send(connection, frame.id, script.body, answerDelay);
        else if (isHeartbeat(frame.id)) send(connection, frame.id, Json::object(), answerDelay);
        else if (isAllowedOn(client.channel, frame.id) &&
                 (door ? logIn(connection, body) : !client.accid.empty() || needsNoLogin(frame.id)))
            handleMessage(connection, client.accid, frame.id, std::move(body));
        else sendError(connection, kLoginExpired, kPleaseLogIn, frame.id);
        answerDelay = 0;
    }

    bool logIn(int connection, const Json& body) {
        Client& client = clients.at(connection);
        Caller caller = callerOfLogin(body);
        // The fight server is told the account alone. Whose snake somebody steers, the match's key proves (Matches.h).
        const bool known = client.channel == Channel::fight
                               ? accounts.has(caller.accid) && !Resident::byId(caller.accid)
                               : accounts.authenticate(caller.accid, caller.token);
        if (!known) return false;
        const std::vector<int> before = connectionsOf(client.channel, caller.accid);
        detachPlayer(connection);
        client.accid = caller.accid;
        playerConnections[size_t(client.channel)][caller.accid].push_back(connection);
        if (client.channel != Channel::game) return true;
        if (!habitsRunning) runHabits();
        for (int other : before) {
            if (other == connection) continue;
            sendError(other, kLoggedInElsewhere, "账号在其他地方登录", Messages::LoginIn);
            disconnect(other);
        }
        return true;
    }

    void handleMessage(int connection, const std::string accid, int id, Json body) {
        auto found = messageHandlers.find(id);
        if (found == messageHandlers.end()) {
            noteUnhandled("#" + std::to_string(id));
            return send(connection, id, Json::object(), answerDelay);
        }
        Json nobody = Json::object();
        Call call{self,           "", id, connection, accid, accid.empty() ? nobody : accounts.getWithoutTouch(accid),
                  std::move(body)};
        if (!runInTransaction(call, "#" + std::to_string(id), [&] { found->second(call); }))
            sendError(connection, kServerError, kTryLater, id);
    }

    void sendError(int connection, int code, const std::string& info, int about) {
        auto found = clients.find(connection);
        if (found == clients.end()) return;
        int id = found->second.channel == Channel::chat ? Messages::ERRORMSG : Messages::SYSTEM_ERROR;
        send(connection, id, {{"code", code}, {"info", info}, {"cmdIndex", about}});
    }

    void send(int connection, int id, const Json& body, double delay = 0) {
        sendBytes(connection, frameOf(id, body), delay);
    }

    Bytes frameOf(int id, const Json& body) const {
        return std::make_shared<std::string>(writeFrame(id, int(Messages::BodyKind::json), outgoing(body)));
    }

    void sendToAll(Channel channel, const Bytes& bytes) {
        if (callDepth > 0) return unsent.push_back({.bytes = bytes, .broadcastChannel = channel});
        std::vector<int> there;
        for (const auto& [accid, connections] : playerConnections[size_t(channel)])
            there.insert(there.end(), connections.begin(), connections.end());
        for (int connection : there) sendBytes(connection, bytes);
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

    // Who has come back over another connection meanwhile is still there.
    void handleDisconnect(int connection) {
        auto found = clients.find(connection);
        if (found == clients.end()) return;
        const std::string accid = found->second.channel == Channel::game ? found->second.accid : "";
        detachPlayer(connection);
        clients.erase(found);
        if (accid.empty() || self.isOnline(accid)) return;
        for (const MessageHandler& act : disconnectHandlers) runOnBehalfOf(accid, 0, Json::object(), act);
    }

    const std::vector<int>& connectionsOf(Channel channel, const std::string& accid) const {
        static const std::vector<int> kNone;
        const auto found = playerConnections[size_t(channel)].find(accid);
        return found == playerConnections[size_t(channel)].end() ? kNone : found->second;
    }

    // The connection speaks for nobody any more.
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

    // ---- the residents

    void plan(const std::string& accid, double seconds, const std::string& what, Json params) {
        const int64_t at = self.now() + int64_t(seconds * 1000);
        const std::string number = accounts.shared(kLastPlan).addTo("number", 1)["number"].text();
        accounts.shared(kPlan + number) = {{"who", accid}, {"at", at}, {"what", what}, {"params", std::move(params)}};
        runWhenDue(kPlan + number);
    }

    void runWhenDue(const std::string& name) {
        const int64_t at = accounts.sharedRecord(name)["at"].integer();
        later(std::max(kMinDelaySeconds, double(at - self.now()) / 1000), [this, name] {
            const Json plan = accounts.sharedRecord(name);
            if (!plan.exists()) return;  // it could not be booked
            const std::string who = plan["who"].text(), what = plan["what"].text();
            const bool forgotten = !self.knows(who);
            commitFailed = refuseOnError(what, [&] { return accounts.getWithoutTouch(who), Json(); }).exists();
            if (!commitFailed) {
                accounts.shared(name) = Json();
                if (what[0] == '#') handleMessage(0, who, std::atoi(what.c_str() + 1), plan["params"]);
                else linkReply(what, who, plan["params"]);
            }
            if (forgotten) accounts.deleteAccount(who);  // once more: else the record that this has made would stay
            // Once, also when it failed, unless the file is to blame.
            accounts.shared(name) = commitFailed ? plan : Json();
            if (commitFailed) later(kPollSeconds, [this, name] { runWhenDue(name); });
        });
    }

    void notifyResident(const std::string& accid, int id, const Json& body) {
        for (auto [reaction, last] = residentMessageHandlers.equal_range(id); reaction != last; ++reaction)
            later(kMinDelaySeconds,
                  [this, accid, id, body, &act = reaction->second] { runOnBehalfOf(accid, id, body, act); });
    }

    // Nobody's game is waiting for an answer.
    void runOnBehalfOf(const std::string& accid, int id, const Json& body, const MessageHandler& act) {
        const std::string name = "on behalf of " + accid;
        refuseOnError(name, [&] {
            Call call{self, "", id, 0, accid, accounts.getWithoutTouch(accid), body};
            return runInTransaction(call, name, [&] { act(call); }), Json();
        });
    }

    // Beat by beat, as long as a player is there to see it.
    void runHabits() {
        habitsRunning = !habits.empty() && options.later;
        if (!habitsRunning) return;
        later(kPollSeconds, [this] {
            habitsRunning = !playerConnections[size_t(Channel::game)].empty();
            if (!habitsRunning) return;
            const int64_t now = self.now();
            for (const Habit& habit : habits) {
                const int turn = int(&habit - habits.data());
                if (Resident{turn}.pick(std::to_string(now), int(habit.seconds / kPollSeconds)) != 0) continue;
                if (Resident who = randomOnlineResident(now + turn))
                    runOnBehalfOf(who.accid(), 0, Json::object(), habit.act);
            }
            runHabits();
        });
    }

    static Resident randomOnlineResident(int64_t now) {
        std::vector<Resident> there;
        for (Resident who{1}; who.number <= kResidents; ++who.number)
            if (who.isOnline(now)) there.push_back(who);
        return there.empty() ? Resident{} : there[size_t(Resident{}.pick(std::to_string(now), int(there.size())))];
    }

    // ---- what both share

    // What a feature throws ends this call alone, and leaves the caller's record as it was. What it sends leaves once
    // the call is booked.
    bool runInTransaction(Call& call, const std::string& name, const std::function<void()>& run) {
        if (callDepth == 0 && (commitFailed = !accounts.ensureConsistent())) return false;
        Undo undo(call.account, [&] {
            if (!call.accid.empty()) markChanged(call.accid);
        });
        const size_t sent = unsent.size();
        int64_t& residents = self.runtimeState<ResidentsWritten>().times;
        const int64_t written = residents;
        bool good = false;
        ++callDepth;
        try {
            run();
            if (Json items = bagChanges(undo, call.account); !items.empty())
                self.sendMessage(Channel::game, call.accid, Messages::GAME_PUSH_INVENTORY_CHG,
                                 {{"items", std::move(items)}});
            // Whoever only looks in isn't kept. Who pays is, also while their line is down.
            if (!accounts.isPermanent(call.accid) && !isLoginMessage(call.messageId) &&
                (self.isOnline(call.accid) || call.link == "pay") && undo.changed())
                accounts.makePermanent(call.accid);
            good = callDepth > 1 || commit();
            commitFailed = !good;
        } catch (const std::exception& e) {
            log(name + " failed: " + e.what());
        } catch (...) {
            log(name + " failed");
        }
        if (!good) {
            undo.rollBack();
            if (callDepth == 1) accounts.rollBack();
            unsent.resize(sent);
        }
        if (residents != written) ++residents;  // until now somebody may have gone on writing
        if (--callDepth == 0)
            for (const Unsent& one : std::exchange(unsent, {}))
                one.broadcastChannel ? sendToAll(*one.broadcastChannel, one.bytes)
                                     : sendBytes(one.connection, one.bytes, one.delay);
        return good;
    }

    void markChanged(const std::string& accid) {
        accounts.touch(accid);
        if (Resident::byId(accid)) ++self.runtimeState<ResidentsWritten>().times;
    }

    bool takeScript(const std::string& name, ServerScript& script) {
        auto found = scripts.find(name);
        if (found == scripts.end()) return false;
        std::deque<ServerScript>& waiting = found->second;
        script = waiting.front();
        if (script.times > 0 && --waiting.front().times == 0) waiting.pop_front();
        if (waiting.empty()) scripts.erase(found);
        return true;
    }

    void noteUnhandled(const std::string& name) {
        if (unhandledRequests.size() < kMaxUnhandled && unhandledRequests.insert(name).second)
            log(name + " is answered by no file in server/features");
    }

    bool commit() {
        const bool good = accounts.commit();
        if (!options.accountFile.empty() && options.later && !std::exchange(checkpointScheduled, true))
            scheduleCheckpoint();
        return good;
    }

    void scheduleCheckpoint() {
        later(kCheckpointDelay, [this] {
            checkpointScheduled = !accounts.checkpoint();
            if (checkpointScheduled) scheduleCheckpoint();
        });
    }

    void later(double seconds, std::function<void()> fn) {
        if (seconds <= 0 || !options.later) return fn();
        options.later(seconds, [fn = std::move(fn), here = std::weak_ptr<int>(life)] {
            if (here.lock()) fn();
        });
    }

    std::string address() const { return "http://" + hostAndPort(options.host, options.httpPort); }
    std::string outgoing(const Json& body) const {
        return replaced(replaced(body.dump(), kHost + kAvatar, kHost + kAvatarNow), kHost, address());
    }
    std::string incoming(std::string_view body) const {
        std::string text(body);
        for (const char* slash : {"/", "\\/"}) {  // as some JSON writers have it
            text = replaced(text, replaced(address() + kAvatarNow, "/", slash), kHost + kAvatar);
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
    std::map<std::string, LinkHandler> linkHandlers;
    std::map<int, MessageHandler> messageHandlers;
    std::vector<std::function<void(Json&)>> accountFillers;
    std::vector<std::function<void(Json&, const Resident&)>> residentFillers, residentFinishers;
    std::multimap<int, MessageHandler> residentMessageHandlers;
    struct Habit {
        double seconds;
        MessageHandler act;
    };
    std::vector<Habit> habits;
    std::vector<MessageHandler> disconnectHandlers;
    std::vector<Lister> listers;
    bool habitsRunning = false;
    Accounts accounts;
    WebFiles files;
    std::map<int, Client> clients;
    std::array<std::map<std::string, std::vector<int>>, 3>
        playerConnections;  // by channel and player, once they have logged in
    int lastConnection = 0;
    std::map<std::string, std::deque<ServerScript>> scripts;
    std::set<std::string> unhandledRequests;
    double answerDelay = 0;  // of the scripted message that is being answered
    bool checkpointScheduled = false;
    int64_t steadyMillis = 0, lastNow = 0;  // in the game's own time
    int callDepth = 0;                      // under way, one in the other
    bool commitFailed = false;              // the last one: nothing can be read or written
    struct Unsent {
        int connection = 0;
        Bytes bytes;
        double delay = 0;
        std::optional<Channel> broadcastChannel = {};  // to everybody there
    };
    std::vector<Unsent> unsent;
    std::shared_ptr<int> life = std::make_shared<int>(0);
    std::map<std::type_index, std::shared_ptr<void>> runtimeStates;  // by features, while the server runs
};

LocalServer::LocalServer(ServerOptions options) : body_(std::make_unique<Body>(*this, std::move(options))) {
    for (const Json& plan : Json(shared("plans")))  // as they were kept before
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
    if (Resident who = Resident::byId(accid))
        return who.isOnline(now()) || body_->self.runtimeState<OnlineAfterMatch>().has(accid, steadyNow());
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

std::shared_ptr<void>& LocalServer::runtimeStateOf(std::type_index type) { return body_->runtimeStates[type]; }

void LocalServer::script(const std::string& linkOrMessage, ServerScript script) {
    if (script.times == 0) return;
    std::deque<ServerScript>& waiting = body_->scripts[linkOrMessage];
    if (!waiting.empty() && waiting.back().times < 0) waiting.pop_back();  // it would never end
    waiting.push_back(std::move(script));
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
