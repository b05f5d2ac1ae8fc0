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
Table<PlainRow> hd_matchTip("hd_matchTip");  // what one may read meanwhile
}

namespace {
constexpr int kPage = 1650011, kPlayers = 40, kFullFrom = 30;
constexpr double kFirstRequestSeconds = 0.1, kRequestSeconds = 3, kStepSeconds = 0.3, kMatchDelaySeconds = 0.5;
constexpr int kClockLagSeconds = 2;  // seconds that the screen keeps behind the server's clock
constexpr double kPitch = 70, kMaxWidth = 840, kFarRight = 1500, kMoveSeconds = 0.28, kHeadSize = 74;
// The lamps around the hole, one for each player.
constexpr Vec2 kHole{667, 526};
constexpr double kLampsFrom = -126, kLampPitch = -7.385, kLampRing = 184;  // degrees, against the clock
constexpr int kLampColours = 6;

Panels::Entry entry("DevourRoomInfoPanel", [](const Json&) { return make<DevourRoomInfoPanel>([] {}); });
}  // namespace

void DevourRoomInfoPanel::onEnter() {
    load("devour/devour_roomInfo.csb");
    AM::playMusicWhileOpen(this, "blackhole");
    Machine::trackPage(kPage, GPD::TYPE_SHOW);
    heads_ = {{PD::user.headUrl, PD::user.picFrameId}};
    since_ = Clock::seconds();
    setText("count", "1");
    setText("time", AM::fmTime(0));
    showTip();
    onTap("btn_tip", [this] {
        ++tip_;
        showTip();
        AM::playSound("sound/hd/match_next_tips.mp3");
    });
    onTap("btn_cancel", [this] {
        if (full_ || final_) return;
        cancel_();
        Machine::trackPage(kPage, GPD::TYPE_CLICK, Json(waited_).text());
        close();
    });
    for (int i = 0; i < kPlayers; ++i) {
        auto lamp = make<Image>();
        lamp->setPicture("devour/lamp-" + std::to_string(1 + i % kLampColours));
        const double angle = (kLampsFrom + kLampPitch * i) * std::numbers::pi / 180;
        lamp->setPosition(kHole + Vec2{std::cos(angle), std::sin(angle)} * kLampRing);
        lamp->setVisible(false);
        node("lamps")->addChild(lamp);
        lamps_.push_back(lamp);
    }
    after(kFirstRequestSeconds, [this] { requestRoom(); });
    step(0);
    stepTimer_ = every(kStepSeconds, [this](double) { step(kStepSeconds); });
}

// --- What the server knows of the room

void DevourRoomInfoPanel::requestRoom() {
    Machine::requestMsg("devour_getRoomInfo", {{"model", "black_hole"}}, ifValid(this, [this](const Reply& reply) {
                            if (!reply.ok()) return;  // it goes on with what it has
                            applyRoom(reply.data());
                            after(kRequestSeconds, [this] { requestRoom(); });
                        }));
}

void DevourRoomInfoPanel::applyRoom(const Json& room) {
    serverAhead_ = room["now"].integer() - Clock::seconds();
    if (room["time"].exists()) {
        heads_.clear();
        for (const Json& one : room["avatarUrlList"])
            heads_.push_back({one["figure_url"].text(), one["picFrameId"].integer()});
        since_ = room["time"].integer();
        players_ = room["totalPlayer"].integer(1);
        if (!std::exchange(roomKnown_, true) && players_ >= 1) shown_ = std::max(int(players_), shown_);
        if (first_) shown_ = std::min(1, int(players_));
        schedule_ = room["aiAddConf"];
    }
    first_ = false;
    updateTarget();
}

// So many may be seen now. It never falls.
void DevourRoomInfoPanel::updateTarget() {
    const int64_t now = Clock::seconds() + (serverAhead_ ? *serverAhead_ - kClockLagSeconds : 0);
    const int64_t second = std::max<int64_t>(1, now - since_);
    const int64_t scheduled = schedule_[std::to_string(second)].integer();
    waited_ = std::max(double(second), clock_);
    const int known = int(std::min<int64_t>(std::max(players_, scheduled), int64_t(heads_.size())));
    target_ = std::max({target_, shown_, known});
}

// --- The count climbs, and the train grows

void DevourRoomInfoPanel::step(double seconds) {
    if (full_) return depart();
    updateTarget();
    shown_ = std::min(shown_ + Random::between(1, 3), target_);
    clock_ += seconds;
    showCount();
    setText("time", AM::fmTime(std::round(clock_)));
    if (shown_ > 0) growTrain();
}

void DevourRoomInfoPanel::showCount() {
    setText("count", std::to_string(shown_));
    for (size_t i = 0; i < lamps_.size(); ++i) lamps_[i]->setVisible(int(i) < shown_);
}

// An engine, and a car for each player who is counted.
void DevourRoomInfoPanel::growTrain() {
    const size_t before = cars_.size();
    while (cars_.size() < size_t(shown_) + 1 && cars_.size() <= heads_.size()) addCar(cars_.size());
    if (cars_.size() > before) AM::playSound("sound/hd/match_add_player.mp3");
    lineUp();
    full_ = shown_ > kFullFrom && shown_ == int(heads_.size());
}

void DevourRoomInfoPanel::addCar(size_t number) {
    Ref<Node> car = Layouts::load(number == 0 ? "devour/engine.csb" : "devour/car.csb");
    car->setPosition({kFarRight, 0});
    car->setOrder(-int(number));
    node("train")->addChild(car);
    cars_.push_back(car);
    if (number == 0) return;
    const ByName in(car.get());
    in.setPicture("body", number % 2 ? "train/car-1" : "train/car-2");
    Head head = heads_[number - 1];
    if (head.url == PD::user.headUrl) head = heads_.front();
    AM::addHead(in.node("head"), head.url, {.isClip = true, .clipSize = kHeadSize});
    if (head.frame == 0 || head.frame == PM.defaultPicFrameId) {
        AM::addHeadBox(in.node("head"), PM.defaultPicFrameId, kHeadSize);
    } else if (const auto icon = AM::getItemIcon(head.frame)) {
        in.setVisible("frame", true);
        AM::showItemIcon(in.node<Image>("frame"), *icon, 0.7);
    }
}

void DevourRoomInfoPanel::lineUp() {
    const double wide = std::min(kPitch * shown_, kMaxWidth), pitch = wide / shown_;
    for (size_t i = 0; i < cars_.size(); ++i) {
        cars_[i]->stopActions();
        cars_[i]->run(Act::moveTo(kMoveSeconds, {(double(i) + 0.5) * pitch - wide / 2, 0}));
    }
}

void DevourRoomInfoPanel::depart() {
    cancel(stepTimer_);
    AM::playSound("sound/hd/match_train.mp3");
    node("train")->run(Act::sequence({Act::moveBy(0.2, {200, 0}), Act::moveBy(0.8, {-3000, 0}), Act::call([this] {
                                          setVisible("counter", false);
                                          setVisible("go", true);
                                      })}));
}

void DevourRoomInfoPanel::setFinal() {
    if (std::exchange(final_, true)) return;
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
    tip_ %= int(tips.size());
    const PlainRow& tip = tips[size_t(tip_)];
    setText("tip", tip["tips"].text());
    const std::string icon = tip["icon"].text();
    setVisible("tip_icon", !icon.empty());
    if (!icon.empty()) setPicture("tip_icon", icon + ".png");
}
