/*
 * Carries requests to the server or the phone and brings the replies back. The public functions
 * fill a `PendingRequest` and pass it to `send`, which looks up the link, adds the request's
 * number and the ad's order, and hands an envelope to the phone, or on the desktop to the test
 * server. Replies run through `receiveReply`, `deliver` and `forwardReply` to a callback or an
 * event. A request without a reply ends in `failRequest`, so that its caller hears of it too. Ad
 * orders wait in `adOrders` between the ad and the claim of its reward.
 */
#include "src/parts/requests/Machine.h"

#include <algorithm>
#include <set>

#include "engine/base/Clock.h"
#include "engine/base/Log.h"
#include "engine/input/Touch.h"
#include "engine/io/Http.h"
#include "engine/scene/Action.h"
#include "engine/scene/Events.h"
#include "native/NativeLayer.h"
#include "shell/PhoneShell.h"
#include "src/base/hub/MainScene.h"
#include "src/base/hub/RequestWatch.h"
#include "src/base/hub/TagMg.h"
#include "src/base/io/Log.h"
#include "src/base/settings/ParMg.h"
#include "src/base/settings/Setting.h"
#include "src/base/tables/GamePointData.h"
#include "src/base/tables/ReqMg.h"
#include "src/base/texts/Languages.h"
#include "src/parts/adverts/AdPara.h"
#include "src/parts/popups/LoadPanel.h"
#include "src/parts/popups/TipPanel.h"
#include "src/parts/requests/IdempotentRequest.h"
#include "src/parts/requests/VipInfo.h"
#include "src/player/clock/GameDay.h"
#include "src/player/State.h"
#include "src/player/User.h"

namespace {
// On the youyi channel: links that claim a reward for an ad, and the placements of the ads whose order id they must
// send.
const std::map<std::string, std::vector<std::string>> kRewardAds = {{"endlessSettleCurReward", {"vidjsfb"}},
                                                                    {"fight_resurrection", {"vidfh"}},
                                                                    {"snake_feed_endless_reward", {"vidhsjsbj"}},
                                                                    {"sign_reward", {"vidqdfb", "vidqdzlyc"}}};

constexpr int kUnanswered = -1;  // the code that the phone gives for a request without an answer
}  // namespace

// `raw` has been moved away by the time the JSON is parsed, so the parser reads the member `text`,
// which has to be initialised first.
Reply::Reply(std::string raw) : text(std::move(raw)), json(Json::parse(native().reSaveJsonData(text))) {}
// A reply without `code` must not pass as a success, hence the check that it exists.
bool Reply::ok() const { return json["code"].exists() && json["code"].integer(-1) == 0; }
// The counterpart of `ok` for actions that report a `result`, such as an ad.
bool Reply::done() const { return json["result"].exists() && json["result"].integer(-1) == 0; }
bool Reply::unanswered() const {
    return json["code"].integer() == kUnanswered || json["result"].integer() == kUnanswered;
}
std::string Reply::message() const {
    std::string reason = json["message"].text();
    return reason.empty() ? LG::serverDataLoadFailed : reason;
}

namespace {
constexpr int kAckTries = 3;
// Seconds before each try. The three tries wait 0.5, 2 and 2 seconds, 4.5 in all, besides the time
// that the replies take.
constexpr double kFirstAckWait = 0.5, kNextAckWait = 2;
constexpr double kReasonDelay = 0.5;  // until the ad's own screen has closed
constexpr const char* kErrorCode = "100010";

// The order id of the last ad in each placement, until the link that claims its reward sends it.
std::map<std::string, std::string> adOrders;

// A request that waits for its reply.
struct PendingRequest {
    std::string link;
    // A copy of the link's row, filled in by `send`.
    LinkRow row;
    Json params;
    RequestPara para;
    Machine::Callback callback;
    // If set, the raw text of the reply is dispatched under this key and `callback` is not used.
    std::string eventKey;
    MainScene::State state = MainScene::none;
    // The login at the time the request was made. `forwardReply` compares it to drop replies that
    // belong to an earlier one.
    int login = PD::loginNumber;
    IdempotentRequest idempotency = {};
    bool callerReloads = false;  // see ClaimPara
    bool overlay = false;        // whether this request shows a loading overlay
    bool isAnswered = false;     // later replies are ignored, unless the link gives several
    // Tells `RequestWatch` that the request is over. Set for links that have a url.
    std::function<void(bool succeeded)> onEnd = {};
    int64_t sentAt = Clock::seconds();

    void showOverlay() {
        if (!para.withAnimi) return;
        LoadPara load{.type = row.loadType};
        // Keeps whether an overlay was really shown, so that `removeOverlay` takes down no other
        // request's overlay.
        overlay = row.loadAniType == 2 ? LoadMg2::showLoad(load) : LoadMg::showLoad(load);
    }
    void removeOverlay() {
        if (!overlay) return;
        // Cleared first, so a second reply or a failure after a reply removes nothing more.
        overlay = false;
        if (row.loadAniType == 2) LoadMg2::removeLoad();
        else LoadMg::removeLoad();
    }
    void log(const std::string& what) const {
        if (para.withLog && SET::SHOW_LOG) AM::printLog(Log::masked("<" + link + "> " + what, row.privateFields));
    }
    bool isVideo() const { return link == "AD" || link == "settle_QPAD"; }
    void deliver(const std::string& text) {
        // For an action of the phone, the time until the reply is the player's, not a delay of the network.
        const PD::ReplyScope scope(row.url.empty() ? 0 : sentAt);
        // May drop the reply, for instance after a new login. `onEnd` still runs below, so the
        // watch does not go on waiting for this request.
        forwardReply(text);
        const auto lastOnEnd = std::exchange(onEnd, nullptr);  // runs only once
        if (lastOnEnd) lastOnEnd(Reply(text).ok());
    }
    // Lets the next attempt to claim an ad's reward send the ad's order again.
    void restoreOrder() const {
        const auto adReward = kRewardAds.find(link);
        const std::string order = params["cp_order_id"].text();
        // `emplace` leaves an order that a newer ad has stored. The first placement serves for all
        // of the link's ads, because `addOrder` looks through each of them.
        if (adReward != kRewardAds.end() && !order.empty()) adOrders.emplace(adReward->second.front(), order);
    }
    void forwardReply(const std::string& text) const {
        // After a new login, the account has been loaded again, or belongs to another player.
        const bool isCurrent = login == PD::loginNumber || !row.isRemove || para.anyLogin;
        if (!isCurrent) return;
        // Events go out whatever the main scene's state is; the check of the state below concerns
        // callbacks.
        if (!eventKey.empty()) return Events::dispatch(eventKey, text);
        // A callback is dropped if the main scene has changed its state since sending. One that
        // changes the account runs regardless, or the wallet would miss what the server has
        // granted.
        if (!callback || !(para.forceCallBack || para.changesAccount || MainScene::status == state)) return;
        const Reply reply(text);
        if (reply.unanswered()) restoreOrder();
        // The callback runs inside `handleReply`, which can then undo its changes to the wallet if
        // the reply is a repeated one.
        if (para.changesAccount) idempotency.handleReply(reply, [&] { callback(reply); });
        else callback(reply);
    }
};
using PendingRef = std::shared_ptr<PendingRequest>;
// A weak pointer, so that remembering the page does not keep a finished request alive.
std::weak_ptr<PendingRequest> lastPhonePage;  // the last ad or payment that was passed to the phone
PendingRef notices;                           // on the desktop: the request that receives the phone's notices

// On the youyi channel a watched ad counts only once the server has acknowledged its order.
void acknowledge(PendingRef ad, int tries, const std::string& order) {
    Node* root = MainScene::root();
    if (!root) return;
    auto sendAck = [ad, tries, order] {
        Machine::requestMsg("youyi_adAck", {{"cp_order_id", order}}, [ad, tries, order](Reply reply) {
            bool acknowledged = reply.data()["ackResult"].flag();
            // Calls itself with one try less: 3, 2, 1. If the last is not acknowledged either, the
            // ad is delivered as failed although it was watched.
            if (!acknowledged && tries > 1) return acknowledge(ad, tries - 1, order);
            ad->deliver(acknowledged ? Json{{"result", 0}, {"message", ""}}.dump()
                                     : Json{{"result", 1}, {"message", "广告失败，无法获得奖励"}}.dump());
        });
    };
    root->run(Act::sequence({Act::wait(tries >= kAckTries ? kFirstAckWait : kNextAckWait), Act::call(sendAck)}));
}

void receiveReply(PendingRef pending, const std::string& text) {
    // Links whose `isRemove` is false may reply many times, so for them each reply passes.
    if (pending->isAnswered && pending->row.isRemove) return;
    pending->isAnswered = true;
    pending->removeOverlay();
    if (!text.empty()) pending->log("return data: " + text);
    if (!pending->callback && pending->eventKey.empty()) return;
    if (pending->isVideo() && PM.isChannel("youyi") && !PD::user.isVip) {
        const std::string order = pending->params["cp_order_id"].text();
        adOrders[pending->params["gameType"].text()] = order;
        // Delivery waits for the acknowledgement here. An ad that was not completed skips it and
        // is delivered as it is.
        if (Reply(text).done()) return acknowledge(pending, kAckTries, order);
    }
    pending->deliver(text);
}

// Ends a request that got no reply. Its caller can then show the reason, and enable its button again.
void failRequest(PendingRef pending, const std::string& reason) {
    pending->removeOverlay();
    // Sets both `code` and `result`, so that `unanswered` holds for server links and phone actions
    // alike. An empty reason makes `message` give its general text.
    pending->deliver(Json{{"code", kUnanswered}, {"result", kUnanswered}, {"message", reason}}.dump());
}

// The desktop has no phone shell. Sends the request to the test server, or answers with the link's default reply.
void sendFromDesktop(PendingRef pending, const std::string& envelope) {
    if (pending->link == "commonFunc") notices = pending;
    // After a logout, a phone sends this notice.
    if (pending->link == "logout" && notices) receiveReply(notices, R"({"type":"login"})");
    // Without the test server, and for actions of the phone, which have no url, the default reply
    // comes at once.
    if (!SET::testUserData.isTest || pending->row.url.empty()) return receiveReply(pending, pending->row.defaultDatas);
    Json params = ReqMg::getPublicParameter();
    // The request's own values come second and replace public ones of the same name.
    for (const auto& [key, value] : pending->params.members()) params.set(key, value);
    std::string query;
    for (const auto& [key, value] : params.members()) {
        // Objects, lists and booleans are written as JSON, numbers and strings as bare text.
        const bool isStructured = value.isObject() || value.isList() || value.isBool();
        query += Http::escape(key) + "=" + Http::escape(isStructured ? value.dump() : value.text()) + "&";
    }
    Log::info(Log::masked(pending->row.url + " " + envelope, pending->row.privateFields));
    HttpRequest request{.method = "POST", .url = pending->row.url + "?" + query};
    request.headers = {{"Accept", "*/*"},
                       {"Accept-Language", "zh-CN,zh;q=0.9"},
                       {"Cache-Control", "no-cache"},
                       {"Content-Type", "application/x-www-form-urlencoded"}};
    // The lambda shares ownership of `pending`, which keeps it alive until the reply comes.
    Http::send(std::move(request), [pending](HttpReply reply) {
        if (reply.ok()) return receiveReply(pending, reply.body);
        AM::printLog("协议状态异常 linkName =【" + pending->link + "】, url =【" + pending->row.url + "】,status =【" +
                     std::to_string(reply.status) + "】");
        failRequest(pending, "");
    });
}

void sendToPhone(PendingRef pending, const std::string& envelope) {
    if (shell().platform() == Platform::windows) return sendFromDesktop(pending, envelope);
    // Noted before the page opens, so `consumePhonePage` can find it even if the phone reacts at
    // once.
    if (pending->isVideo() || pending->link == "pay") lastPhonePage = pending;
    if (shell().postMessage(envelope, [pending](const std::string& text) { receiveReply(pending, text); })) return;
    AM::printLog("postMessage was refused: " + pending->link);
    // A refused message brings no reply, so the request has to be ended here, or its overlay would
    // stay.
    failRequest(pending, "");
}

// Asks the server whether the player is still a VIP. If so, he gets the reward without an ad.
void askVip(PendingRef ad, const std::string& envelope) {
    Machine::requestMsg("center_vip_info", {},
                        [ad, envelope](Reply reply) {
                            // The ad is not shown if the question fails; its caller gets the
                            // reason as an unanswered request.
                            if (!reply.ok()) return failRequest(ad, reply.message());
                            if (const Json& left = reply.data()["vip_surplus_time"]; left.exists())
                                PD::setVipTime(left.integer());
                            // `PD::user.isVip` is read again after the time was set. The link's
                            // default reply then stands in for a watched ad.
                            if (PD::user.isVip) return receiveReply(ad, ad->row.defaultDatas);
                            // Counted here and not in `send`, as it is only now clear that an ad
                            // will be shown.
                            PD::addWatchAdTime();
                            sendToPhone(ad, envelope);
                        },
                        {.forceCallBack = true});
}

// Adds to the claim of an ad's reward the order id of this ad.
void addOrder(const std::string& link, Json& params) {
    auto adReward = kRewardAds.find(link);
    if (!PM.isChannel("youyi") || adReward == kRewardAds.end()) return;
    // The parameter is sent even if no order is known, then with an empty value.
    params.set("cp_order_id", "");
    for (const std::string& placement : adReward->second) {
        auto order = adOrders.find(placement);
        // The search goes on after a hit. If both ads of `sign_reward` have left an order, the
        // second is sent and both are used up.
        if (order == adOrders.end()) continue;
        params.set("cp_order_id", order->second);
        adOrders.erase(order);
    }
}

void send(PendingRef pending) {
    // An unknown link ends here with a warning, and neither callback nor event will follow.
    const LinkRow* row = ReqMg::getPlatformCallData(pending->link);
    if (!row) return Log::warn("没有找到linkName " + pending->link + ": it has no row in res/tables/links.json");
    pending->row = *row;
    if (!pending->params.isObject()) pending->params = Json::object();
    // A link with a choice key counts as changing the account, even if its caller did not say so.
    pending->para.changesAccount |= !row->choiceKey.empty();
    // Made before the ad's parameters and order are added. These differ from try to try, and with
    // them in the text a repeated request would not be recognised. An attempt from `sendAttempt`
    // brings its own number and keeps it.
    if (pending->para.changesAccount && pending->idempotency.number().empty())
        pending->idempotency = IdempotentRequest(row->url.empty() ? "" : pending->link + pending->params.dump(),
                                                 row->choiceKey, pending->callerReloads);
    if (AM::isAdLink(pending->link)) pending->params = AM::getADPara(pending->params, pending->link);
    else addOrder(pending->link, pending->params);

    Json params = pending->params;
    // Added to the copy and not to `pending->params`, so these values have no part in recognising
    // a repeated request.
    for (const auto& [name, value] : pending->para.shownValues.members()) params.set(name, value);
    if (!pending->idempotency.number().empty()) params.set("requestId", pending->idempotency.number());
    params.set("needEncryptRequest", row->encryptRequest)
        .set("needDecryptResult", row->decryptResult)
        .set("extraEncryptType", row->extraEncryptType);
    const std::string envelope = Json{
        {"needEncryptRequest", row->encryptRequest},
        {"needDecryptResult", row->decryptResult},
        {"url", row->url},
        {"params", params},
        {"method", row->mehodName},
        {"isRemove", row->isRemove}}.dump();
    // Taken at sending, for the comparison in `forwardReply`.
    pending->state = MainScene::status;
    if (!row->url.empty()) pending->onEnd = RequestWatch::addRequest();
    pending->showOverlay();
    pending->log("send data: " + envelope);

    // An ad takes one of three ways: the default reply if ads are off in development, the question
    // to the server for a VIP, or else the phone.
    if (pending->isVideo()) {
        if (!SET::delelopWithAd) return receiveReply(pending, row->defaultDatas);
        if (PD::user.isVip) return askVip(pending, envelope);
        PD::addWatchAdTime();
    }
    sendToPhone(pending, envelope);
}
}  // namespace

namespace Machine {
void init() {
    adOrders.clear();
    notices = {};
}

void requestMsg(const std::string& linkName, Json params, Callback callback, RequestPara para) {
    send(std::make_shared<PendingRequest>(
        PendingRequest{.link = linkName, .params = std::move(params), .para = para, .callback = std::move(callback)}));
}

void requestEvent(const std::string& linkName, Json params, const std::string& eventKey, RequestPara para) {
    send(std::make_shared<PendingRequest>(
        PendingRequest{.link = linkName, .params = std::move(params), .para = para, .eventKey = eventKey}));
}

void claim(Node* button, const std::string& linkName, Json params, ClaimPara para) {
    // A disabled button means that its claim is still under way, so a second tap does nothing. A
    // null button is allowed.
    if (button && !button->touchEnabled()) return;
    if (!ReqMg::getPlatformCallData(linkName)) return requestMsg(linkName);  // logs a warning; no reply will come
    // Weak pointers, because the button or the other node may be gone when the reply comes.
    auto setDisabled = [button = Weak<Node>(button), others = Weak<Node>(para.alsoDisabled)](bool disabled) {
        if (isValid(button)) button->setTouchEnabled(!disabled);
        if (isValid(others)) others->setEnabled(!disabled);
    };
    Node* owner =
        para.alsoDisabled ? para.alsoDisabled : button;  // the list may rebuild the button's row in the meantime
    auto onReply = [=, screen = Weak<Node>(owner)](const Reply& reply) {
        // Enabled first, so that `apply` or `show` can disable the button again, for instance once
        // the reward is taken.
        setDisabled(false);
        // Runs even if the screen has closed, since the grant must reach the account; `show` needs
        // the screen.
        if (para.apply) para.apply(reply);
        if (para.show && isValid(screen)) para.show(reply);
    };
    // Kept as a function because it may have to wait until the ad has been watched.
    auto request = [=] {
        const RequestPara requestPara{.withAnimi = para.withAnimi, .changesAccount = true};
        send(std::make_shared<PendingRequest>(PendingRequest{.link = linkName,
                                                             .params = params,
                                                             .para = requestPara,
                                                             .callback = onReply,
                                                             .callerReloads = para.callerReloads}));
    };
    setDisabled(true);
    Input::blockCostlyClicks();
    // If the same claim got no reply before, the player has already watched its ad.
    if (!params.isObject()) params = Json::object();
    // `params` must be an object here, as `send` makes it one too: the texts are compared, and a
    // difference would cost the player another ad.
    if (para.adPlacement.empty() || IdempotentRequest::isUnanswered(linkName, params)) return request();
    watchAd(owner, para.adPlacement, [=](bool seen) {
        // Without a watched ad nothing is claimed, and the button is enabled for another try.
        if (!seen) return setDisabled(false);
        if (para.onAdWatched) para.onAdWatched();
        request();
    });
}

// The reply is delivered even after a new login, unlike that of `claim`. The number comes from the
// caller, who must pass the same one for each retry.
void sendAttempt(const std::string& linkName, Json params, Callback callback, AttemptPara para) {
    const RequestPara requestPara{.withAnimi = para.withAnimi, .changesAccount = true, .anyLogin = true};
    send(std::make_shared<PendingRequest>(
        PendingRequest{.link = linkName,
                       .params = std::move(params),
                       .para = requestPara,
                       .callback = std::move(callback),
                       .idempotency = IdempotentRequest::attempt(para.number, para.isRetry)}));
}

void watchAd(Node* screen, const std::string& placement, std::function<void(bool seen)> callback) {
    // Uses the bare pointer `screen`, which is why it is wrapped in `ifValid` below.
    auto onReply = [screen, callback = std::move(callback)](const Reply& reply) {
        if (!reply.done()) screen->after(kReasonDelay, [reason = reply.message()] { TipMg::showTip(reason); });
        // Runs at once, while the toast with the reason waits half a second.
        callback(reply.done());
    };
    requestMsg("AD", {{"gameType", placement}}, ifValid(screen, onReply), {.forceCallBack = true});
}

bool consumePhonePage() {
    // Taking the pointer out means that a page is reported once: a second call returns false until
    // another ad or payment is passed to the phone.
    const PendingRef page = std::exchange(lastPhonePage, {}).lock();
    return page && !page->isAnswered;
}

void uploadDot(const std::string& actentryid, const std::string& entrytype, const std::string& actid,
               const std::string& subactid, const std::string& materialid, const std::string& ptype) {
    // An empty activity id is replaced by the default one. The page and the action have no
    // default, and without them the dot is not sent.
    const std::string act = actid.empty() ? GPD::ACTID_MORVANE : actid;
    AM::printLog("murtin uploadDot 游戏打点数据 " + actentryid + " " + entrytype + " " + act + " " + subactid + " " +
                 materialid + " " + ptype);
    if (actentryid.empty() || ptype.empty()) return Log::warn("an analytics dot needs its page and its action");
    if (shell().platform() != Platform::windows)
        shell().uploadDot(actentryid, entrytype, act, subactid, materialid, ptype);
}

void trackPage(int page, const std::string& ptype, const std::string& materialid) {
    uploadDot(GPD::ID(page), GPD::ENTRYTYPE_PAGE, {}, {}, materialid, ptype);
}

void multipleTouchEnabled(bool on) {
    if (shell().platform() != Platform::windows) shell().multipleTouchEnabled(on);
}

bool IsAndroid() { return shell().platform() == Platform::android; }

// Missing values get defaults, so the report has all its fields. On the desktop it is printed and
// not sent.
void errorLog(const std::string& message, const Json& type, const Json& subtype, const Json& content) {
    Json report = {{"type", type.exists() ? type : kErrorCode},
                   {"subtype", subtype.exists() ? subtype : "scriptexception"},
                   {"message", message},
                   {"code", kErrorCode},
                   {"content", content.exists() ? content : Json("")},
                   {"lt", kErrorCode}};
    if (shell().platform() == Platform::windows) return AM::printLog(report, "errorlog:");
    requestMsg("errorlog", report, [](Reply) {}, {.withAnimi = false});
}

// The tag travels as the report's content, the log as its message.
void getScriptLog(const std::string& log, const std::string& tag) { errorLog(log, kErrorCode, "scriptexception", tag); }
}  // namespace Machine
