/*
 * Answers the game's HTTP requests and socket messages with the handlers that features registered
 * by name or number. A link passes through `handleHttp` and `linkReply`, a socket frame through
 * `receive`, `handle` and `handleMessage`. The handlers of both run in `transactions`, and what
 * they send waits until the transaction has ended. Planned actions and habits of residents run in
 * transactions too, but without a connection. `LocalServer` is a thin layer over `Impl`, which
 * owns the state. At the start, `handlers` is filled first, then the accounts are loaded, and last
 * the plans are restored.
 */
#include "server/LocalServer.h"

#include <algorithm>
#include <cctype>
#include <chrono>
#include <filesystem>
#include <set>
#include <utility>

#include "native/Messages.h"
#include "server/Accounts.h"
#include "server/Connections.h"
#include "server/NumberedReplies.h"
#include "server/OnlineAfterMatch.h"
#include "server/Plans.h"
#include "server/ProductCatalog.h"
#include "server/RateLimiter.h"
#include "server/Requests.h"
#include "server/Residents.h"
#include "server/ServerScripts.h"
#include "server/SocketFrames.h"
#include "server/Transactions.h"
#include "server/Veterans.h"
#include "server/WebFiles.h"

namespace {
// The time between two rounds of the residents' habits.
constexpr double kPollSeconds = 10;
constexpr int kBadRequest = 400, kLoginExpired = 1, kBadParameters = -4, kLoggedInElsewhere = -2;
constexpr const char* kHost = "{host}";
// Accounts store avatars as "{host}/avatar/3.png". Games cache every picture by its address. Since the avatars were
// redrawn, the server therefore sends the address with "/portrait/". WebFiles.cpp serves both.
const std::string kStoredAvatarPath = "/avatar/", kSentAvatarPath = "/portrait/";
constexpr const char* kPleaseLogIn = "登录已过期，请重新登录";
constexpr const char* kTryLater = "服务器开小差了，请稍后再试";
// Clients choose the names, so the set in `noteUnhandled` needs a limit.
constexpr size_t kMaxUnhandled = 1000;

using MessageHandler = std::function<void(Call&)>;

// Sorted by name, so that a new account doesn't depend on the order in which the files were linked.
std::multimap<std::string, std::function<void(Handlers&)>>& features() {
    // `Feature` objects are globals in other files and may be constructed before the globals of
    // this one. A static inside the function exists as soon as the first of them needs it.
    static std::multimap<std::string, std::function<void(Handlers&)>> all;
    return all;
}

// The search goes on behind each match, so text that was put in is not searched again. `from` must
// not be empty, because an empty match would not shorten `text` and the loop would not end.
std::string replaced(std::string_view text, std::string_view from, std::string_view to) {
    std::string out;
    for (size_t at; (at = text.find(from)) != text.npos; text.remove_prefix(at + from.size()))
        out.append(text.substr(0, at)).append(to);
    return out.append(text);
}

// Replaces control characters, so that texts of players can't look like other log lines or control the terminal.
std::string sanitizeLine(std::string line) {
    for (size_t i = 0; i < line.size(); ++i) {
        // Reading beyond the end gives 0, so the check of a pair of bytes works at the last byte
        // too.
        const auto byte = [&](size_t at) { return at < line.size() ? uint8_t(line[at]) : 0; };
        // In UTF-8, the control characters U+0080 to U+009F are the byte c2 and a second byte from
        // 80 to 9f. Both bytes become spaces, because one left over would be invalid UTF-8.
        if (byte(i) == 0xc2 && byte(i + 1) >= 0x80 && byte(i + 1) < 0xa0) line[i] = line[i + 1] = ' ';
        else if (byte(i) < 0x20 || byte(i) == 0x7f) line[i] = ' ';
    }
    return line;
}

// The name comes from the request and can end up in the log and in `unhandledRequests`, so its
// length and characters are limited. The lambda takes `unsigned char`, because `isalnum` is
// undefined for most negative values.
bool isLinkName(const std::string& name) {
    return !name.empty() && name.size() <= 64 &&
           std::all_of(name.begin(), name.end(), [](unsigned char c) { return std::isalnum(c) || c == '_'; });
}

// A frame counts as a login only if its number belongs to the connection's own channel. A chat
// login on a game connection is treated like an ordinary message, which needs an earlier login.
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

// `handle` answers these with an empty object, before it checks for a login.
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

// Has the same three fields as `ok`, so a reply has one shape whether it succeeds or not.
Json refused(int code, const std::string& message) {
    return {{"code", code}, {"message", message}, {"data", Json::object()}};
}

Json outOfDate() { return refused(ReplyCode::outOfDate, "这里刚刚更新啦，再看一眼吧"); }

// Just stores `fill`. The constructor of `Impl` runs the stored functions, once for each server
// that is created.
Feature::Feature(const char* name, std::function<void(Handlers&)> fill) { features().emplace(name, std::move(fill)); }

// An IPv6 address contains colons itself, so it gets brackets that set it apart from the port.
std::string hostAndPort(const std::string& host, int port) {
    return (host.find(':') == host.npos ? host : "[" + host + "]") + ":" + std::to_string(port);
}

// The state and logic behind `LocalServer`. Members are initialised in the order of their
// declaration at the end, so `accounts` and `files` can read `options`. They must not read
// `serverOptions`, which has been moved from by then.
struct LocalServer::Impl {
    Impl(LocalServer& owner, ServerOptions serverOptions)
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
        // Comes first, so that the lines logged below are limited and sanitized too.
        if (options.log) options.log = rateLimited(std::move(options.log));
        // The features' blocks add their products again for each server, so the catalogue must be
        // empty before they run.
        clearProductCatalogue();
        // The order of the names fixes the order in each `HandlerList`. It also decides which of
        // two handlers for the same key stays: the one whose feature comes first.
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
        // `upper_bound` jumps to the next different name, so three features with the same name
        // cause one line.
        for (auto next = features().begin(); next != features().end(); next = features().upper_bound(next->first))
            if (features().count(next->first) > 1) log("two features are called " + next->first);
        // Must come after the handlers are registered, because loading calls back into them, for
        // example to migrate records.
        accounts.load();
    }

    void fillAccount(Json& record) {
        // The order matters: the handlers for residents start from what these have set. The record
        // must already contain its `accid`, which decides below whether it belongs to a resident.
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
        // Keys are texts or numbers. Going through `Json` gives text for both.
        for (const Key& key : handlersByKey.duplicates())
            log(prefix + Json(key).text() + " has two handlers; the first stays");
    }

    // Limits the number of log lines, because any client can cause log lines and could fill the disk with them.
    std::function<void(const std::string&)> rateLimited(std::function<void(const std::string&)> log) const {
        constexpr int kMostAMinute = 1000;
        // `log` is the function that was passed in, not the member, which would lead back here.
        // `minute` and `lines` belong to the lambda and last from call to call.
        return [this, log = std::move(log), minute = int64_t{0}, lines = 0](const std::string& line) mutable {
            const int64_t currentMinute = now() / 60'000;
            if (currentMinute != minute) {
                minute = currentMinute;
                // Appears with the first line of a later minute. After 1300 lines in one minute,
                // it reports 300.
                if (lines > kMostAMinute) log(std::to_string(lines - kMostAMinute) + " more lines were left out");
                lines = 0;
            }
            // Counts the dropped lines too, because the report above needs their number.
            if (++lines <= kMostAMinute) log(sanitizeLine(line));
        };
    }

    // Milliseconds since 1970, unless the options supply a clock of their own.
    int64_t now() const {
        if (options.nowMillis) return options.nowMillis();
        using namespace std::chrono;
        return duration_cast<milliseconds>(system_clock::now().time_since_epoch()).count();
    }

    // ---- HTTP

    void handleHttp(const std::string& method, const std::string& target, const std::string& body,
                    std::function<void(WebReply)> done) {
        // Without a "?", `queryStart` is the length of the target, so the path is everything and
        // the query is empty.
        size_t queryStart = std::min(target.find('?'), target.size());
        std::string path = target.substr(0, queryStart), query = target.substr(std::min(queryStart + 1, target.size()));
        // For a link, just the last part of the path counts. Without a slash, `rfind` gives
        // `npos`, and adding 1 makes it 0, so the name is the whole path.
        std::string name = path.substr(path.rfind('/') + 1);
        bool isGateway = path.find("/gateway/getGameServer") != std::string::npos;
        // Links are the gateway, each POST except "/upload", and everything under "/link/". Other
        // paths except "/upload" are looked up as files.
        bool isLink = isGateway || (method == "POST" && path != "/upload") || path.compare(0, 6, "/link/") == 0;

        // Scripts know links by their bare name and other requests by their path, such as
        // "/upload".
        std::string scriptName = isLink ? name : path;
        if (isGateway) scriptName = "getGameServer";
        const ServerScript script = scripts.take(scriptName);
        // `done` is not called, so the request stays without a reply.
        if (script.action == ServerScript::Action::drop) return;
        // Fails before the handler runs, so the request changes nothing.
        if (script.action == ServerScript::Action::fail) return done({500, "", "text/plain"});
        WebReply reply;
        // A scripted body takes the place of the handler, which then doesn't run.
        if (script.body.exists()) reply.body = outgoing(script.body);
        else if (isGateway) reply.body = outgoing(refuseOnError(name, [&] { return gatewayReply(query, body); }));
        else if (path == "/upload") reply.body = outgoing(refuseOnError(path, [&] { return upload(query, body); }));
        else if (!isLink) reply = files.get(path);
        else if (!isLinkName(name)) reply = {404, "", "text/plain"};
        else reply.body = outgoing(refuseOnError(name, [&] { return linkReply(name, query, body); }));
        // Unlike `fail`, this comes after the handler, so its changes stay although the game sees
        // a failure. If the game repeats the request, the `requestId` in `linkReply` matters.
        if (script.action == ServerScript::Action::lose) reply = {500, "", "text/plain"};
        later(script.seconds, [done = std::move(done), reply = std::move(reply)]() mutable { done(std::move(reply)); });
    }

    // Calls a handler and refuses the request if it throws. An account that can't be read must not be replaced by a new
    // one.
    Json refuseOnError(const std::string& name, const std::function<Json()>& handler) const {
        try {
            return handler();
        } catch (const std::exception& e) {
            // The log gets the cause. The player gets a general text.
            log(name + " failed: " + e.what());
            return refused(ReplyCode::serverError, kTryLater);
        }
    }

    Json linkReply(const std::string& name, const std::string& query, const std::string& body) {
        // `incoming` turns the server's address back into "{host}" before the body is parsed, so
        // handlers see addresses in their stored form.
        Json params = readParams(query, incoming(body));
        if (!params.isObject()) return refused(kBadRequest, "请求格式不正确");
        std::string accid = callerId(params);
        if (accid.empty()) return refused(kLoginExpired, kPleaseLogIn);
        const Caller caller = callerOf(params);
        // `callerId` and `callerOf` need the complete parameters, so this must come after them.
        // The handler gets the rest.
        params.erase("publicParams");
        return linkReply(name, accid, std::move(params), caller);
    }

    Json linkReply(const std::string& name, const std::string& accid, Json params, const Caller& caller = {}) {
        // Planned links enter this function directly, without a token or a nickname, so the
        // account must already be established here.
        const auto* handler = handlers.link.find(name);
        if (!handler) {
            // An unknown link is noted, but the game gets a reply of success.
            noteUnhandled(name);
            return ok();
        }
        // Taken out of the parameters, so that the handler gets just its own.
        const std::string requestId = params["requestId"].text();
        params.erase("requestId");
        Call call{self, name, 0, 0, accid, accounts.getWithoutTouch(accid), std::move(params), caller.nickname};
        // A repeated request gets its stored reply, and the handler doesn't run again. Otherwise a
        // repeat after a lost reply could pay or collect something twice.
        if (Json stored = numberedReply(call, requestId); stored.exists()) return stored;
        Json reply;
        // The handler's changes, its messages and the stored reply belong to one transaction. If
        // it fails, the game must get an error instead of `reply`, which could report changes that
        // were not kept.
        bool succeeded = transactions.run(call, name, [&] {
            try {
                // A `Refusal` undoes what the handler has changed but doesn't end the transaction,
                // so the correction and the stored reply below still belong to it. Other
                // exceptions are not caught here and pass on to `transactions.run`.
                self.undoIfThrows([&] { reply = (*handler)(call); });
            } catch (const Refusal& refusal) {
                // A `correctionId` of 0 means that there is nothing to correct. The push waits for
                // the end of the transaction.
                if (refusal.correctionId) call.push(accid, refusal.correctionId, refusal.correction);
                reply = refused(refusal.code, refusal.why);
            }
            // Also runs after a refusal, with the refusing reply.
            storeNumberedReply(call, requestId, reply);
        });
        return succeeded ? std::move(reply) : refused(ReplyCode::serverError, kTryLater);
    }

    Json gatewayReply(const std::string& query, const std::string& body) {
        Json params = readParams(query, body);
        if (!params.isObject()) return refused(kBadRequest, "请求格式不正确");
        std::string accid = callerId(params);
        // Stricter than for links: the field `accid` must name the caller.
        if (accid.empty() || accid != params["accid"].text()) return refused(kLoginExpired, kPleaseLogIn);
        // These are the addresses of the game and chat sockets, which the game opens next.
        return ok({{"ip", options.host},
                   {"port", options.gamePort},
                   {"chat", {{"ip", options.host}, {"port", options.chatPort}}}});
    }

    // Returns the account that has sent the request, or "" if the account and its token don't match. A request without
    // `publicParams` may name another player in `accid`, so it counts as one of the token's owner.
    std::string callerId(const Json& params) {
        Caller caller = callerOf(params);
        // With `publicParams`, this lookup is skipped, and the account and token must match each
        // other. Without them, the token's owner is the caller, whatever `accid` says. The pair is
        // checked only if the token has no owner.
        std::string owner = params.has("publicParams") ? "" : accounts.accidOfToken(caller.token);
        if (!owner.empty()) return owner;
        return accounts.authenticate(caller.accid, caller.token) ? caller.accid : "";
    }

    // The body is the picture, so the query names the sender. Only permanent accounts and connected players may upload.
    Json upload(const std::string& query, const std::string& picture) {
        const std::string accid = callerId(readParams(query, ""));
        if (!accounts.isPermanent(accid) && !self.isOnline(accid)) return refused(kLoginExpired, kPleaseLogIn);
        constexpr int kMostPictures = 20, kMinute = 60'000;  // an album has eight
        // Each account has its own count. `steadyNow` doesn't go back, so setting the game's clock
        // back can't stretch the minute.
        if (!self.runtimeState<RateLimiter>().count("picture " + accid, kMostPictures, kMinute, self.steadyNow()))
            return refused(kBadRequest, "图片传得太快啦，歇一会儿");
        const std::string path = files.storePicture(picture);
        // The reply goes through `outgoing`, which puts the server's address in place of "{host}".
        return path.empty() ? refused(kBadRequest, "图片无法识别") : ok({{"url", kHost + path}});
    }

    // ---- Sockets

    bool receive(int connection, std::string_view bytes) {
        // One call handles at most one frame and returns true if there was one. The caller then
        // calls again without bytes. For two and a half frames, the results are true, true and
        // false, and the half waits in `frames`.
        Connections::Client* client = connections.find(connection);
        if (!client) return false;
        FrameReader& frames = client->frames;
        frames.add(bytes);
        SocketFrame frame;
        const FrameReader::Result result = frames.next(frame);
        if (result == FrameReader::Result::complete) {
            // The handler may close this very connection, so `client` and `frames` must not be
            // used after this. `refusal` is absent if nothing was thrown.
            const Json refusal = refuseOnError("#" + std::to_string(frame.id), [&] {
                handle(connection, frame);
                return Json();
            });
            if (refusal.exists()) sendError(connection, ReplyCode::serverError, kTryLater, frame.id);
        }
        // An incomplete frame also ends here, with false, and waits for more bytes.
        if (result != FrameReader::Result::invalid) return result == FrameReader::Result::complete;
        log("a client sent invalid data; its connection is closed");
        disconnect(connection);
        return false;
    }

    void handle(int connection, const SocketFrame& frame) {
        Connections::Client& client = *connections.find(connection);
        // An empty body counts as an empty object, so a message without parameters passes the
        // check below.
        Json body = frame.body.empty() ? Json::object() : Json::parse(incoming(frame.body));
        if (frame.kind != int(Messages::BodyKind::json) ||
            !(body.isObject() || (body.isList() && frame.id == Messages::OnlineStatus)))
            return sendError(connection, kBadParameters, "消息格式不正确", frame.id);

        const ServerScript script = scripts.take("#" + std::to_string(frame.id));
        if (script.action == ServerScript::Action::drop) return;
        if (script.action == ServerScript::Action::fail)
            return sendError(connection, ReplyCode::serverError, "服务器繁忙，请稍后再试", frame.id);
        // `Call::answer` reads this while the handler runs.
        answerDelay = script.seconds;
        bool isLogin = frame.id == loginMessageOf(client.channel);
        // The order of the cases matters. A scripted body replaces even a login, which then
        // doesn't take place, and heartbeats are answered without one. A successful `logIn` sets
        // `client.accid` before it is passed on, so the login's own handler already knows the
        // player.
        if (script.body.exists()) send(connection, frame.id, script.body, answerDelay);
        else if (isHeartbeat(frame.id)) send(connection, frame.id, Json::object(), answerDelay);
        else if (isAllowedOn(client.channel, frame.id) &&
                 (isLogin ? logIn(connection, body) : !client.accid.empty() || needsNoLogin(frame.id)))
            handleMessage(connection, client.accid, frame.id, std::move(body));
        else sendError(connection, kLoginExpired, kPleaseLogIn, frame.id);
        answerDelay = 0;
    }

    // Ties the connection to its account. If this returns false, the connection stays as it was,
    // and `handle` sends the error.
    bool logIn(int connection, const Json& body) {
        const Connections::Client& client = *connections.find(connection);
        Caller caller = callerOfLogin(body);
        // A login to the fight server has no token. The match's key proves whose snake a client steers (Matches.h).
        const bool isValid = client.channel == Channel::fight
                                 ? accounts.has(caller.accid) && !Resident::byId(caller.accid)
                                 : accounts.authenticate(caller.accid, caller.token);
        if (!isValid) return false;
        // Collected before the new login is entered, so these are the older connections. This one
        // is among them if it logs in a second time, and the loop skips it.
        const std::vector<int> earlierConnections = connections.ofPlayer(client.channel, caller.accid);
        // Must come before the older connections are closed. The player then still counts as
        // online in `handleDisconnect`, and a mere change of connection doesn't run the disconnect
        // handlers.
        connections.logIn(connection, caller.accid);
        // Just the game channel drops a player's older connections. Several for chat or fights may
        // exist side by side.
        if (client.channel != Channel::game) return true;
        // The habits stop when no player is left, so a login may have to start them again.
        if (!habitsRunning) runHabits();
        for (int earlier : earlierConnections) {
            if (earlier == connection) continue;
            // The reason must go out first, because `disconnect` removes the connection.
            sendError(earlier, kLoggedInElsewhere, "账号在其他地方登录", Messages::LoginIn);
            disconnect(earlier);
        }
        return true;
    }

    void handleMessage(int connection, const std::string accid, int id, Json body) {
        // `accid` is a copy, because `handle` passes a field of the client, and the handler may
        // remove that client. Planned messages arrive with connection 0.
        const auto* handler = handlers.message.find(id);
        if (!handler) {
            // An unknown message is answered with an empty object under its own number.
            noteUnhandled("#" + std::to_string(id));
            return send(connection, id, Json::object(), answerDelay);
        }
        // A message that needs no login can arrive without an account. Its handler gets this empty
        // object, which is dropped afterwards.
        Json noAccount = Json::object();
        Call call{self,           "",    id,
                  connection,     accid, accid.empty() ? noAccount : accounts.getWithoutTouch(accid),
                  std::move(body)};
        if (!transactions.run(call, "#" + std::to_string(id), [&] { (*handler)(call); }))
            sendError(connection, ReplyCode::serverError, kTryLater, id);
    }

    void sendError(int connection, int code, const std::string& info, int requestId) {
        const Connections::Client* client = connections.find(connection);
        if (!client) return;
        // Chat has an error message of its own. `cmdIndex` tells the game which of its messages
        // has failed.
        int id = client->channel == Channel::chat ? Messages::ERRORMSG : Messages::SYSTEM_ERROR;
        send(connection, id, {{"code", code}, {"info", info}, {"cmdIndex", requestId}});
    }

    void send(int connection, int id, const Json& body, double delay = 0) {
        sendBytes(connection, frameOf(id, body), delay);
    }

    Bytes frameOf(int id, const Json& body) const {
        // The bytes are shared, so one frame can serve many connections and delayed sends without
        // being copied.
        return std::make_shared<std::string>(writeFrame(id, int(Messages::BodyKind::json), outgoing(body)));
    }

    void sendToAll(Channel channel, const Bytes& bytes) {
        // The receivers are thus chosen after the transaction, not at the time of the call.
        if (transactions.isRunning())
            return transactions.sendAfterwards([this, channel, bytes] { sendToAll(channel, bytes); });
        // Copied first, because sending calls functions from outside, and these may close
        // connections and so change the lists of players.
        std::vector<int> targets;
        for (const auto& [accid, numbers] : connections.players(channel))
            targets.insert(targets.end(), numbers.begin(), numbers.end());
        for (int connection : targets) sendBytes(connection, bytes);
    }

    void sendBytes(int connection, const Bytes& bytes, double delay = 0) {
        // Waits first for the end of the transaction and then for the delay, and comes back here
        // after each. The connection is looked up at the very end, so one that has closed in the
        // meantime is skipped.
        if (transactions.isRunning())
            return transactions.sendAfterwards([=, this] { sendBytes(connection, bytes, delay); });
        if (delay > 0) return later(delay, [this, connection, bytes] { sendBytes(connection, bytes); });
        if (const Connections::Client* client = connections.find(connection)) client->send(bytes);
    }

    void disconnect(int connection) {
        Connections::Client* client = connections.find(connection);
        if (!client) return;
        // Taken out first, because `handleDisconnect` removes the client that owns it. If `close`
        // reports the disconnect in turn, the client is already gone and nothing happens twice.
        const auto close = std::move(client->close);
        handleDisconnect(connection);
        if (close) close();
    }

    // The disconnect handlers run only if the player has no other connection to the game server.
    void handleDisconnect(int connection) {
        const Connections::Client* client = connections.find(connection);
        if (!client) return;
        // Copied before `remove` deletes the client. It stays empty for chat and fights, because
        // the end of such a connection doesn't mean that the player has left.
        const std::string accid = client->channel == Channel::game ? client->accid : "";
        // Must come before `isOnline`, which would otherwise still find this connection.
        connections.remove(connection);
        if (accid.empty() || self.isOnline(accid)) return;
        for (const auto& [handler] : handlers.disconnect) runOnBehalfOf(accid, 0, Json::object(), handler);
    }

    // ---- Plans and residents

    // Runs a planned link or message. Throws if the database has failed.
    void runPlanned(const std::string& accid, const std::string& linkOrMessage, const Json& params) {
        // `handleMessage` and `linkReply` turn a failed transaction into an error reply, so this
        // flag has to carry the failure. It is cleared first, so that it tells about this run and
        // not an earlier one.
        transactions.hasDatabaseFailed = false;
        // "#1023" is message 1023. Connection 0 stands for none.
        if (linkOrMessage[0] == '#') handleMessage(0, accid, std::atoi(linkOrMessage.c_str() + 1), params);
        else linkReply(linkOrMessage, accid, params);
        if (transactions.hasDatabaseFailed) throw Store::Failure(linkOrMessage + " is repeated later");
    }

    void notifyResident(const std::string& accid, int id, const Json& body) {
        // A resident reacts to what was really sent, so this waits just as a send to a connection
        // does.
        if (transactions.isRunning())
            return transactions.sendAfterwards([=, this] { notifyResident(accid, id, body); });
        // `handlers` doesn't change after the constructor, so the timer can keep a reference to
        // the handler.
        for (const auto& [messageId, handler] : handlers.residentMessage)
            if (messageId == id)
                later(Plans::kMinDelaySeconds,
                      [this, accid, id, body, &act = handler] { runOnBehalfOf(accid, id, body, act); });
    }

    // Runs a handler for a player or resident who has sent no request.
    void runOnBehalfOf(const std::string& accid, int id, const Json& body, const MessageHandler& handler) {
        const std::string name = "on behalf of " + accid;
        // Nobody waits for a reply, so the result is dropped, and an error just goes to the log.
        refuseOnError(name, [&] {
            Call call{self, "", id, 0, accid, accounts.getWithoutTouch(accid), body};
            transactions.run(call, name, [&] { handler(call); });
            return Json();
        });
    }

    // Runs the habits of residents from time to time, as long as a player is connected.
    void runHabits() {
        // Without a timer, `later` would run the round at once, and `runHabits` would call itself
        // without end.
        habitsRunning = !handlers.residentHabit.empty() && options.later;
        if (!habitsRunning) return;
        later(kPollSeconds, [this] {
            // When no player is left, the chain of timers ends here, and the next login starts a
            // new one.
            habitsRunning = !connections.players(Channel::game).empty();
            if (!habitsRunning) return;
            const int64_t now = self.now();
            int index = -1;
            for (const auto& [seconds, act] : handlers.residentHabit) {
                ++index;
                // A habit of 40 seconds draws one of 4 numbers in each round of 10 seconds and
                // acts on 0, which is about every 40 seconds. `index` gives each habit a draw of
                // its own.
                if (Resident{index}.pick(std::to_string(now), int(seconds / kPollSeconds)) != 0) continue;
                // Adding `index` varies the draw, so that the habits of one round don't all fall
                // to the same resident.
                if (Resident resident = randomOnlineResident(now + index))
                    runOnBehalfOf(resident.accid(), 0, Json::object(), act);
            }
            runHabits();
        });
    }

    static Resident randomOnlineResident(int64_t now) {
        std::vector<Resident> online;
        // Residents are numbered from 1 to `kResidents`.
        for (Resident resident{1}; resident.number <= kResidents; ++resident.number)
            if (resident.isOnline(now)) online.push_back(resident);
        // If nobody is online, the empty `Resident` tests false, and the caller skips the habit.
        return online.empty() ? Resident{} : online[size_t(Resident{}.pick(std::to_string(now), int(online.size())))];
    }

    // ---- Helpers

    void noteUnhandled(const std::string& name) {
        // `insert` tells whether the name is new, so each one is logged once. When the set is
        // full, further names are neither kept nor logged.
        if (unhandledRequests.size() < kMaxUnhandled && unhandledRequests.insert(name).second)
            log(name + " has no handler in server/features");
    }

    void later(double seconds, std::function<void()> fn) {
        // Without a delay or a timer, `fn` runs before this returns, so callers must be ready for
        // its effects.
        if (seconds <= 0 || !options.later) return fn();
        // `fn` usually captures `this`. The weak pointer doesn't prolong `life`, so a timer that
        // fires too late can tell.
        options.later(seconds, [fn = std::move(fn), alive = std::weak_ptr<int>(life)] {
            if (alive.lock()) fn();
        });
    }

    std::string address() const { return "http://" + hostAndPort(options.host, options.httpPort); }
    std::string outgoing(const Json& body) const {
        // The avatars come first, because their pattern contains "{host}". "{host}/avatar/3.png"
        // becomes "{host}/portrait/3.png", and then the address replaces "{host}".
        return replaced(replaced(body.dump(), kHost + kStoredAvatarPath, kHost + kSentAvatarPath), kHost, address());
    }
    // The reverse of `outgoing`. Accounts thus store "{host}" and stay right when the server's
    // address or port changes.
    std::string incoming(std::string_view body) const {
        std::string text(body);
        for (const char* slash : {"/", "\\/"}) {  // some JSON writers escape the slash
            // Must come before the plain address, which is the beginning of this one. Otherwise
            // "/portrait/" would remain in the stored text.
            text = replaced(text, replaced(address() + kSentAvatarPath, "/", slash), kHost + kStoredAvatarPath);
            text = replaced(text, replaced(address(), "/", slash), kHost);
        }
        return text;
    }
    std::string pictureFolder() const {
        // The pictures lie beside the account file, so without such a file there is no folder for
        // them.
        if (options.accountFile.empty()) return {};
        return (std::filesystem::path(options.accountFile).parent_path() / "pictures").string();
    }
    void log(const std::string& line) const {
        if (options.log) options.log(line);
    }

    LocalServer& self;
    ServerOptions options;
    // Declared before `accounts`, so that it outlives it. Members are destroyed in reverse order,
    // and the callbacks of `accounts` use the handlers.
    Handlers handlers;
    // True while a round is planned, so that a further login doesn't start a second chain of
    // timers.
    bool habitsRunning = false;
    Accounts accounts;
    WebFiles files;
    Connections connections;
    // Takes `accounts`, which must therefore be declared above. `plans` takes both and comes after
    // them.
    Transactions transactions{self, accounts, std::bind_front(&Impl::later, this), std::bind_front(&Impl::log, this)};
    Plans plans{self, accounts, transactions, std::bind_front(&Impl::later, this),
                std::bind_front(&Impl::runPlanned, this)};
    ServerScripts scripts;
    std::set<std::string> unhandledRequests;
    double answerDelay = 0;                                // seconds; set by a script for the current message
    int64_t steadyMillis = 0, lastNow = 0;                 // for `steadyNow` if the server uses the game's clock
    std::shared_ptr<int> life = std::make_shared<int>(0);  // callbacks of `later` do nothing after this is gone
    // One state for each type. A `shared_ptr<void>` remembers how to delete the object's real
    // type.
    std::map<std::type_index, std::shared_ptr<void>> runtimeStates;
};

LocalServer::LocalServer(ServerOptions options) : impl_(std::make_unique<Impl>(*this, std::move(options))) {
    // Can't be done in the constructor of `Impl`, because `impl_` isn't set until that has
    // returned, and the functions of `LocalServer` that plans may need go through it.
    impl_->plans.restore();
}
// Runs while `impl_` still exists, so the accounts can still be written.
LocalServer::~LocalServer() { save(); }

ServerOptions& LocalServer::options() { return impl_->options; }

void LocalServer::handleHttp(const std::string& method, const std::string& target, const std::string& body,
                             std::function<void(WebReply)> done) {
    impl_->handleHttp(method, target, body, std::move(done));
}

int LocalServer::handleConnect(Channel channel, Send send, std::function<void()> close) {
    return impl_->connections.add(channel, std::move(send), std::move(close));
}

// The bytes are passed once. The further rounds pass none and take the frames that are already
// buffered.
void LocalServer::receive(int connection, std::string_view bytes) {
    while (receiveFrame(connection, bytes)) bytes = {};
}
bool LocalServer::receiveFrame(int connection, std::string_view bytes) { return impl_->receive(connection, bytes); }
void LocalServer::handleDisconnect(int connection) { impl_->handleDisconnect(connection); }

Json& LocalServer::account(const std::string& accid) { return impl_->accounts.get(accid); }
const Json& LocalServer::readAccount(const std::string& accid) const { return impl_->accounts.readAccount(accid); }

bool LocalServer::hasPlayer(const std::string& accid) const {
    // A resident is recognised by the id alone, without a look at the accounts.
    return Resident::byId(accid) || impl_->accounts.has(accid);
}

void LocalServer::deleteAccount(const std::string& accid) { impl_->accounts.deleteAccount(accid); }

std::vector<std::string> LocalServer::connectedPlayers(Channel channel) const {
    std::vector<std::string> ids;
    for (const auto& [accid, connections] : impl_->connections.players(channel)) ids.push_back(accid);
    return ids;
}
const Ranking& LocalServer::rankedList(const std::string& name) const { return impl_->accounts.rankedList(name); }
int64_t LocalServer::residentWriteCount() const { return impl_->accounts.residentWriteCount(); }
int64_t LocalServer::valueOnList(const std::string& name, const std::string& accid) const {
    return impl_->accounts.valueOnList(name, accid);
}
Json& LocalServer::shared(const std::string& name) { return impl_->accounts.shared(name); }
const Json& LocalServer::sharedRecord(const std::string& name) const { return impl_->accounts.sharedRecord(name); }
void LocalServer::undoIfThrows(const std::function<void()>& action) { impl_->transactions.undoIfThrows(action); }
void LocalServer::whenUndone(std::function<void()> fn) { impl_->accounts.whenUndone(std::move(fn)); }
bool LocalServer::save() { return impl_->accounts.saveAll(); }

int64_t LocalServer::now() const { return impl_->now(); }

int64_t LocalServer::steadyNow() const {
    using namespace std::chrono;
    // The real steady clock is used unless the options supply a clock, which could be set back.
    if (!impl_->options.nowMillis) return duration_cast<milliseconds>(steady_clock::now().time_since_epoch()).count();
    const int64_t now = impl_->options.nowMillis();
    // Adds just the forward steps. For the readings 1000, 1500, 1200 and 1300, the results are
    // 1000, 1500, 1500 and 1600.
    impl_->steadyMillis += std::max<int64_t>(0, now - std::exchange(impl_->lastNow, now));
    return impl_->steadyMillis;
}

bool LocalServer::sendMessage(Channel channel, const std::string& accid, int messageId, const Json& body) {
    // Residents have no connection. Their handlers take the message instead, and the result tells
    // whether the resident counts as online.
    if (Resident::byId(accid)) {
        impl_->notifyResident(accid, messageId, body);
        return isOnline(accid);
    }
    const std::vector<int> connections = impl_->connections.ofPlayer(channel, accid);
    for (int connection : connections) impl_->send(connection, messageId, body);
    // Tells whether the player has a connection on this channel, not whether the message has
    // arrived. In a transaction it hasn't even been sent yet.
    return !connections.empty();
}

void LocalServer::sendMessage(Channel channel, const std::vector<std::string>& accids, int messageId,
                              const Json& body) {
    // Written once for all receivers. Residents get the body itself, because their handlers read
    // it as JSON.
    const Bytes frame = impl_->frameOf(messageId, body);
    for (const std::string& accid : accids) {
        for (int connection : impl_->connections.ofPlayer(channel, accid)) impl_->sendBytes(connection, frame);
        if (Resident::byId(accid)) impl_->notifyResident(accid, messageId, body);
    }
}

void LocalServer::broadcast(Channel channel, int messageId, const Json& body) {
    impl_->sendToAll(channel, impl_->frameOf(messageId, body));
}

bool LocalServer::isOnline(const std::string& accid) const {
    if (Resident resident = Resident::byId(accid))
        return resident.isOnline(now()) || impl_->self.runtimeState<OnlineAfterMatch>().has(accid, steadyNow());
    // Only a connection to the game server counts. A player with just a chat connection is
    // offline.
    return !accid.empty() && !impl_->connections.ofPlayer(Channel::game, accid).empty();
}

void LocalServer::scheduleResident(const std::string& resident, double seconds, const std::string& linkOrMessage,
                                   Json params) {
    // The ids of players are ignored, so a feature can call this for any receiver of a message.
    if (Resident::byId(resident)) impl_->plans.add(resident, seconds, linkOrMessage, std::move(params));
}

void LocalServer::schedule(const std::string& accid, const std::string& link, Json params, double seconds) {
    // `params` is copied, not moved, because another attempt below may need it.
    const auto add = [&] { impl_->plans.add(accid, seconds, link, params); };
    if (impl_->transactions.isRunning()) return add();  // the plan is saved with the other changes of the handler
    if (impl_->transactions.run("planning " + link, add)) return;
    // The full delay starts again with the next attempt, so the link then runs later than planned.
    impl_->later(Plans::kRetrySeconds, [=, this] { schedule(accid, link, params, seconds); });
}

bool LocalServer::sendToConnection(int connection, int messageId, const std::string& body) {
    // The body goes out as it is, without `outgoing`, so a "{host}" in it is not replaced.
    impl_->sendBytes(connection,
                     std::make_shared<std::string>(writeFrame(messageId, int(Messages::BodyKind::json), body)));
    return impl_->connections.find(connection);
}

const Handlers& LocalServer::handlers() const { return impl_->handlers; }

// The first access to a type creates an empty pointer, which the caller can fill through the
// reference.
std::shared_ptr<void>& LocalServer::runtimeStateOf(std::type_index type) { return impl_->runtimeStates[type]; }

void LocalServer::script(const std::string& linkOrMessage, ServerScript script) {
    // The name must have the form that `handleHttp` and `handle` look up: a link's name, a path
    // such as "/upload", or "#" and a message's number.
    impl_->scripts.add(linkOrMessage, std::move(script));
}

void LocalServer::clearScripts() { impl_->scripts.clear(); }

void LocalServer::pushToAll(int messageId, const Json& body) {
    for (int connection : impl_->connections.ofChannel(Channel::game)) impl_->send(connection, messageId, body);
}

void LocalServer::pushBytes(Channel channel, int messageId, int kind, const std::string& body) {
    for (int connection : impl_->connections.ofChannel(channel))
        impl_->sendBytes(connection, std::make_shared<std::string>(writeFrame(messageId, kind, body)));
}

void LocalServer::disconnectAll(Channel channel) {
    for (int connection : impl_->connections.ofChannel(channel)) impl_->disconnect(connection);
}

std::vector<std::string> LocalServer::unhandledRequests() const {
    return {impl_->unhandledRequests.begin(), impl_->unhandledRequests.end()};
}

void Call::answer(int messageId, const Json& body) {
    // Goes just to the connection that sent the message, after the delay that a script may have
    // set for it.
    server.impl_->send(connection, messageId, body, server.impl_->answerDelay);
}

void Call::push(const std::string& accid, int messageId, const Json& body) {
    // Reaches all game connections of any player, also one other than the caller. From a handler,
    // it is sent after the transaction.
    server.sendMessage(Channel::game, accid, messageId, body);
}
