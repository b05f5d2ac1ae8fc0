// What the game server complains of, or confirms, in a SYSTEM_ERROR message: one reaction for each code. None leaves
// the player on a screen that leads nowhere.

#include <unordered_map>

#include "engine/scene/Events.h"
#include "native/NativeLayer.h"
#include "src/base/hub/Hear.h"
#include "src/base/hub/MainAssist.h"
#include "src/base/hub/MainScene.h"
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
constexpr double kLogoutTakes = 20;
constexpr int kBusinessErrors = 400;  // from here on the server words them
constexpr int kClaims[] = {Messages::TASK_RECEIVE_REWARDS, Messages::ITEM_SHOP_BUY, Messages::FAMILY_ACT_BOX_RECV,
                           Messages::FAMILY_MILESTONE_RECV};
constexpr const char* kAdSeen = "1301";
constexpr const char* kRevived = "1113";

struct Complaint {
    explicit Complaint(const Json& message)
        : code(int(message["code"].integer())), info(message["info"].text()), message(message) {}
    int code;
    std::string info;
    Json message;

    std::string words() const {
        const PlainRow* row = GD::SocketError[code];
        std::string own = row ? (*row)["txt"].text() : info;
        return own.empty() ? LG::loginTip::fwqyc : own;
    }
};

// --- Back to the login

void hangUp() {
    PM.autoConnect = false;  // the next login turns it on again
    SocketClient::disConnect();
    SocketChatClient::disConnect();
    LoadMg::removeLoad(true);  // it would lie over what the player reads next
}

void toLogin() {
    if (MainScene::status == MainScene::login) Events::dispatch(TM::LOGIN_AGAIN);
    else MainScene::gotoScene(MainScene::login);
}

// The phone's own logout ends in a new login, too. If it is called off, the player would be left without servers.
void logOut() {
    if (!PM.basePackage) return toLogin();
    Machine::requestMsg("logout", {}, {}, {.withAnimi = false});
    MainScene::root()->after(kLogoutTakes, [login = PD::loginNumber] {
        if (login == PD::loginNumber) toLogin();
    });
}

void nextTick(void (*fn)()) { MainScene::root()->after(0, fn); }

void returnToLogin(const Complaint& it) {
    hangUp();
    DialogMg::showDialog(
        it.words(),
        {.showType = DialogMg::okOnly, .func = [] { nextTick(logOut); }, .anyState = true, .trouble = true});
}

void loginExpired(const Complaint& it) {
    if (DialogMg::isDialog) return;
    hangUp();
    BaseGame* dialog = DialogMg::showDialog(
        it.info.empty() ? it.words() : it.info,
        {.showType = DialogMg::okOnly, .func = [] { nextTick(toLogin); }, .anyState = true, .trouble = true});
    if (!dialog) return;
    DialogMg::isDialog = true;
    dialog->whenExited([] { DialogMg::isDialog = false; });
}

// --- Rooms and matches

void backToHall(const Complaint& it) {
    DialogMg::showDialog(
        it.words(),
        {.showType = DialogMg::okOnly, .func = [] { MainScene::switchLater(MainScene::hall); }, .trouble = true});
}

void roomIsGone(const Complaint& it) {
    PD::setRoomID(0);
    backToHall(it);
}

void inNoRoom(const Complaint& it) {
    if (MainScene::status != MainScene::fight) returnToLogin(it);
}

void notOnline(const Complaint& it) {
    TipMg::showTip(it.words());
    SocketClient::disConnect();
    SocketClient::connect();
}

// --- Said in passing

void tell(const Complaint& it) { TipMg::showTip(it.words()); }
void refused(const Complaint&) { TipMg::showTip(LG::beRefuseInvite); }
void tellTeam(const Complaint& it) { TipMg::showGroupTip({{"type", 1}, {"tip", it.words()}}); }

void succeeded(const Complaint& it) {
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

const std::unordered_map<int, void (*)(const Complaint&)>& reactions() {
    static const std::unordered_map<int, void (*)(const Complaint&)> all = {
        {-4, returnToLogin},  // bad parameters
        {-2, returnToLogin},  // the account logged in elsewhere
        {0, succeeded},
        {1, loginExpired},
        {4, backToHall},  // no server for the room
        {5, backToHall},  // not in that room
        {7, roomIsGone},
        {8, notOnline},
        {12, inNoRoom},
        {19, returnToLogin},  // no revive left
        {20, tell},           // the account id was empty
        {21, tell},           // no such account
        {22, tell},           // the player is busy
        {25, tell},           // the invited player is busy
        {28, tell},           // the team is full
        {29, refused},
        {30, tell},  // too many invitations
        {31, tellTeam},
        {1236, [](const Complaint&) {}},  // business errors that the player need not read
        {1249, [](const Complaint&) {}},
    };
    return all;
}

void complained(const Json& message) {
    const Complaint it(message);
    MainAssist::setRequestError(int(message["cmdIndex"].integer()), it.info);
    AM::printLog("错误码为:" + std::to_string(it.code) + " 信息为:" + it.info);
    auto found = reactions().find(it.code);
    if (found != reactions().end()) found->second(it);
    else if (it.code >= kBusinessErrors) TipMg::showTip(it.info.empty() ? it.words() : it.info);
    if (std::ranges::count(kClaims, it.message["cmdIndex"].integer())) Events::dispatch(TM::REFUSED);
    if (it.code != 0) Connection::ended(int(it.message["cmdIndex"].integer()), false);
}

MainAssist::Service service("MainAssistErrors", [] { hear({{Messages::SYSTEM_ERROR, complained}}); });
}  // namespace
