// What the game server complains of, or confirms, in a SYSTEM_ERROR message: one reaction for each code. None leaves
// the player on a screen that leads nowhere.

#include <unordered_map>

#include "engine/scene/Events.h"
#include "native/NativeLayer.h"
#include "src/base/hub/MainAssist.h"
#include "src/base/hub/MainScene.h"
#include "src/base/hub/MessageHandlers.h"
#include "src/base/hub/TagMg.h"
#include "src/base/io/FightLog.h"
#include "src/base/io/Log.h"
#include "src/base/settings/ParMg.h"
#include "src/base/tables/GameData.h"
#include "src/base/texts/Languages.h"
#include "src/features/modes/Team.h"
#include "src/parts/connection/Connection.h"
#include "src/parts/connection/SocketClient.h"
#include "src/parts/popups/DialogPanel.h"
#include "src/parts/popups/LoadPanel.h"
#include "src/parts/popups/TipPanel.h"
#include "src/parts/requests/Machine.h"
#include "src/parts/windows/BaseGame.h"
#include "src/player/User.h"

namespace {
constexpr double kLogoutTimeout = 20;
constexpr int kBusinessErrors = 400;  // from here on the server words them
constexpr int kClaims[] = {Messages::TASK_RECEIVE_REWARDS, Messages::ITEM_SHOP_BUY, Messages::FAMILY_ACT_BOX_RECV,
                           Messages::FAMILY_MILESTONE_RECV};
constexpr const char* kAdSeen = "1301";
constexpr const char* kRevived = "1113";

struct ServerError {
    explicit ServerError(const Json& message)
        : code(int(message["code"].integer())), info(message["info"].text()), message(message) {}
    int code;
    std::string info;
    Json message;

    std::string text() const {
        const PlainRow* row = GD::SocketError[code];
        std::string own = row ? (*row)["txt"].text() : info;
        return own.empty() ? LG::loginTip::fwqyc : own;
    }
};

// --- Back to the login

void disconnectForGood() {
    PM.autoConnect = false;  // the next login turns it on again
    SocketClient::disConnect();
    SocketChatClient::disConnect();
    LoadMg::removeLoad(true);  // it would lie over what the player reads next
}

void goToLogin() {
    if (MainScene::status == MainScene::login) Events::dispatch(TM::LOGIN_AGAIN);
    else MainScene::gotoScene(MainScene::login);
}

// The phone's own logout ends in a new login, too. If it is called off, the player would be left without servers.
void logOut() {
    if (!PM.basePackage) return goToLogin();
    Machine::requestMsg("logout", {}, {}, {.withAnimi = false});
    MainScene::root()->after(kLogoutTimeout, [login = PD::loginNumber] {
        if (login == PD::loginNumber) goToLogin();
    });
}

void nextTick(void (*fn)()) { MainScene::root()->after(0, fn); }

void returnToLogin(const ServerError& it) {
    disconnectForGood();
    DialogMg::showDialog(
        it.text(),
        {.showType = DialogMg::okOnly, .func = [] { nextTick(logOut); }, .anyState = true, .isFailure = true});
}

void loginExpired(const ServerError& it) {
    if (DialogMg::isDialog) return;
    disconnectForGood();
    BaseGame* dialog = DialogMg::showDialog(
        it.info.empty() ? it.text() : it.info,
        {.showType = DialogMg::okOnly, .func = [] { nextTick(goToLogin); }, .anyState = true, .isFailure = true});
    if (!dialog) return;
    DialogMg::isDialog = true;
    dialog->whenExited([] { DialogMg::isDialog = false; });
}

// --- Rooms and matches

void backToHall(const ServerError& it) {
    DialogMg::showDialog(
        it.text(),
        {.showType = DialogMg::okOnly, .func = [] { MainScene::switchLater(MainScene::hall); }, .isFailure = true});
}

void onRoomGone(const ServerError& it) {
    PD::setRoomID(0);
    backToHall(it);
}

void onNotInRoom(const ServerError& it) {
    if (MainScene::status != MainScene::fight) returnToLogin(it);
}

void onOffline(const ServerError& it) {
    TipMg::showTip(it.text());
    SocketClient::disConnect();
    SocketClient::connect();
}

// --- Said in passing

void showToast(const ServerError& it) { TipMg::showTip(it.text()); }
void refused(const ServerError&) { TipMg::showTip(LG::beRefuseInvite); }
void tellTeam(const ServerError& it) { TipMg::showGroupTip({{"type", 1}, {"tip", it.text()}}); }

void succeeded(const ServerError& it) {
    FightLog::recordFileLog("SYSTEM_ERROR 成功, info " + it.info);
    if (it.info == kAdSeen) {
        PM.inAdState = true;
        FightLog::recordFileLog("游戏中看广告状态通知服务器成功");
        Events::dispatch(TM::UPDATE_FHADV, it.message);
    } else if (it.info == kRevived) {
        FightLog::recordFileLog("游戏中复活成功");
        if (std::exchange(PM.inAdState, false)) native().call(NativeCommand::syncFrameIndex, "");
    }
}

const std::unordered_map<int, void (*)(const ServerError&)>& reactions() {
    static const std::unordered_map<int, void (*)(const ServerError&)> all = {
        {-4, returnToLogin},  // bad parameters
        {-2, returnToLogin},  // the account logged in elsewhere
        {0, succeeded},
        {1, loginExpired},
        {4, backToHall},  // no server for the room
        {5, backToHall},  // not in that room
        {7, onRoomGone},
        {8, onOffline},
        {12, onNotInRoom},
        {19, returnToLogin},  // no revive left
        {20, showToast},      // the account id was empty
        {21, showToast},      // no such account
        {22, showToast},      // the player is busy
        {25, showToast},      // the invited player is busy
        {28, showToast},      // the team is full
        {29, refused},
        {30, showToast},  // too many invitations
        {31, tellTeam},
        {1236, [](const ServerError&) {}},  // business errors that the player need not read
        {1249, [](const ServerError&) {}},
    };
    return all;
}

void onServerError(const Json& message) {
    const ServerError it(message);
    MainAssist::setRequestError(int(message["cmdIndex"].integer()), it.info);
    AM::printLog("错误码为:" + std::to_string(it.code) + " 信息为:" + it.info);
    auto found = reactions().find(it.code);
    if (found != reactions().end()) found->second(it);
    else if (it.code >= kBusinessErrors) TipMg::showTip(it.info.empty() ? it.text() : it.info);
    if (std::ranges::count(kClaims, it.message["cmdIndex"].integer())) Events::dispatch(TM::CLAIM_REFUSED);
    if (it.code != 0) Connection::finishRequest(int(it.message["cmdIndex"].integer()), false);
}

MainAssist::Service service("MainAssistErrors", [] { registerHandlers({{Messages::SYSTEM_ERROR, onServerError}}); });
}  // namespace
