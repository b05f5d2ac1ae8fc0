// Handles the game server's heartbeats, system notices and login replies. A login follows each connection.

#include "engine/scene/Events.h"
#include "native/NativeLayer.h"
#include "src/base/hub/MainAssist.h"
#include "src/base/hub/MainScene.h"
#include "src/base/hub/MessageHandlers.h"
#include "src/base/hub/TagMg.h"
#include "src/base/io/Log.h"
#include "src/base/settings/ParMg.h"
#include "src/base/texts/Languages.h"
#include "src/features/modes/Routing.h"
#include "src/features/modes/Team.h"
#include "src/parts/connection/Handlers.h"
#include "src/parts/connection/SocketClient.h"
#include "src/parts/popups/LoadPanel.h"
#include "src/parts/popups/Notice.h"
#include "src/player/User.h"

namespace {
constexpr double kHallDelay = 0.1;
constexpr int kMatchesIfUnknown = 300;  // team matches to assume if the account's record can't be read
constexpr int kImmediateSpinner = 3;    // `type` of a loading overlay (LoadPanel.h)
constexpr int kCameOnline = 2;          // kind of notice
enum NoticeReceivers { everybody = 1, listed };

// Tells everybody that a player with a gong has come online.
void announceWithGong() {
    const User::Gong& gong = PD::user.gongData;
    if (gong.id <= 0 || !gong.show) return;
    AM::sendNoticeMsg(
        everybody, {},
        {{"type", kCameOnline}, {"data", {{"noticeId", gong.id}, {"name", PD::user.nick}, {"accid", PD::user.accid}}}});
}

void goToHall() {
    const bool hasOverlay = LoadMg::showLoad({.content = LG::ljfwq, .type = kImmediateSpinner});
    MainScene::root()->after(kHallDelay, [hasOverlay, loginNumber = PD::loginNumber] {
        const bool isSameLogin = loginNumber == PD::loginNumber;  // the phone may have changed the account meanwhile
        if (isSameLogin && MainScene::status == MainScene::login) MainScene::gotoScene(MainScene::hall);
        if (hasOverlay) LoadMg::removeLoad();
        if (isSameLogin) announceWithGong();
    });
}

void goToFirstMatch() {
    PM.fightMode = fightMode_dj;
    MainScene::gotoScene(MainScene::skip);
    announceWithGong();
}

void storeReply(const Json& reply) {
    PD::setRoomID(reply["roomId"].integer());
    if (reply["mode"].isSet()) PD::setMode(int(reply["mode"].integer()));
    PD::leaveTeam();
    PD::setMatchState(int(reply["state"].integer()));
    const Json record = Json::parse(native().reSaveJsonData(reply["jsonStr"].text()));
    const Json& matches = record.at("data.extraInfo.totalMatchTimes");  // absent before the first match
    PD::setTeamTotalMatchTimes(record.exists() ? int(matches.integer()) : kMatchesIfUnknown);
}

void onLoggedIn(const Event& event) {
    const Json reply = Json::parse(event.value.text());
    if (!reply.isObject()) {  // the login failed: reconnect, as after a lost connection
        SocketClient::disConnect();
        return resetConnect();
    }
    AM::printLog(reply, "登录响应");
    storeReply(reply);
    SocketClient::startHeartPing();
    switch (MainScene::status) {
        case MainScene::login:
            if (PD::user.oldPlayer || PD::user.realName_popup == 0) goToHall();
            else goToFirstMatch();
            return;
        case MainScene::hall:
            PM.intoGroup = false;
            return AM::realNameCallBack();
        default:
            return;  // the fight server continues a running match
    }
}

void showDelay(const Json& delay) {
    PD::heart_delay_time = delay.number();
    Events::dispatch(TM::UPDATE_WIFI, PD::heart_delay_time);
}

void onGameHeartbeat(const Json& delay) {
    if (MainScene::status != MainScene::fight) showDelay(delay);
}

void onNotice(const Json& notice) {
    const int64_t type = notice["type"].integer();
    if (type == everybody || type == listed) AM::addNoticeMsg(Json::parse(notice["msg"].text()));
}

MainAssist::Service service("MainAssistLogin", [] {
    registerHandlers(
        {{Messages::HeartBeat, onGameHeartbeat}, {Messages::HeartBeat2, showDelay}, {Messages::SendSysMsg, onNotice}});
    Events::listen(MainScene::root(), TM::getID(Messages::ChatHeartbeat),
                   [](const Event&) { SocketChatClient::stopDelay(); });
    Events::listen(MainScene::root(), TM::getID(Messages::LoginIn), onLoggedIn);
});
}  // namespace
