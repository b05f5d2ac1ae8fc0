/*
 * Answers what the game asks of its phone. `postMessage` takes a JSON envelope and either sends it
 * as an HTTP request or runs an action. A request waits in `pendingRequests` under its number
 * until `finishRequest` takes it out, because an answer came or because the timer found it
 * overdue. Notices go to the game through `push`. Much of this passes through `later`, which lets
 * the caller finish first and drops the call once the `Impl` is gone. One shell is active at a
 * time, and `useShell` must set it before `shell` is called.
 */
#include "shell/DesktopShell.h"

#include "engine/base/Guard.h"
#include "engine/base/Log.h"
#include "engine/Engine.h"
#include "engine/input/Touch.h"
#include "engine/io/Files.h"
#include "engine/io/Http.h"
#include "engine/scene/Loop.h"
#include "engine/scene/Schedule.h"
#include "shell/DesktopShellImpl.h"

namespace {
constexpr const char* kHeadlessPlayer = "100001";
constexpr const char* kHost = "{host}";
constexpr const char* kHttp = "nativeRequest_v2";
constexpr const char* kIdentityCheck = "toIdentification";

// Not owned. The destructor of the shell clears it, so that it doesn't dangle.
PhoneShell* activeShell = nullptr;

// Has the form of a server's reply, so that the game's callbacks can treat both alike. The code
// isn't 0, which `handleIdentityReply` takes as a failure.
Json errorReply(const std::string& message) { return {{"code", -1}, {"message", message}}; }

bool isWebAddress(const std::string& address) {
    return address.rfind("http://", 0) == 0 || address.rfind("https://", 0) == 0;
}

// Cuts off the query first, because it may contain slashes too: "{host}/v1/userInfo?from=a/b"
// gives "userInfo". Without a slash, `rfind` returns `npos`, adding 1 wraps to 0, and the whole
// path remains.
std::string linkOf(const std::string& url) {
    std::string path = url.substr(0, url.find('?'));
    return path.substr(path.rfind('/') + 1);
}

// Without pages there is a fixed player, so that runs are repeatable. With pages, an empty id is
// passed on as it is.
std::string playerFor(const PhoneOptions& options) {
    return options.accid.empty() && !options.showPages ? kHeadlessPlayer : options.accid;
}
}  // namespace

PhoneShell& shell() {
    if (!activeShell) throw std::logic_error("no phone shell is in use");
    return *activeShell;
}
void useShell(PhoneShell* shell) { activeShell = shell; }

DesktopShell::Impl::Impl(DesktopShell& owner, PhoneOptions given)
    : self(owner),
      options(std::move(given)),
      accounts(options.showPages ? Files::writablePath() + "phone.json" : "", playerFor(options), options.player),
      links(Files::readJson("tables/links.json")["links"]) {
    // Runs each second and captures `this`, so the destructor has to cancel it.
    timeoutTimer = Schedule::every(1, [this](double seconds) { checkTimeouts(seconds); });
}

// The callbacks of the timer and of the requests use this object, so both must be cancelled before
// it goes. The replies of open requests are not called.
DesktopShell::Impl::~Impl() {
    Schedule::cancel(timeoutTimer);
    for (auto& [number, request] : pendingRequests) Http::cancel(request.http);
}

// ---- HTTP links

void DesktopShell::Impl::request(std::string url, Json params, TextCallback reply) {
    if (size_t at = url.find(kHost); at != std::string::npos)
        url.replace(at, std::string(kHost).size(), options.server);
    // Even this error arrives later, so that the caller never gets its reply while it is still
    // inside `request`.
    if (!isWebAddress(url)) return replyLater(reply, errorReply("请求地址不正确").dump());
    // The identity check is only pretended. What the player has typed is not sent.
    if (options.showPages && linkOf(url) == kIdentityCheck)
        params.set("name", "小蛇").set("IdCard", "11010519491231002X");
    params.set("publicParams", publicParams());
    HttpRequest request{.method = "POST", .url = url, .body = params.dump()};
    request.headers = {{"Content-Type", "application/json"}};
    // `checkTimeouts` limits the request. Unlike this timeout, it doesn't count time in the background.
    request.idleTimeoutSeconds = 3600;
    int number = ++lastRequest;
    // Keeps the account's id as it is now. The player may have switched accounts when the answer
    // comes, and `finishRequest` must rename the one that asked.
    pendingRequests[number] = {0, kRequestTimeoutSeconds, std::move(reply), linkOf(url), accounts.current().accid};
    int http = Http::send(std::move(request), [this, number](HttpReply answer) {
        finishRequest(number, answer.ok() ? answer.body : errorReply("网络异常，请稍后再试").dump());
    });
    // The handle is known only after `send` has returned; timeouts and the destructor need it.
    // This relies on `send` not calling back before that, since `[]` would otherwise create a new
    // entry.
    pendingRequests[number].http = http;
}

void DesktopShell::Impl::finishRequest(int number, const std::string& text) {
    // Takes the entry out before the reply runs. So the reply may start new requests, and a second
    // call for the same number finds nothing and returns.
    auto entry = pendingRequests.extract(number);
    if (entry.empty()) return;
    const PendingRequest& request = entry.mapped();
    if (request.reply) guarded("reply", [&] { request.reply(text); });
    if (request.link == kIdentityCheck) handleIdentityReply(Json::parse(text));
    if (request.link != "userInfo" && request.link != "modifyUserInfo") return;
    const Json data = Json::parse(text)["data"];
    accounts.rename(request.accid, data["nickname"].text());  // the list of accounts shows it
    // An error has no data and must not overwrite the id that is already known.
    if (request.link == "userInfo" && data.size() > 0) serverId = data["serverId"].integer();
}

void DesktopShell::Impl::checkTimeouts(double seconds) {
    // Collects the numbers first, because `finishRequest` removes entries and its replies may add
    // some, which would disturb the loop over the map.
    std::vector<int> timedOut;
    for (auto& [number, request] : pendingRequests) {
        if ((request.secondsLeft -= seconds) > 0) continue;
        Http::cancel(request.http);
        timedOut.push_back(number);
    }
    for (int number : timedOut) finishRequest(number, errorReply("网络超时，请稍后再试").dump());
    if ((secondsToConfirm -= seconds) <= 0) confirmOrders();
}

// Reports the result of an identity check. The page that sent the request waits only for this notice.
void DesktopShell::Impl::handleIdentityReply(const Json& reply) {
    constexpr int kFailed = 5;
    // A reply without a code, or a success without a status, counts as failed as well.
    int64_t status = reply["code"].integer(-1) == 0 ? reply["data"]["status"].integer(kFailed) : kFailed;
    self.push("identificationChange", {{"status", status}});
    if (status == kFailed && options.showPages)
        pages.showChoices("实名认证", reply["message"].text("没有通过，请稍后再试"), {"知道了"}, [](int) {});
}

// ---- Shared by links and actions

void DesktopShell::Impl::later(std::function<void()> fn) {
    // The token expires together with the `Impl`. A call that is still waiting then does nothing,
    // which is why `fn` may use `this`.
    Loop::postAfter(0, [fn = std::move(fn), alive = std::weak_ptr<int>(lifetimeToken)] {
        if (alive.lock()) fn();
    });
}

void DesktopShell::Impl::replyLater(const TextCallback& reply, std::string text) {
    if (reply) later([reply, text = std::move(text)] { reply(text); });
}

void DesktopShell::Impl::logCall(const std::string& kind, const std::string& name, const Json& params) {
    if (!self.observer) return;
    std::string text = params.size() ? params.dump() : "{}";
    // The table of links names the parameters to be masked under "private".
    self.observer(kind + " " + name + " " + Log::masked(text, links[name]["private"].text()));
}

Json DesktopShell::Impl::publicParams() {
    const PhoneAccounts::Account& player = accounts.current();
    Json params = links["checkIsRelease"]["defaultDatas"];
    // `set` below needs an object, also if the table has no defaults. Later values replace earlier
    // ones: defaults, then the account settings, then the values of this player and phone.
    if (!params.isObject()) params = Json::object();
    for (const auto& [name, value] : accounts.settings().members()) params.set(name, value);
    params.set("ttaccid", player.accid).set("accid", player.accid).set("login_token", player.token);
    params.set("nickname", player.nickname).set("isVisitor", player.visitor).set("isDebug", !options.release);
    params.set("os", options.platform == Platform::ios ? "iOS" : "Android").set("pkgname", options.package);
    params.set("hideScreenRecord", !options.canRecordScreen);
    params.set("appcqid", options.channel).set("appver", options.version);
    params.set("invitecode", player.accid).set("externalFilesDirectory", Files::writablePath() + "logs/");
    return params;
}

// ---- The game's side

DesktopShell::DesktopShell(PhoneOptions options) : impl_(std::make_unique<Impl>(*this, std::move(options))) {
    quit = [] {
        if (Engine* engine = Engine::instance()) engine->quit();
    };
}
DesktopShell::~DesktopShell() {
    // Another shell may have become active in the meantime, and that one must stay in use.
    if (activeShell == this) activeShell = nullptr;
}

PhoneOptions& DesktopShell::options() { return impl_->options; }
Platform DesktopShell::platform() const { return impl_->options.platform; }
std::string DesktopShell::accid() const { return impl_->accounts.current().accid; }

void DesktopShell::setVisitor(bool on) { impl_->accounts.setVisitor(on); }

// Returns false if the phone doesn't handle the message; `reply` is then never called. True only
// means that it was accepted, as the answer may come later or, for a failed request, contain an
// error.
bool DesktopShell::postMessage(const std::string& envelope, std::function<void(const std::string&)> reply) {
    if (platform() == Platform::windows) return false;
    Json call = Json::parse(envelope);
    if (!call.isObject() || !call.has("method")) return false;
    Json params = call["params"].isObject() ? call["params"] : Json::object();
    // meant for the phone, not for the server
    for (const char* option : {"needEncryptRequest", "needDecryptResult", "extraEncryptType"}) params.erase(option);
    std::string method = call["method"].text(), url = call["url"].text();
    if (method == kHttp) {
        impl_->logCall("link", linkOf(url), params);
        impl_->request(url, params, std::move(reply));
        return true;
    }
    // Both names lead to the same action, so scripts and the log know it only as `checkIsRelease`.
    std::string action = method == "getLogParameter" ? "checkIsRelease" : method;
    if (!hasAction(action)) {
        Log::warnOnce("phone " + action, "the phone has no action " + action);
        return false;
    }
    impl_->logCall("phone", action, params);
    impl_->runAction(action, params, std::move(reply));
    return true;
}

// Sends nothing and only builds a line for the observer. Type "click", material "6", sub-activity
// "3" and entry type "ad" give "dot 1300000 click 6 of 3 (ad)".
void DesktopShell::uploadDot(const std::string& entryId, const std::string& entryType, const std::string& actId,
                             const std::string& subActId, const std::string& materialId, const std::string& type) {
    (void)actId;  // the same for the whole game
    if (!observer) return;
    std::string line = "dot " + entryId + " " + type;
    if (!materialId.empty()) line += " " + materialId;
    if (!subActId.empty()) line += " of " + subActId;
    if (entryType != "page") line += " (" + entryType + ")";
    observer(line);
}

void DesktopShell::multipleTouchEnabled(bool on) { Input::setMultiTouch(on); }

bool DesktopShell::openURL(const std::string& address) {
    // Spaces and line breaks are refused before the address goes to the browser.
    bool isValid = isWebAddress(address) && address.find_first_of(" \t\r\n") == std::string::npos;
    if (!isValid) return false;
    impl_->logCall("phone", "openURL", {{"address", address}});
    // Without pages, no browser opens and the call counts as successful.
    return !impl_->options.showPages || openInBrowser(address);
}

void DesktopShell::script(const std::string& action, PhoneScript script) {
    if (script.times == 0) return;
    // Each new script first removes an unlimited one from the end, so an unlimited script can only
    // be the last in its queue.
    std::deque<PhoneScript>& queue = impl_->scripts[action];
    // a script for all calls would never let the next one begin
    if (!queue.empty() && queue.back().times < 0) queue.pop_back();
    queue.push_back(std::move(script));
}

void DesktopShell::clearScripts() { impl_->scripts.clear(); }

void DesktopShell::push(const std::string& type, Json data) {
    Json notice{{"type", type}};
    if (data.exists() && !data.isNull()) notice.set("data", std::move(data));
    // The listener is looked up on delivery, not now, so one that is set in between still gets the
    // notice. The plain pointer to the `Impl` is enough, since `later` drops the call when that is
    // gone.
    impl_->replyLater(
        [body = impl_.get()](const std::string& text) {
            if (body->listener) body->listener(text);
        },
        notice.dump());
}
