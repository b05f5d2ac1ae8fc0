/*
 * Runs the search for a match on behalf of a screen. `startSearch` and `cancel` merely send
 * messages; the state changes when the server's messages reach the handlers that `build`
 * registers, so `build` must come first. A started search opens the waiting panel, a cancelled one
 * closes it, and a created room stores the match and changes the scene. From then on
 * `enteringMatch_` blocks cancelling and repeated messages.
 */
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
        Machine::trackPage(kLobbyPage, GPD::TYPE_CLICK, "101");
        cancel();
    });
    // The listeners capture this object, so it must live as long as the screen's listeners do.
    auto listen = [&](int message, void (HoleMatching::*handler)(const Json&)) {
        Events::listen(screen, TM::getID(message),
                       [this, handler](const Event& event) { (this->*handler)(Rooms::readMessage(event)); });
    };
    listen(Messages::Matching, &HoleMatching::onSearchStarted);
    listen(Messages::CancleMatching, &HoleMatching::onSearchCancelled);
    listen(Messages::CreateRoom, &HoleMatching::onRoomCreated);
    Events::listen(screen, TM::getID(Messages::LoginIn), [this](const Event& event) {
        // An idle login means that the server knows of no search, so the local display ends,
        // unless a match is already being entered.
        if (Rooms::isIdle(event) && !enteringMatch_) endSearch();
    });
}

bool HoleMatching::needsPractice() {
    // Also true for an empty team or one with only the player in it. One other member is enough to
    // skip the practice.
    return !PD::getIsGuided_hd() &&
           std::ranges::all_of(PD::teamInfo.users, [](const TeamUser& user) { return user.accid == PD::user.accid; });
}

bool HoleMatching::startPracticeIfDue() {
    if (!needsPractice()) return false;
    PD::setRoomID({});  // the practice has no room and no other players
    PD::setUserList(Json::list());
    MainScene::switchLater(MainScene::fight);
    return true;
}

void HoleMatching::startSearch() {
    if (startPracticeIfDue()) return;
    // Set before sending, because `onSearchStarted` may ignore the answer without it.
    searchRequested_ = true;
    Rooms::send(Messages::Matching, Rooms::matchingFields(Rooms::blackHole), "[黑洞]发送匹配");
}

void HoleMatching::cancel() const {
    if (enteringMatch_) return;
    Rooms::send(Messages::CancleMatching,
                {{"rankId", Rooms::ownTier(Rooms::blackHole)}, {"gameModel", Rooms::blackHole.name}}, "[黑洞]取消匹配");
}

void HoleMatching::cancelOwnSearch() const {
    if (searchRequested_) cancel();
}

void HoleMatching::onSearchStarted(const Json& message) {
    if ((para_.onlyOwnSearch && !searchRequested_) || !message["isMatching"].flag()) return;
    PD::setMatchState(PD::MatchState::matching);
    bar_.open();
    if (para_.onChanged) para_.onChanged();
    // A repeated message finds the panel open and doesn't add another.
    if (isRoomInfoOpen()) return;
    auto info = make<DevourRoomInfoPanel>([this] { cancel(); });
    info_ = Weak<DevourRoomInfoPanel>(info);
    screen_->addChild(info);
}

// A match that has been created can't be cancelled any more.
void HoleMatching::onSearchCancelled(const Json& message) {
    if (enteringMatch_) return;
    PD::setMatchState(PD::MatchState::idle);
    endSearch();
    if (para_.onCanceled) para_.onCanceled(message);
}

void HoleMatching::endSearch() {
    searchRequested_ = false;
    bar_.stop();
    if (isRoomInfoOpen()) info_->close();
    if (para_.onChanged) para_.onChanged();
}

void HoleMatching::onRoomCreated(const Json& room) {
    if (para_.onlyOwnSearch) {
        if (!searchRequested_) return;
        // The search is over, so `cancelOwnSearch` sends nothing from now on.
        searchRequested_ = false;
    }
    if (enteringMatch_) return;
    enteringMatch_ = true;
    // The match must be stored before the scene changes. An open waiting panel makes that change
    // itself, after filling its counter.
    Rooms::storeMatch(room, fightMode_devour, Rooms::MatchSource::room);
    Rooms::forgetConfiguration();
    if (isRoomInfoOpen()) info_->startMatch();
    else MainScene::switchLater(MainScene::skip);
}
