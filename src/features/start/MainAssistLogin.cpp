// The game server's login reply, which comes after each connection, and where it leads; heartbeats; system notices.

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
constexpr int kMatchesUnknown = 300;  // team matches played, for an account whose record cannot be read
constexpr int kAtOnce = 3;            // the loading overlay
enum Notice { everybody = 1, listed = 2, comesOnline = 2 };

// A player with a gong has it struck for everybody.
void announce() {
    const User::Gong& gong = PD::user.gongData;
    if (gong.id <= 0 || !gong.show) return;
    AM::sendNoticeMsg(
        everybody, {},
        {{"type", comesOnline}, {"data", {{"noticeId", gong.id}, {"name", PD::user.nick}, {"accid", PD::user.accid}}}});
}

void goToHall() {
    const bool overlay = LoadMg::showLoad({.content = LG::ljfwq, .type = kAtOnce});
    MainScene::root()->after(kHallDelay, [overlay, login = PD::loginNumber] {
        const bool stillIn = login == PD::loginNumber;  // the phone may have told of another account meanwhile
        if (stillIn && MainScene::status == MainScene::login) MainScene::gotoScene(MainScene::hall);
        if (overlay) LoadMg::removeLoad();
        if (stillIn) announce();
    });
}

void goToFirstMatch() {
    PM.fightMode = fightMode_dj;
    MainScene::gotoScene(MainScene::skip);
    announce();
}

void store(const Json& reply) {
    PD::setRoomID(reply["roomId"].integer());
    if (reply["mode"].isSet()) PD::setMode(int(reply["mode"].integer()));
    PD::leaveTeam();
    PD::setMatchState(int(reply["state"].integer()));
    const Json known = Json::parse(native().reSaveJsonData(reply["jsonStr"].text()));
    const Json& played = known.at("data.extraInfo.totalMatchTimes");  // absent: none yet
    PD::setTeamTotalMatchTimes(known.exists() ? int(played.integer()) : kMatchesUnknown);
}

void loggedIn(const Event& event) {
    const Json reply = Json::parse(event.value.text());
    if (!reply.isObject()) {  // nobody is logged in: begin again, as after a loss
        SocketClient::disConnect();
        return resetConnect();
    }
    AM::printLog(reply, "登录响应");
    store(reply);
    SocketClient::startHeartPing();
    switch (MainScene::status) {
        case MainScene::login:
            return PD::user.oldPlayer || PD::user.realName_popup == 0 ? goToHall() : goToFirstMatch();
        case MainScene::hall:
            PM.intoGroup = false;
            return AM::realNameCallBack();
        default:
            return;  // a running match goes on through the fight server
    }
}

void showDelay(const Json& delay) {
    PD::heart_delay_time = delay.number();
    Events::dispatch(TM::UPDATE_WIFI, PD::heart_delay_time);
}

void gameHeartbeat(const Json& delay) {
    if (MainScene::status != MainScene::fight) showDelay(delay);
}

void onNotice(const Json& notice) {
    const int64_t type = notice["type"].integer();
    if (type == everybody || type == listed) AM::addNoticeMsg(Json::parse(notice["msg"].text()));
}

MainAssist::Service service("MainAssistLogin", [] {
    registerHandlers(
        {{Messages::HeartBeat, gameHeartbeat}, {Messages::HeartBeat2, showDelay}, {Messages::SendSysMsg, onNotice}});
    Events::listen(MainScene::root(), TM::getID(Messages::ChatHeartbeat),
                   [](const Event&) { SocketChatClient::stopDelay(); });
    Events::listen(MainScene::root(), TM::getID(Messages::LoginIn), loggedIn);
});
}  // namespace
