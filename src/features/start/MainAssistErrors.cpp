// Handles SYSTEM_ERROR messages of the game server: errors, and confirmations with code 0. After each error, the player
// has a way to continue.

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
constexpr int kFirstBusinessError = 400;  // from this code on, the server sends the text for the player
constexpr int kClaimMessages[] = {Messages::TASK_RECEIVE_REWARDS, Messages::ITEM_SHOP_BUY,
                                  Messages::FAMILY_ACT_BOX_RECV, Messages::FAMILY_MILESTONE_RECV};
// Values of `info` in a confirmation.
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
        std::string result = row ? (*row)["txt"].text() : info;
        return result.empty() ? LG::loginTip::fwqyc : result;
    }
};

// --- Back to the login

void disconnectForGood() {
    PM.autoConnect = false;  // the next login turns it on again
    SocketClient::disConnect();
    SocketChatClient::disConnect();
    LoadMg::removeLoad(true);  // an overlay would cover the dialog that follows
}

void goToLogin() {
    if (MainScene::status == MainScene::login) Events::dispatch(TM::LOGIN_AGAIN);
    else MainScene::gotoScene(MainScene::login);
}

// The phone's logout starts a new login, too. If the player cancels it, the game would stay disconnected, so it goes to
// the login after a while.
void logOut() {
    if (!PM.basePackage) return goToLogin();
    Machine::requestMsg("logout", {}, {}, {.withAnimi = false});
    MainScene::root()->after(kLogoutTimeout, [loginNumber = PD::loginNumber] {
        if (loginNumber == PD::loginNumber) goToLogin();
    });
}

void runNextTick(void (*fn)()) { MainScene::root()->after(0, fn); }

void returnToLogin(const ServerError& error) {
    disconnectForGood();
    DialogMg::showDialog(
        error.text(),
        {.showType = DialogMg::okOnly, .func = [] { runNextTick(logOut); }, .anyState = true, .isFailure = true});
}

void onLoginExpired(const ServerError& error) {
    if (DialogMg::isDialog) return;
    disconnectForGood();
    BaseGame* dialog = DialogMg::showDialog(
        error.info.empty() ? error.text() : error.info,
        {.showType = DialogMg::okOnly, .func = [] { runNextTick(goToLogin); }, .anyState = true, .isFailure = true});
    if (!dialog) return;
    DialogMg::isDialog = true;
    dialog->whenExited([] { DialogMg::isDialog = false; });
}

// --- Rooms and matches

void backToHall(const ServerError& error) {
    DialogMg::showDialog(
        error.text(),
        {.showType = DialogMg::okOnly, .func = [] { MainScene::switchLater(MainScene::hall); }, .isFailure = true});
}

void onRoomGone(const ServerError& error) {
    PD::setRoomID(0);
    backToHall(error);
}

void onNotInRoom(const ServerError& error) {
    if (MainScene::status != MainScene::fight) returnToLogin(error);
}

void onOffline(const ServerError& error) {
    TipMg::showTip(error.text());
    SocketClient::disConnect();
    SocketClient::connect();
}

// --- Messages that need no decision

void showToast(const ServerError& error) { TipMg::showTip(error.text()); }
void onInvitationRefused(const ServerError&) { TipMg::showTip(LG::beRefuseInvite); }
void showTeamTip(const ServerError& error) { TipMg::showGroupTip({{"type", 1}, {"tip", error.text()}}); }

void onConfirmation(const ServerError& confirmation) {
    FightLog::recordFileLog("SYSTEM_ERROR 成功, info " + confirmation.info);
    if (confirmation.info == kAdSeen) {
        PM.inAdState = true;
        FightLog::recordFileLog("游戏中看广告状态通知服务器成功");
        Events::dispatch(TM::UPDATE_FHADV, confirmation.message);
    } else if (confirmation.info == kRevived) {
        FightLog::recordFileLog("游戏中复活成功");
        if (!PM.inAdState) return;
        PM.inAdState = false;
        native().call(NativeCommand::syncFrameIndex, "");
    }
}

const std::unordered_map<int, void (*)(const ServerError&)>& errorHandlers() {
    static const std::unordered_map<int, void (*)(const ServerError&)> handlers = {
        {-4, returnToLogin},  // bad parameters
        {-2, returnToLogin},  // the account logged in elsewhere
        {0, onConfirmation},
        {1, onLoginExpired},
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
        {29, onInvitationRefused},
        {30, showToast},  // too many invitations
        {31, showTeamTip},
        {1236, [](const ServerError&) {}},  // business errors that need no toast
        {1249, [](const ServerError&) {}},
    };
    return handlers;
}

void onServerError(const Json& message) {
    const ServerError error(message);
    MainAssist::setRequestError(int(message["cmdIndex"].integer()), error.info);
    AM::printLog("错误码为:" + std::to_string(error.code) + " 信息为:" + error.info);
    auto found = errorHandlers().find(error.code);
    if (found != errorHandlers().end()) found->second(error);
    else if (error.code >= kFirstBusinessError) TipMg::showTip(error.info.empty() ? error.text() : error.info);
    if (std::ranges::count(kClaimMessages, error.message["cmdIndex"].integer())) Events::dispatch(TM::CLAIM_REFUSED);
    if (error.code != 0) Connection::finishRequest(int(error.message["cmdIndex"].integer()), false);
}

MainAssist::Service service("MainAssistErrors", [] { registerHandlers({{Messages::SYSTEM_ERROR, onServerError}}); });
}  // namespace
