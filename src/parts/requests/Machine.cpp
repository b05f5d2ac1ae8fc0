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
// On the youyi channel: reward links, and the ad placements whose order id they must carry.
const std::map<std::string, std::vector<std::string>> kYouYi = {{"endlessSettleCurReward", {"vidjsfb"}},
                                                                {"fight_resurrection", {"vidfh"}},
                                                                {"snake_feed_endless_reward", {"vidhsjsbj"}},
                                                                {"sign_reward", {"vidqdfb", "vidqdzlyc"}}};

constexpr int kUnanswered = -1;  // as the phone says it
}  // namespace

Reply::Reply(std::string raw) : text(std::move(raw)), json(Json::parse(native().reSaveJsonData(text))) {}
bool Reply::ok() const { return json["code"].exists() && json["code"].integer(-1) == 0; }
bool Reply::done() const { return json["result"].exists() && json["result"].integer(-1) == 0; }
bool Reply::unanswered() const {
    return json["code"].integer() == kUnanswered || json["result"].integer() == kUnanswered;
}
std::string Reply::message() const {
    std::string told = json["message"].text();
    return told.empty() ? LG::serverDataLoadFailed : told;
}

namespace {
constexpr int kAckTries = 3;
constexpr double kFirstAckWait = 0.5, kNextAckWait = 2;
constexpr double kReasonDelay = 0.5;  // the advert's own screen has gone by then
constexpr const char* kErrorCode = "100010";

// The last order of each ad placement, until the reward link that belongs to it takes it along.
std::map<std::string, std::string> adOrders;

// One request on its way: what it showed, and to whom its answer goes.
struct PendingRequest {
    std::string link;
    LinkRow row;
    Json params;
    RequestPara para;
    Machine::Callback callback;
    std::string eventKey;
    MainScene::State state = MainScene::none;
    int login = PD::loginNumber;
    IdempotentRequest idempotency = {};
    bool overlay = false;     // this request shows one, and takes it away once
    bool isAnswered = false;  // it was answered; a second answer is none
    std::function<void(bool well)> onEnd = {};
    int64_t sentAt = Clock::seconds();

    void showOverlay() {
        if (!para.withAnimi) return;
        LoadPara load{.type = row.loadType};
        overlay = row.loadAniType == 2 ? LoadMg2::showLoad(load) : LoadMg::showLoad(load);
    }
    void removeOverlay() {
        if (!std::exchange(overlay, false)) return;
        row.loadAniType == 2 ? LoadMg2::removeLoad() : LoadMg::removeLoad();
    }
    void log(const std::string& what) const {
        if (para.withLog && SET::SHOW_LOG) AM::printLog(Log::masked("<" + link + "> " + what, row.privateFields));
    }
    bool isVideo() const { return link == "AD" || link == "settle_QPAD"; }
    void deliver(const std::string& text) {
        const PD::ReplyScope hearing(row.url.empty() ? 0 : sentAt);  // the phone answers when the player has
        forwardReply(text);
        if (const auto told = std::exchange(onEnd, nullptr)) told(Reply(text).ok());
    }
    void forwardReply(const std::string& text) const {
        const bool concerns = login == PD::loginNumber || !row.isRemove || para.anyLogin;
        if (!concerns) return;  // another player's, whose record came afresh
        if (!eventKey.empty()) return Events::dispatch(eventKey, text);
        if (!callback || !(para.forceCallBack || para.changesAccount || MainScene::status == state)) return;
        const Reply reply(text);
        para.changesAccount ? idempotency.handleReply(reply, [&] { callback(reply); }) : callback(reply);
    }
};
using PendingRef = std::shared_ptr<PendingRequest>;
std::weak_ptr<PendingRequest> lastPhonePage;  // the last advert or payment that was handed to the phone
PendingRef notices;                           // who hears the phone's own, on a desktop

// On the youyi channel a watched ad counts only once the server has acknowledged its order.
void acknowledge(PendingRef ad, int tries, const std::string& order) {
    Node* root = MainScene::root();
    if (!root) return;
    auto ask = [ad, tries, order] {
        Machine::requestMsg("youyi_adAck", {{"cp_order_id", order}}, [ad, tries, order](Reply reply) {
            bool acknowledged = reply.data()["ackResult"].flag();
            if (!acknowledged && tries > 1) return acknowledge(ad, tries - 1, order);
            ad->deliver(acknowledged ? Json{{"result", 0}, {"message", ""}}.dump()
                                     : Json{{"result", 1}, {"message", "广告失败，无法获得奖励"}}.dump());
        });
    };
    root->run(Act::sequence({Act::wait(tries >= kAckTries ? kFirstAckWait : kNextAckWait), Act::call(ask)}));
}

void receiveReply(PendingRef flight, const std::string& text) {
    if (std::exchange(flight->isAnswered, true) && flight->row.isRemove) return;
    flight->removeOverlay();
    if (!text.empty()) flight->log("return data: " + text);
    if (!flight->callback && flight->eventKey.empty()) return;
    if (flight->isVideo() && PM.isChannel("youyi") && !PD::user.isVip) {
        const std::string order = flight->params["cp_order_id"].text();
        adOrders[flight->params["gameType"].text()] = order;
        if (Reply(text).done()) return acknowledge(flight, kAckTries, order);
    }
    flight->deliver(text);
}

// It never got as far as an answer. Whoever waits, behind a button that is dead meanwhile, reads why and goes on.
void failRequest(PendingRef flight, const std::string& why) {
    flight->removeOverlay();
    flight->deliver(Json{{"code", kUnanswered}, {"result", kUnanswered}, {"message", why}}.dump());
}

// The desktop kind has no shell: the test servers are asked directly, or the table answers.
void sendFromDesktop(PendingRef flight, const std::string& envelope) {
    if (flight->link == "commonFunc") notices = flight;
    if (flight->link == "logout" && notices) receiveReply(notices, R"({"type":"login"})");  // as a phone tells after it
    if (!SET::testUserData.isTest || flight->row.url.empty()) return receiveReply(flight, flight->row.defaultDatas);
    Json params = ReqMg::getPublicParameter();
    for (const auto& [key, value] : flight->params.members()) params.set(key, value);
    std::string query;
    for (const auto& [key, value] : params.members()) {
        const bool written = value.isObject() || value.isList() || value.isBool();
        query += Http::escape(key) + "=" + Http::escape(written ? value.dump() : value.text()) + "&";
    }
    Log::info(Log::masked(flight->row.url + " " + envelope, flight->row.privateFields));
    HttpRequest request{.method = "POST", .url = flight->row.url + "?" + query};
    request.headers = {{"Accept", "*/*"},
                       {"Accept-Language", "zh-CN,zh;q=0.9"},
                       {"Cache-Control", "no-cache"},
                       {"Content-Type", "application/x-www-form-urlencoded"}};
    Http::send(std::move(request), [flight](HttpReply reply) {
        if (reply.ok()) return receiveReply(flight, reply.body);
        AM::printLog("协议状态异常 linkName =【" + flight->link + "】, url =【" + flight->row.url + "】,status =【" +
                     std::to_string(reply.status) + "】");
        failRequest(flight, "");
    });
}

void handOver(PendingRef flight, const std::string& envelope) {
    if (shell().platform() == Platform::windows) return sendFromDesktop(flight, envelope);
    if (flight->isVideo() || flight->link == "pay") lastPhonePage = flight;
    if (shell().postMessage(envelope, [flight](const std::string& text) { receiveReply(flight, text); })) return;
    AM::printLog("postMessage was refused: " + flight->link);
    failRequest(flight, "");
}

// A VIP sees no ads, once the server has confirmed the time that is left.
void askVip(PendingRef ad, const std::string& envelope) {
    Machine::requestMsg("center_vip_info", {},
                        [ad, envelope](Reply reply) {
                            if (!reply.ok()) return failRequest(ad, reply.message());
                            if (const Json& left = reply.data()["vip_surplus_time"]; left.exists())
                                PD::setVipTime(left.integer());
                            if (PD::user.isVip) return receiveReply(ad, ad->row.defaultDatas);
                            PD::addWatchAdTime();
                            handOver(ad, envelope);
                        },
                        {.forceCallBack = true});
}

// A reward that belongs to an ad carries that ad's order.
void addOrder(const std::string& link, Json& params) {
    auto rewarded = kYouYi.find(link);
    if (!PM.isChannel("youyi") || rewarded == kYouYi.end()) return;
    params.set("cp_order_id", "");
    for (const std::string& placement : rewarded->second) {
        auto order = adOrders.find(placement);
        if (order == adOrders.end()) continue;
        params.set("cp_order_id", order->second);
        adOrders.erase(order);
    }
}

void send(PendingRef flight) {
    const LinkRow* row = ReqMg::getPlatformCallData(flight->link);
    if (!row) return Log::warn("没有找到linkName " + flight->link + ": it has no row in res/tables/links.json");
    flight->row = *row;
    if (!flight->params.isObject()) flight->params = Json::object();
    flight->para.changesAccount |= !row->choiceKey.empty();
    if (flight->para.changesAccount)
        flight->idempotency = IdempotentRequest(row->url.empty() ? "" : flight->link + flight->params.dump(),
                                                flight->para, row->choiceKey);
    if (AM::isAdLink(flight->link)) flight->params = AM::getADPara(flight->params, flight->link);
    else addOrder(flight->link, flight->params);

    Json params = flight->params;
    for (const auto& [what, value] : flight->para.shownValues.members()) params.set(what, value);
    if (!flight->idempotency.number().empty()) params.set("requestId", flight->idempotency.number());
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
    flight->state = MainScene::status;
    if (!row->url.empty()) flight->onEnd = RequestWatch::addRequest();
    flight->showOverlay();
    flight->log("send data: " + envelope);

    if (flight->isVideo()) {
        if (!SET::delelopWithAd) return receiveReply(flight, row->defaultDatas);
        if (PD::user.isVip) return askVip(flight, envelope);
        PD::addWatchAdTime();
    }
    handOver(flight, envelope);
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
    if (button && !button->touchEnabled()) return;
    if (!ReqMg::getPlatformCallData(linkName)) return requestMsg(linkName);  // says so; nobody will answer
    auto setDead = [button = Weak<Node>(button), others = Weak<Node>(para.others)](bool dead) {
        if (isValid(button)) button->setTouchEnabled(!dead);
        if (isValid(others)) others->setEnabled(!dead);
    };
    Node* stays = para.others ? para.others : button;  // a list may have made other rows meanwhile
    auto request = [=, screen = Weak<Node>(stays)] {
        requestMsg(linkName, params,
                   [=](const Reply& reply) {
                       setDead(false);
                       if (para.apply) para.apply(reply);
                       if (para.show && isValid(screen)) para.show(reply);
                   },
                   {.withAnimi = para.withAnimi, .changesAccount = true, .callerReloads = para.callerReloads});
    };
    setDead(true);
    Input::blockCostlyClicks();
    // For what nobody answered the advert has been seen.
    if (!params.isObject()) params = Json::object();
    if (para.ad.empty() || IdempotentRequest::isUnanswered(linkName + params.dump())) return request();
    watchAd(stays, para.ad, [=](bool seen) {
        if (!seen) return setDead(false);
        if (para.onAdWatched) para.onAdWatched();
        request();
    });
}

void watchAd(Node* screen, const std::string& placement, std::function<void(bool seen)> then) {
    auto answered = [screen, then = std::move(then)](const Reply& reply) {
        if (!reply.done()) screen->after(kReasonDelay, [why = reply.message()] { TipMg::showTip(why); });
        then(reply.done());
    };
    requestMsg("AD", {{"gameType", placement}}, ifValid(screen, answered), {.forceCallBack = true});
}

bool consumePhonePage() {
    const PendingRef page = std::exchange(lastPhonePage, {}).lock();
    return page && !page->isAnswered;
}

void uploadDot(const std::string& actentryid, const std::string& entrytype, const std::string& actid,
               const std::string& subactid, const std::string& materialid, const std::string& ptype) {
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

void getScriptLog(const std::string& log, const std::string& tag) { errorLog(log, kErrorCode, "scriptexception", tag); }
}  // namespace Machine
