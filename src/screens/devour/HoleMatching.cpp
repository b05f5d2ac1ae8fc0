#include "src/screens/devour/HoleMatching.h"

#include "engine/scene/Events.h"
#include "src/base/hub/MainScene.h"
#include "src/base/hub/TagMg.h"
#include "src/base/tables/GamePointData.h"
#include "src/features/modes/NextMatch.h"
#include "src/features/modes/Team.h"
#include "src/parts/requests/Machine.h"
#include "src/player/User.h"

namespace {
constexpr int kLobbyPage = 1650001;
}

void HoleMatching::build(Node* screen, Para para) {
    screen_ = screen;
    para_ = std::move(para);
    bar_.build(ByName(screen).node("matching"), 0, [this] {
        Machine::pageDot(kLobbyPage, GPD::TYPE_CLICK, "101");
        cancel();
    });
    auto hear = [&](int message, void (HoleMatching::*take)(const Json&)) {
        Events::listen(screen, TM::getID(message),
                       [this, take](const Event& event) { (this->*take)(Rooms::read(event)); });
    };
    hear(Messages::Matching, &HoleMatching::matched);
    hear(Messages::CancleMatching, &HoleMatching::stopped);
    hear(Messages::CreateRoom, &HoleMatching::created);
    Events::listen(screen, TM::getID(Messages::LoginIn), [this](const Event& event) {
        if (Rooms::isIdle(event) && !leaving_) end();
    });
}

bool HoleMatching::learns() {
    return !PD::getIsGuided_hd() &&
           std::ranges::all_of(PD::teamInfo.users, [](const TeamUser& one) { return one.accid == PD::user.accid; });
}

bool HoleMatching::learn() {
    if (!learns()) return false;
    PD::setRoomID({});  // nor does anybody of the last match come along
    PD::setUserList(Json::list());
    MainScene::switchLater(MainScene::fight);
    return true;
}

void HoleMatching::request() {
    if (learn()) return;
    asked_ = true;
    Rooms::send(Messages::Matching, Rooms::startFields(Rooms::blackHole), "[黑洞]发送匹配");
}

void HoleMatching::cancel() const {
    if (leaving_) return;
    Rooms::send(Messages::CancleMatching,
                {{"rankId", Rooms::ownTier(Rooms::blackHole)}, {"gameModel", Rooms::blackHole.name}}, "[黑洞]取消匹配");
}

void HoleMatching::forget() const {
    if (asked_) cancel();
}

void HoleMatching::matched(const Json& message) {
    if ((para_.own && !asked_) || !message["isMatching"].flag()) return;
    PD::setMatchState(2);
    bar_.open();
    if (para_.changed) para_.changed();
    if (covered()) return;
    auto info = make<DevourRoomInfoPanel>([this] { cancel(); });
    info_ = Weak<DevourRoomInfoPanel>(info);
    screen_->addChild(info);
}

// The road into a match that is there has no way back.
void HoleMatching::stopped(const Json& message) {
    if (leaving_) return;
    PD::setMatchState(1);
    end();
    if (para_.canceled) para_.canceled(message);
}

void HoleMatching::end() {
    asked_ = false;
    bar_.stop();
    if (covered()) info_->close();
    if (para_.changed) para_.changed();
}

void HoleMatching::created(const Json& room) {
    if (para_.own && !std::exchange(asked_, false)) return;
    if (std::exchange(leaving_, true)) return;
    Rooms::store(room, fightMode_devour, Rooms::From::room);
    Rooms::forgetConfiguration();
    if (covered()) info_->setFinal();
    else MainScene::switchLater(MainScene::skip);
}
