#include "src/parts/popups/GameGuidePanel.h"

#include <algorithm>
#include <array>
#include <cmath>

#include "engine/input/Touch.h"
#include "engine/layout/Layouts.h"
#include "engine/scene/Stage.h"
#include "engine/text/Text.h"
#include "engine/widgets/Widgets.h"
#include "src/base/hub/MainScene.h"
#include "src/parts/widgets/Layout.h"
#include "src/parts/windows/KeyNavigation.h"
#include "src/player/User.h"

namespace {
constexpr int kDim = 204, kFadeStep = 10;  // a frame
constexpr int kAboveTarget = 1, kHand = 2;
constexpr double kNextFrame = 0, kLetThrough = 0.1;  // until a touch beside the control closes a free guide
constexpr double kBubbleMargin = 28, kBubbleEdge = 13, kBubbleGlow = 6;
constexpr std::string_view kComma = "，";
constexpr double kFaceBeside = 28, kFaceAbove = 9, kLeastFace = 0.45;  // from the bubble's corner
constexpr double kBelowTarget = 130;                                   // where no room is above it
constexpr Vec2 kWrist{78, 102};                                        // from the hand's place
// So near the foot of the screen, the hand has no room below the control: it lies beside it, its tip on the edge.
constexpr double kLow = 118, kTurns = 44, kHandLong = 108, kHalfHand = 52, kOnTarget = 36;
constexpr double kBeside = 16, kPointer = 9;
constexpr double kTailRing = 30, kNeckRing = 62, kRingGap = 0.48;
constexpr int64_t kFirstSkin = 1;
constexpr const char* kHallSnake = "taizi/ani_snack";  // of the hall
constexpr int kSteps = 40;                             // in which the body's curve is measured

// All of a copy, so that the real control below it gets the touch.
void letThrough(Node* node) {
    node->setSwallowTouches(false);
    for (const Ref<Node>& child : node->children()) letThrough(child);
}
}  // namespace

void GameGuidePanel::onEnter() {
    load("hall/CommonGuide.csb");
    dim();
    listenForDrags();
    showTip();
    auto hand = node("guideNode");
    hand->setOrder(kHand);
    hand->setPosition(para_.pos ? toViewPoint(*para_.pos) : Vec2{});
    if (!para_.donotPlayHand) Timelines::play(hand, "hall/hand/circle.csb", "animation0", true);
    if (Ref<Node> target = para_.createWidget ? para_.createWidget() : nullptr) showTarget(target);
    else showNotice();
    if (node("Node_noTarget")->visible()) return;
    auto light = node("light");
    light->setPosition(hand->position());
    const double tip = hand->y() + hand->find("arm")->y() * hand->scaleY();
    if (para_.maxHandY) hand->setY(hand->y() - std::max(0.0, tip - toViewPoint({0, *para_.maxHandY}).y));
    light->setVisible(true);
    showSnake();
    if (para_.delaySeconds > 0) showAfterDelay();
}

void GameGuidePanel::showAfterDelay() {
    const auto show = [this](bool on) {
        for (const char* part : {"guideNode", "body", "light", "touchArea"}) setVisible(part, on);
    };
    show(false);
    after(para_.delaySeconds, [show] { show(true); });
}

void GameGuidePanel::dim() {
    auto touch = node("touch");
    touch->setSwallowTouches(para_.forceGuide);
    if (!para_.forceGuide) {
        touch->onTouch([this](TouchPhase phase, const Touch&) {
            if (phase == TouchPhase::began) closeSoon(kLetThrough, false);
        });
        touch->onClick([this] { closeSoon(kLetThrough, false); });
        touch->setTag(KeyNavigation::dismissButton);
    }
    const int target = para_.alphaBgNum.value_or(para_.alphaBg ? 0 : kDim);
    touch->setOpacity(para_.showFade ? 0 : target);
    if (!para_.showFade) return;
    touch->onTick([touch, target](double) {
        touch->setOpacity(std::min(touch->opacity() + kFadeStep, target));
        if (touch->opacity() == target) touch->onTick({});
    });
}

// The bubble opens to the right of its place, or to the left where there is no room.
void GameGuidePanel::showTip() {
    auto bubble = node("guideTipBg");
    bubble->setVisible(!para_.tipStr.empty());
    if (para_.tipStr.empty()) return;
    auto text = node<Text>("Text_tip");
    text->setText(para_.tipStr);
    if (const size_t comma = para_.tipStr.find(kComma); comma != std::string::npos) {  // where two lines part best
        const double high = text->height();
        text->setText(std::string(para_.tipStr).insert(comma + kComma.size(), "\n"));
        if (text->height() > high) text->setText(para_.tipStr);
    }
    bubble->setSize({bubble->width(), text->height() + 2 * kBubbleMargin + kBubbleEdge + kBubbleGlow});
    Layouts::refresh(*bubble);
    text->setY(bubble->height() - kBubbleMargin - kBubbleGlow);
    const double unsafe = Stage::size().width - Stage::safeArea().right();
    if (para_.tipPos.x + unsafe + bubble->width() > Stage::size().width) {
        bubble->setScale(-1, 1);
        text->setScale(-1, 1);
        text->setAnchor({1, 1});
    }
    Vec2 at = para_.tipPos;
    const double above = bubble->height() + kLeastFace * node("face")->height();
    if (para_.pos && at.y + above > Stage::size().height) at.y = para_.pos->y - kBelowTarget - bubble->height();
    bubble->setPosition(toViewPoint(at));
}

// The head stands at the bubble's upper corner, smaller where room lacks; without a bubble the body
// comes from below the screen.
void GameGuidePanel::showSnake() {
    auto bubble = node("guideTipBg"), face = node("face"), hand = node("guideNode");
    bool left = hand->x() > kWrist.x * 2;  // of the hand
    Vec2 neck = hand->position() + Vec2{left ? -200.0 : 200.0, 0};
    neck.y = toViewPoint({0, 0}).y - kNeckRing;
    const std::optional<double> lies = lyingHandY();
    beside_ = lies && bubble->visible() && standBeside(*lies + kHalfHand);
    if (beside_) {
        neck = face->position();
        left = neck.x < hand->x();
    } else if (bubble->visible()) {
        const bool mirrored = bubble->scaleX() < 0;
        auto corner = [&](bool leftOne) {
            return view()->localPoint(
                bubble->worldPoint({leftOne != mirrored ? 0 : bubble->width(), bubble->height()}));
        };
        left = corner(true).x - kFaceBeside - face->width() / 2 > toViewPoint({0, 0}).x;
        if (left == mirrored) {
            auto pointer = bubble->find("pointer");
            pointer->setX(bubble->width() - pointer->x());
            pointer->setScale(-1, 1);
        }
        const Vec2 foot = corner(left);
        const double room = toViewPoint({0, Stage::size().height}).y - foot.y, size = face->height() + kFaceAbove;
        const double scale = std::clamp(room / size, kLeastFace, 1.0);
        face->setScale(left ? scale : -scale, scale);
        neck = foot + Vec2{left ? -kFaceBeside : kFaceBeside, size / 2 * scale};
        face->setPosition(neck);
    }
    face->setVisible(bubble->visible());
    if (face->visible()) hideHallSnake();
    hand->find("arm")->setScale(left ? -1 : 1, 1);
    wrist_ = lies ? layHand(left, *lies, node("touchArea")->box().width) : kWrist;

    const double length = (hand->position() - neck).length() * (beside_ ? 1 : 1.5);
    const int count = std::clamp(int(length / (kRingGap * (kTailRing + kNeckRing) / 2)), 6, 60);
    auto body = node("body");
    for (int i = 0; i < count; ++i) {
        auto* ring = body->add<Image>(i % 2 ? "kit/ring-green" : "kit/ring-yellow");
        const double size = kTailRing * std::pow(kNeckRing / kTailRing, double(i) / (count - 1));
        ring->setSize({size, size});
        rings_.push_back(ring);
    }
    placeBody(neck, left);
    body->onTick([this, neck, left](double) { placeBody(neck, left); });  // the hand may be moved
}

// What stands above such a control is what it is about. So the bubble opens beside it, over the snake's body, and the head
// comes next. False: there is no room.
bool GameGuidePanel::standBeside(double foot) {
    auto bubble = node("guideTipBg"), face = node("face");
    const Rect target = node("touchArea")->box(), safe = Stage::safeArea();
    const double wide = bubble->width() + face->width() + 3 * kBeside;
    const bool left = target.right() + wide > toViewPoint({safe.right(), 0}).x;
    if (left && target.x - wide < toViewPoint({safe.x, 0}).x) return false;
    const double side = left ? -1 : 1, edge = left ? target.x : target.right();
    bubble->setAnchor({0.5, 0});
    bubble->setPosition({edge + side * (kBeside + bubble->width() / 2), foot});
    face->setPosition({edge + side * (wide - face->width() / 2), bubble->y() + bubble->height() / 2});
    face->setScale(-side, 1);
    const bool first = left == (bubble->scaleX() > 0);  // the head is at the bubble's own beginning
    auto pointer = bubble->find("pointer");
    pointer->setPosition({first ? -kPointer : bubble->width() + kPointer, bubble->height() / 2});
    pointer->setRotation(first ? -90 : 90);
    return true;
}

// How high the tip of the hand is where it lies; nothing where it has room to stand.
std::optional<double> GameGuidePanel::lyingHandY() {
    auto hand = node("guideNode");
    if (view()->worldPoint(hand->position()).y >= kLow) return {};
    return std::max(hand->y() + hand->find("arm")->y() * hand->scaleY(), toViewPoint({0, 0}).y + kHalfHand);
}

// Beside a control that is so wide. Gives the wrist.
Vec2 GameGuidePanel::layHand(bool left, double y, double wide) {
    auto hand = node("guideNode");
    const double side = left ? -1 : 1;
    const Vec2 tip{side * (wide / 2 - std::min(kOnTarget, wide / 4)), y - hand->y()};
    for (const char* part : {"arm", "wave", "wave2"}) hand->find(part)->setPosition(tip * (1 / hand->scaleX()));
    hand->find("arm")->setRotation(-side * kTurns);
    return {std::abs(tip.x) + kHandLong, -tip.y};
}

Node* GameGuidePanel::addLitStandIn(Node* real) {
    Node* lit = node("body")->add<Node>();
    lit->setName("lit");
    lit->setOrder(-1);
    auto follow = [this, lit, real = Ref<Node>(real)](double) { lit->setPosition(toViewPoint(real->worldPoint({}))); };
    follow(0);
    lit->onTick(follow);
    lit->whenExited([real = Ref<Node>(real)] { real->setVisible(true); });
    real->setVisible(false);
    return lit;
}

// Who wears the first skin sees the hall's own snake explain.
void GameGuidePanel::hideHallSnake() {
    Node* worn = PD::user.skinID == kFirstSkin ? MainScene::root()->find(kHallSnake).get() : nullptr;
    if (!worn || !worn->visible()) return;
    worn->setVisible(false);
    hallSnake_ = worn;
}

void GameGuidePanel::onExit() {
    if (::isValid(hallSnake_)) hallSnake_->setVisible(true);
}

// Along a curve that swings out to the side, the rings closer together towards the tail.
void GameGuidePanel::placeBody(Vec2 neck, bool left) {
    const double side = left ? -1 : 1;
    const Vec2 wrist = node("guideNode")->position() + Vec2{side * wrist_.x, -wrist_.y};
    const double far = (neck - wrist).length();
    const Vec2 bend = wrist + Vec2{side * 0.55 * far, wrist_ == kWrist ? -0.2 * far : 0};  // whole, as its hand is
    const Vec2 swing = beside_ ? Vec2{neck.x, wrist.y} : neck + Vec2{side * 0.65 * far, -0.25 * far};
    auto at = [&](double t) {
        const double u = 1 - t;
        return wrist * (u * u * u) + bend * (3 * u * u * t) + swing * (3 * u * t * t) + neck * (t * t * t);
    };
    std::array<double, kSteps + 1> walked{};  // the way up to each step
    for (size_t i = 1; i <= kSteps; ++i)
        walked[i] = walked[i - 1] + (at(double(i) / kSteps) - at(double(i - 1) / kSteps)).length();
    double all = 0, done = 0;
    for (Node* ring : rings_) all += ring->width();
    for (Node* ring : rings_) {
        const double want = walked.back() * done / all;
        const size_t next = size_t(std::upper_bound(walked.begin() + 1, walked.end() - 1, want) - walked.begin());
        const double part = (want - walked[next - 1]) / std::max(1e-9, walked[next] - walked[next - 1]);
        ring->setPosition(at((double(next - 1) + part) / kSteps));
        done += ring->width();
    }
}

void GameGuidePanel::showTarget(Ref<Node> target) {
    setVisible("Node_noTarget", false);
    target->setPosition(node("guideNode")->position());
    target->setTouchEnabled(true);
    if (para_.forceGuide) target->setSwallowTouches(true);
    else letThrough(target);
    view()->addChild(target, 0);

    auto area = node("touchArea");
    area->setOrder(kAboveTarget);
    area->setSwallowTouches(false);
    area->setAnchor(target->anchor());
    area->setSize(target->size());
    area->setScale(target->scaleX(), target->scaleY());
    area->setPosition(target->position());
    if (para_.forceGuide) area->onClick([this] { closeSoon(kNextFrame, true); });
    else
        area->onTouch([this](TouchPhase phase, const Touch&) {
            if (phase == TouchPhase::began) closeSoon(kNextFrame, true);
        });
}

void GameGuidePanel::showNotice() {
    setVisible("touchArea", false);
    auto notice = node("Node_noTarget");
    if (para_.noTargetTipPos) notice->setPosition(*para_.noTargetTipPos);
    if (para_.noTargetTipScale) notice->setScale(*para_.noTargetTipScale);
    setText("Text_noTargetTip", para_.noTargetTipStr);
    auto exit = node("Button_exit");
    node("guideNode")->setPosition(toViewPoint(exit->worldPoint({exit->width() / 2, exit->height() / 2})));
    if (const auto lies = lyingHandY()) layHand(true, *lies, exit->width() * notice->scaleX());
    exit->onClick([this] { closeSoon(kNextFrame, true); });
    if (!para_.forceGuide) notice->onClick([this] { closeSoon(kNextFrame, false); });  // as any touch does
}

void GameGuidePanel::listenForDrags() {
    auto area = node("dragArea");
    AM::setSize(area);
    area->setOrder(kAboveTarget);
    auto tell = [this](std::function<void(Vec2)> GuidePara::*fn) {
        return [this, fn](const Touch& touch) {
            if (auto heard = para_.*fn) heard(touch.point);
        };
    };
    auto began = tell(&GuidePara::dragOnTouchBegan), ended = tell(&GuidePara::dragOnTouchEnded);
    area->listenTouch({.began = [began](const Touch& touch) { return began(touch), true; },
                       .moved = tell(&GuidePara::dragOnTouchMoved),
                       .ended = ended,
                       .cancelled = ended});
}

void GameGuidePanel::closeSoon(double seconds, bool inWidget) {
    after(seconds, [this, inWidget] { removeSelf(inWidget); });
}

void GameGuidePanel::removeSelf(bool inWidget) {
    if (!isValid()) return;
    auto closed = para_.closeCallback;
    close();
    if (closed) closed(inWidget);
}

namespace AM {
GameGuidePanel* createGuide(GuidePara para) {
    Node* parent = para.parent;
    if (!parent) return nullptr;
    auto guide = make<GameGuidePanel>(std::move(para));
    guide->setName("GameGuidePanel");
    parent->addChild(guide, 0);
    return guide;
}
}  // namespace AM
