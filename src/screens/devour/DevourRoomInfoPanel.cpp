/*
 * Shows how a match fills up by combining slow polling with a fast local timer. Each answer from
 * the server replaces the list of heads and the schedule, from which a target is computed. The
 * timer moves the displayed number towards that target in small random steps and redraws the
 * counter, the lamps and the train from it. A full train departs as a mere animation; the change
 * of scene happens only when the owner calls `startMatch`.
 */
#include "src/screens/devour/DevourRoomInfoPanel.h"

#include <cmath>
#include <numbers>

#include "engine/base/Clock.h"
#include "engine/layout/Layouts.h"
#include "engine/scene/Action.h"
#include "engine/widgets/Widgets.h"
#include "native/Messages.h"
#include "src/base/hub/MainScene.h"
#include "src/base/hub/TagMg.h"
#include "src/base/settings/ParMg.h"
#include "src/base/tables/GameData.h"
#include "src/base/tables/GamePointData.h"
#include "src/base/texts/Text.h"
#include "src/parts/goods/Items.h"
#include "src/parts/players/Avatar.h"
#include "src/parts/requests/Machine.h"
#include "src/parts/widgets/Animation.h"
#include "src/parts/windows/Panels.h"
#include "src/player/User.h"

namespace GD {
Table<PlainRow> hd_matchTip("hd_matchTip");  // shown while the player waits
}

namespace {
constexpr int kPage = 1650011, kPlayers = 40, kTrainLeavesAbove = 30;
constexpr double kFirstRequestSeconds = 0.1, kRequestSeconds = 3, kStepSeconds = 0.3, kMatchDelaySeconds = 0.5;
constexpr int kClockLagSeconds = 2;  // delay of the screen behind the server's clock
constexpr double kCarSpacing = 70, kMaxTrainWidth = 840, kArrivalX = 1500, kMoveSeconds = 0.28, kHeadSize = 74;
// The lamps around the hole, one for each player. Angles are in degrees, anticlockwise.
constexpr Vec2 kHole{667, 526};
// Forty lamps take 39 steps, about 288 degrees, from -126 clockwise to about -54. This leaves a
// gap of 72 degrees around -90, below the hole.
constexpr double kFirstLampAngle = -126, kLampAngleStep = -7.385, kLampRadius = 184;
constexpr int kLampColours = 6;

// The cancel button calls its function without a test, and calling an empty `std::function`
// throws. A panel opened by name therefore gets one that does nothing.
Panels::Entry entry("DevourRoomInfoPanel", [](const Json&) { return make<DevourRoomInfoPanel>([] {}); });
}  // namespace

void DevourRoomInfoPanel::onEnter() {
    load("devour/devour_roomInfo.csb");
    AM::playMusicWhileOpen(this, "blackhole");
    Machine::trackPage(kPage, GPD::TYPE_SHOW);
    // Starts with the player alone, so that the first step can already show the engine and one car
    // before the server answers.
    heads_ = {{PD::user.headUrl, PD::user.picFrameId}};
    searchStart_ = Clock::seconds();
    setText("count", "1");
    setText("time", AM::fmTime(0));
    showTip();
    onTap("btn_tip", [this] {
        ++tipIndex_;
        showTip();
        AM::playSound("sound/hd/match_next_tips.mp3");
    });
    onTap("btn_cancel", [this] {
        // Once the train is full or the match exists, it's too late to leave.
        if (isTrainFull_ || isMatchCreated_) return;
        cancel_();
        Machine::trackPage(kPage, GPD::TYPE_CLICK, Json(waitedSeconds_).text());
        close();
    });
    for (int i = 0; i < kPlayers; ++i) {
        auto lamp = make<Image>();
        lamp->setPicture("devour/lamp-" + std::to_string(1 + i % kLampColours));
        const double angle = (kFirstLampAngle + kLampAngleStep * i) * std::numbers::pi / 180;
        lamp->setPosition(kHole + Vec2{std::cos(angle), std::sin(angle)} * kLampRadius);
        lamp->setVisible(false);
        node("lamps")->addChild(lamp);
        lamps_.push_back(lamp);
    }
    after(kFirstRequestSeconds, [this] { requestRoom(); });
    // Draws the first state at once, without adding time. The timer would do so only 0.3 seconds
    // later.
    step(0);
    stepTimer_ = every(kStepSeconds, [this](double) { step(kStepSeconds); });
}

// --- Data of the server

void DevourRoomInfoPanel::requestRoom() {
    Machine::requestMsg("devour_getRoomInfo", {{"model", "black_hole"}}, ifValid(this, [this](const Reply& reply) {
                            if (!reply.ok()) return;  // the screen continues with the data that it has
                            applyRoom(reply.data());
                            // The next request is planned after a good reply has been applied, so
                            // requests don't overlap.
                            after(kRequestSeconds, [this] { requestRoom(); });
                        }));
}

void DevourRoomInfoPanel::applyRoom(const Json& room) {
    // If the server says 1005 while the local clock says 1000, this is 5.
    serverAhead_ = room["now"].integer() - Clock::seconds();
    // A reply without a start time updates only the clock. The heads and the schedule stay as they
    // were.
    if (room["time"].exists()) {
        heads_.clear();
        for (const Json& player : room["avatarUrlList"])
            heads_.push_back({player["figure_url"].text(), player["picFrameId"].integer()});
        searchStart_ = room["time"].integer();
        realPlayers_ = room["totalPlayer"].integer(1);
        // When the room becomes known in a later reply, the number jumps to the real players. If
        // it's in the very first reply, the line with `isFirstReply_` overrides this and counting
        // begins at 1. With 12 real players, the display starts at 12 or at 1 respectively.
        if (!isRoomKnown_ && realPlayers_ >= 1) shown_ = std::max(int(realPlayers_), shown_);
        isRoomKnown_ = true;
        if (isFirstReply_) shown_ = std::min(1, int(realPlayers_));
        schedule_ = room["aiAddConf"];
    }
    isFirstReply_ = false;
    updateTarget();
}

// Updates how many players to show now. The number never falls.
void DevourRoomInfoPanel::updateTarget() {
    // Example: local clock 1000, server 5 ahead, lag 2, so now is 1003. A search begun at 990 is
    // in second 13. If the schedule says 20 there, with 12 real players and 25 heads, 20 are
    // available. Before the first reply the local clock is used alone.
    const int64_t now = Clock::seconds() + (serverAhead_ ? *serverAhead_ - kClockLagSeconds : 0);
    const int64_t second = std::max<int64_t>(1, now - searchStart_);
    const int64_t scheduled = schedule_[std::to_string(second)].integer();
    waitedSeconds_ = std::max(double(second), shownSeconds_);
    // Capped by the number of heads, because each car needs one.
    const int available = int(std::min<int64_t>(std::max(realPlayers_, scheduled), int64_t(heads_.size())));
    target_ = std::max({target_, shown_, available});
}

// --- The counter and the train

void DevourRoomInfoPanel::step(double seconds) {
    // The departure waits for the step after the train became full, so the complete train stays
    // visible for a moment.
    if (isTrainFull_) return depart();
    updateTarget();
    // Adds one to three players per step, so going from 5 to 20 takes between 5 and 15 steps.
    shown_ = std::min(shown_ + Random::between(1, 3), target_);
    shownSeconds_ += seconds;
    showCount();
    setText("time", AM::fmTime(std::round(shownSeconds_)));
    // `lineUp` divides by the number shown, which can be 0 if the server reports no real players.
    if (shown_ > 0) growTrain();
}

void DevourRoomInfoPanel::showCount() {
    setText("count", std::to_string(shown_));
    for (size_t i = 0; i < lamps_.size(); ++i) lamps_[i]->setVisible(int(i) < shown_);
}

// The train has an engine, and a car for each player who is shown.
void DevourRoomInfoPanel::growTrain() {
    // For five players the loop stops at six nodes. It also stops at one more than the heads,
    // which keeps the index in `addCar` within the list.
    const size_t previousCount = cars_.size();
    while (cars_.size() < size_t(shown_) + 1 && cars_.size() <= heads_.size()) addCar(cars_.size());
    if (cars_.size() > previousCount) AM::playSound("sound/hd/match_add_player.mp3");
    lineUp();
    // Both conditions must hold: 31 shown of 31 heads is full, but 30 of 30 keeps waiting for
    // more.
    isTrainFull_ = shown_ > kTrainLeavesAbove && shown_ == int(heads_.size());
}

void DevourRoomInfoPanel::addCar(size_t number) {
    Ref<Node> car = Layouts::load(number == 0 ? "devour/engine.csb" : "devour/car.csb");
    // Placed far to the right; the `lineUp` that follows moves it in.
    car->setPosition({kArrivalX, 0});
    // Later cars get a lower order, so they are drawn beneath the ones before them.
    car->setOrder(-int(number));
    node("train")->addChild(car);
    cars_.push_back(car);
    if (number == 0) return;
    const ByName parts(car.get());
    parts.setPicture("body", number % 2 ? "train/car-1" : "train/car-2");
    Head head = heads_[number - 1];
    // Car 1 was built with the player's own head before the server's list arrived, and it isn't
    // rebuilt. When the list reaches the player's own entry, that car shows the first head of the
    // list, whose place car 1 has taken.
    if (head.url == PD::user.headUrl) head = heads_.front();
    AM::addHead(parts.node("head"), head.url, {.isClip = true, .clipSize = kHeadSize});
    if (head.frame == 0 || head.frame == PM.defaultPicFrameId) {
        AM::addHeadBox(parts.node("head"), PM.defaultPicFrameId, kHeadSize);
    } else if (const auto icon = AM::getItemIcon(head.frame)) {
        parts.setVisible("frame", true);
        AM::showItemIcon(parts.node<Image>("frame"), *icon, 0.7);
    }
}

void DevourRoomInfoPanel::lineUp() {
    // Five players give a width of 350 and a spacing of 70, with the engine at -140. From 12
    // players on the width stays at 840 and the cars move closer: 20 players give 42.
    const double width = std::min(kCarSpacing * shown_, kMaxTrainWidth), spacing = width / shown_;
    for (size_t i = 0; i < cars_.size(); ++i) {
        // Stops the previous move, which would otherwise compete with the new one.
        cars_[i]->stopActions();
        cars_[i]->run(Act::moveTo(kMoveSeconds, {(double(i) + 0.5) * spacing - width / 2, 0}));
    }
}

void DevourRoomInfoPanel::depart() {
    // Ends the steps first, so that the departure runs once and no `lineUp` disturbs the train.
    cancel(stepTimer_);
    AM::playSound("sound/hd/match_train.mp3");
    node("train")->run(Act::sequence({Act::moveBy(0.2, {200, 0}), Act::moveBy(0.8, {-3000, 0}), Act::call([this] {
                                          setVisible("counter", false);
                                          setVisible("go", true);
                                      })}));
}

void DevourRoomInfoPanel::startMatch() {
    if (isMatchCreated_) return;
    isMatchCreated_ = true;
    // With all forty on display there's nothing left to show. Otherwise the counter and the lamps
    // jump to forty, and the change of scene waits half a second so that this can be seen.
    if (shown_ == kPlayers) return MainScene::switchLater(MainScene::skip);
    shown_ = target_ = kPlayers;
    showCount();
    MainScene::switchLater(MainScene::skip, kMatchDelaySeconds);
}

// --- Tips

void DevourRoomInfoPanel::showTip() {
    const auto& tips = GD::hd_matchTip.rows();
    setVisible("btn_tip", !tips.empty());
    if (tips.empty()) return;
    // Wraps the index after a tap on the last tip. The test for an empty table must come first, as
    // a modulo by 0 is undefined.
    tipIndex_ %= int(tips.size());
    const PlainRow& tip = tips[size_t(tipIndex_)];
    setText("tip", tip["tips"].text());
    const std::string icon = tip["icon"].text();
    setVisible("tip_icon", !icon.empty());
    if (!icon.empty()) setPicture("tip_icon", icon + ".png");
}
