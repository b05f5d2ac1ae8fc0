/*
 * Reacts to what the phone reports by itself, such as a changed network, account or payment.
 * regCommonFunc sends one request whose callback serves all later notices: it looks up the `type`
 * in the table and passes the data to the handler. Handlers use MainScene::root() without checking
 * it, because the callback drops notices while there is no scene. Connections are closed before
 * they are opened again or the game returns to the login, and delayed steps check the scene anew.
 */
#include "src/features/phone/PhoneNotices.h"

#include <unordered_map>

#include "engine/base/Log.h"
#include "engine/scene/Events.h"
#include "native/NativeLayer.h"
#include "src/base/hub/MainScene.h"
#include "src/base/hub/TagMg.h"
#include "src/base/io/Log.h"
#include "src/base/settings/ParMg.h"
#include "src/base/texts/Languages.h"
#include "src/features/payment/PayManage.h"
#include "src/parts/connection/SocketClient.h"
#include "src/parts/popups/LoadPanel.h"
#include "src/parts/popups/TipPanel.h"
#include "src/parts/requests/CloudConfig.h"
#include "src/parts/requests/Machine.h"
#include "src/parts/windows/Panels.h"
#include "src/player/RealName.h"
#include "src/player/User.h"

namespace {
constexpr double kReconnectDelay = 0.1, kAdPageDelay = 0.5;
constexpr int kFromFullScreenAd = 2;  // value of `openType`
constexpr int kJumpReportType = 100;

// Leaves the fight connection alone; onNetworkChanged closes that one itself if it is in use.
void disconnectServers() {
    SocketClient::disConnect();
    SocketChatClient::disConnect();
}

void onIdentityChanged(const Json& data) {
    // Empty data must not overwrite the stored status.
    if (data.size() == 0) return;
    PD::readNameInfo.status_push = int(data["status"].integer());
    Events::dispatch(TM::UPDATE_READNAMEVIEW, "");
}

void onNetworkChanged(const Json&) {
    if (MainScene::status == MainScene::login || MainScene::status == MainScene::welcome) return;
    // Asked before anything is closed, and kept for the delayed step, which could no longer find
    // it out.
    const bool inRoom = SocketFightClient::checkSocket();
    disconnectServers();
    if (inRoom) SocketFightClient::disConnect();
    MainScene::root()->after(kReconnectDelay, [inRoom] {
        if (!PM.autoConnect || MainScene::status == MainScene::login)
            return;  // logged out, or logging in again, meanwhile
        SocketClient::connect();
        SocketChatClient::connect();
        // The player may have left the match during the delay. Then only the two connections above
        // are renewed.
        if (inRoom && MainScene::status == MainScene::fight) SocketFightClient::connect();
    });
}

// Takes over only what has changed. With nickname "A" and an empty figureurl, the picture stays as
// it is and the server gets just the nickname.
void onAccountEdited(const Json& data) {
    const std::string nick = data["nickname"].text(), head = data["figureurl"].text();
    Json changed = Json::object();
    if (!nick.empty()) {
        PD::setNick(nick);
        changed.set("nickname", nick);
    }
    if (!head.empty()) {
        PD::setHeadUrl(head);
        changed.set("headUrl", head);
    }
    if (changed.size() == 0) return;
    SocketClient::sendData({.key = Messages::ChangeUserParams,
                            .value = changed,
                            .tip = std::string(LG::xiugainicheng) + " " + LG::userinfoTip::xiugaiTX,
                            .noLoad = true});
}

// Offers the ad-free VIP when the player returns from a full-screen ad.
void offerVip(const Json&) {
    AM::printLog("显示vip弹窗");
    LoadMg2::removeLoad();
    // Waits half a second so that the panel doesn't open while the ad page is still closing.
    MainScene::root()->after(kAdPageDelay, [] {
        if (Ref<BaseGame> panel = Panels::create("VipFreeAdPanel", {{"openType", kFromFullScreenAd}}))
            MainScene::root()->addChild(panel);
    });
}

void reportAdValue(const Json& data) {
    AM::printLog(data, "ecpmLevel 收到的数据为");
    // The phone writes some names in lower case, so biddingprice is sent as biddingPrice and
    // adtype as adType, the latter as a number.
    Machine::requestMsg("save_ad_value",
                        {{"gametype", data["gametype"]},
                         {"biddingPrice", data["biddingprice"]},
                         {"adType", data["adtype"].number()},
                         {"platform", data["platform"]},
                         {"pgtype", data["pgtype"]}},
                        {}, {.withAnimi = false});
}

void onAccountBound(const Json& data) {
    // Set before the event, so that listeners read the new state.
    PD::isVisitor = data["isVisitor"].flag();
    Events::dispatch(TM::UPDATE_BINDACCOUNT);
}

void reportVoice(const Json& data) {
    native().call(NativeCommand::voiceVadNotify, Json{{"data", data.number()}}.dump());
}

void onJump(const Json& data) {
    Machine::errorLog("pushJumpInfo 收到的数据为", kJumpReportType, kJumpReportType, data);
}

// The handlers are plain function pointers, so the lambdas can't capture anything. Types that
// aren't listed are logged by regCommonFunc and otherwise ignored.
const std::unordered_map<std::string, void (*)(const Json& data)> notices{
    {"login", [](const Json&) { AM::loginAgain(); }},
    {"identificationChange", onIdentityChanged},
    {"networkChange", onNetworkChanged},
    {"updateAccount", onAccountEdited},
    {"updatePolling", [](const Json&) { AM::getCloudControlSwitchData(); }},
    {"vip", offerVip},
    {"vip_show", offerVip},
    {"ecpmLevel", reportAdValue},
    {"rePay", [](const Json&) { PMG::doLastPay(); }},
    {"paid", [](const Json&) { PMG::handleLatePayment(); }},
    {"notPaid", [](const Json&) { TipMg::showTip(LG::chargeFailed); }},  // follows the toast "正在确认支付"
    {"bindAccount", onAccountBound},
    {"vad", reportVoice},
    {"pushJumpInfo", onJump},
};
}  // namespace

namespace AM {
void regCommonFunc() {
    if (PM.commonFuncOpen) return;
    // Set before the request, so that further calls return above. A second registration would
    // handle each notice twice, and "rePay" or "paid" with it.
    PM.commonFuncOpen = true;
    auto onNotice = [](const Reply& notice) {
        // A notice that isn't JSON is logged as plain text.
        printLog(notice.json.exists() ? notice.json : Json(notice.text), "commonFunc");
        auto found = notices.find(notice["type"].text());
        if (found != notices.end() && MainScene::root()) found->second(notice.data());
    };
    Machine::requestMsg("commonFunc", {}, onNotice, {.withAnimi = false, .forceCallBack = true});
}

void loginAgain() {
    Log::info(std::string("切换账号, ") + MainScene::stateName(MainScene::status));
    // The login scene is already open, so it is only told to start again; there is nothing to
    // switch.
    if (MainScene::status == MainScene::login) return Events::dispatch(TM::LOGIN_AGAIN);
    // Closed before the switch, so that no messages for the old account arrive during it.
    disconnectServers();
    MainScene::switchLater(MainScene::login);
}

// Follows the same path as a change of network, so it does nothing in the login and welcome
// scenes.
void reconnectAll() { onNetworkChanged({}); }
}  // namespace AM
