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
constexpr int kDim = 204, kFadeStep = 10;   // opacity per tick
constexpr int kAboveTarget = 1, kHand = 2;  // drawing orders
// Seconds until the guide closes after a touch on the control, and after a touch beside it.
constexpr double kNextFrame = 0, kLetThrough = 0.1;
constexpr double kBubbleMargin = 28, kBubbleEdge = 13, kBubbleGlow = 6;
constexpr std::string_view kComma = "，";
// Distances of the snake's head from the bubble's corner, and its smallest scale.
constexpr double kFaceBeside = 28, kFaceAbove = 9, kLeastFace = 0.45;
constexpr double kBelowTarget = 130;  // the bubble's distance if there is no room above the control
constexpr Vec2 kWrist{78, 102};       // the wrist's distance from the hand's position, to the side and down
// If the control is lower than `kLowControl`, there is no room under it, so the hand points from the side. The arm is
// then turned by `kSideTurn` degrees, and the fingertip is `kTipInside` points inside the control.
constexpr double kLowControl = 118, kSideTurn = 44, kHandLength = 108, kHalfHand = 52, kTipInside = 36;
// Distances from the control to the bubble and the head, and from the bubble to its pointer.
constexpr double kSideGap = 16, kPointerGap = 9;
// Diameters of the rings at the tail and at the neck, and the distance of rings in diameters.
constexpr double kTailRing = 30, kNeckRing = 62, kRingGap = 0.48;
constexpr int64_t kFirstSkin = 1;
constexpr const char* kHallSnake = "taizi/ani_snack";
constexpr int kSteps = 40;  // the length of the body's curve is measured in so many steps

// Lets touches pass through a copy of a control to the real control below it.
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

// Opens the bubble to the right of `tipPos`, or to the left if there is no room.
void GameGuidePanel::showTip() {
    auto bubble = node("guideTipBg");
    bubble->setVisible(!para_.tipStr.empty());
    if (para_.tipStr.empty()) return;
    auto text = node<Text>("Text_tip");
    text->setText(para_.tipStr);
    // Break the text after its first comma if that adds no line.
    if (const size_t comma = para_.tipStr.find(kComma); comma != std::string::npos) {
        const double oldHeight = text->height();
        text->setText(std::string(para_.tipStr).insert(comma + kComma.size(), "\n"));
        if (text->height() > oldHeight) text->setText(para_.tipStr);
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
    Vec2 place = para_.tipPos;
    const double above = bubble->height() + kLeastFace * node("face")->height();
    if (para_.pos && place.y + above > Stage::size().height) place.y = para_.pos->y - kBelowTarget - bubble->height();
    bubble->setPosition(toViewPoint(place));
}

// Draws the snake from its head, at an upper corner of the bubble, to the hand. Without a bubble, the body comes from
// below the screen.
void GameGuidePanel::showSnake() {
    auto bubble = node("guideTipBg"), face = node("face"), hand = node("guideNode");
    bool left = hand->x() > kWrist.x * 2;  // whether the body comes to the hand from the left
    Vec2 neck = hand->position() + Vec2{left ? -200.0 : 200.0, 0};
    neck.y = toViewPoint({0, 0}).y - kNeckRing;
    const std::optional<double> handY = sideHandY();
    beside_ = handY && bubble->visible() && placeBubbleBeside(*handY + kHalfHand);
    if (beside_) {
        neck = face->position();
        left = neck.x < hand->x();
    } else if (bubble->visible()) {
        const bool mirrored = bubble->scaleX() < 0;
        auto upperCorner = [&](bool leftCorner) {
            return view()->localPoint(
                bubble->worldPoint({leftCorner != mirrored ? 0 : bubble->width(), bubble->height()}));
        };
        left = upperCorner(true).x - kFaceBeside - face->width() / 2 > toViewPoint({0, 0}).x;
        if (left == mirrored) {
            auto pointer = bubble->find("pointer");
            pointer->setX(bubble->width() - pointer->x());
            pointer->setScale(-1, 1);
        }
        const Vec2 foot = upperCorner(left);
        const double room = toViewPoint({0, Stage::size().height}).y - foot.y, size = face->height() + kFaceAbove;
        const double scale = std::clamp(room / size, kLeastFace, 1.0);
        face->setScale(left ? scale : -scale, scale);
        neck = foot + Vec2{left ? -kFaceBeside : kFaceBeside, size / 2 * scale};
        face->setPosition(neck);
    }
    face->setVisible(bubble->visible());
    if (face->visible()) hideHallSnake();
    hand->find("arm")->setScale(left ? -1 : 1, 1);
    wrist_ = handY ? pointFromSide(left, *handY, node("touchArea")->box().width) : kWrist;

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
    body->onTick([this, neck, left](double) { placeBody(neck, left); });  // a screen may move the hand
}

// Places bubble and head beside a low control, not above it, where they would cover what the control is about. Returns
// false if there is no room.
bool GameGuidePanel::placeBubbleBeside(double foot) {
    auto bubble = node("guideTipBg"), face = node("face");
    const Rect target = node("touchArea")->box(), safe = Stage::safeArea();
    const double neededWidth = bubble->width() + face->width() + 3 * kSideGap;
    const bool left = target.right() + neededWidth > toViewPoint({safe.right(), 0}).x;
    if (left && target.x - neededWidth < toViewPoint({safe.x, 0}).x) return false;
    const double side = left ? -1 : 1, edge = left ? target.x : target.right();
    bubble->setAnchor({0.5, 0});
    bubble->setPosition({edge + side * (kSideGap + bubble->width() / 2), foot});
    face->setPosition({edge + side * (neededWidth - face->width() / 2), bubble->y() + bubble->height() / 2});
    face->setScale(-side, 1);
    // A mirrored bubble has its origin on the right.
    const bool headAtOrigin = left == (bubble->scaleX() > 0);
    auto pointer = bubble->find("pointer");
    pointer->setPosition({headAtOrigin ? -kPointerGap : bubble->width() + kPointerGap, bubble->height() / 2});
    pointer->setRotation(headAtOrigin ? -90 : 90);
    return true;
}

// Returns the height of the fingertip if the hand must point from the side, or nothing.
std::optional<double> GameGuidePanel::sideHandY() {
    auto hand = node("guideNode");
    if (view()->worldPoint(hand->position()).y >= kLowControl) return {};
    return std::max(hand->y() + hand->find("arm")->y() * hand->scaleY(), toViewPoint({0, 0}).y + kHalfHand);
}

// Returns the wrist's distance from the hand's position, like `kWrist`.
Vec2 GameGuidePanel::pointFromSide(bool left, double y, double controlWidth) {
    auto hand = node("guideNode");
    const double side = left ? -1 : 1;
    const Vec2 tip{side * (controlWidth / 2 - std::min(kTipInside, controlWidth / 4)), y - hand->y()};
    for (const char* part : {"arm", "wave", "wave2"}) hand->find(part)->setPosition(tip * (1 / hand->scaleX()));
    hand->find("arm")->setRotation(-side * kSideTurn);
    return {std::abs(tip.x) + kHandLength, -tip.y};
}

Node* GameGuidePanel::addLitStandIn(Node* real) {
    Node* standIn = node("body")->add<Node>();
    standIn->setName("lit");
    standIn->setOrder(-1);
    auto follow = [this, standIn, real = Ref<Node>(real)](double) {
        standIn->setPosition(toViewPoint(real->worldPoint({})));
    };
    follow(0);
    standIn->onTick(follow);
    standIn->whenExited([real = Ref<Node>(real)] { real->setVisible(true); });
    real->setVisible(false);
    return standIn;
}

// Hides the hall's snake if it looks like the guide's, so that it seems to be the one that explains.
void GameGuidePanel::hideHallSnake() {
    Node* hallSnake = PD::user.skinID == kFirstSkin ? MainScene::root()->find(kHallSnake).get() : nullptr;
    if (!hallSnake || !hallSnake->visible()) return;
    hallSnake->setVisible(false);
    hallSnake_ = hallSnake;
}

void GameGuidePanel::onExit() {
    if (::isValid(hallSnake_)) hallSnake_->setVisible(true);
}

// Places the rings along a curve, closer together towards the tail.
void GameGuidePanel::placeBody(Vec2 neck, bool left) {
    const double side = left ? -1 : 1;
    const Vec2 wrist = node("guideNode")->position() + Vec2{side * wrist_.x, -wrist_.y};
    const double distance = (neck - wrist).length();
    // A hand that points from the side has a level arm.
    const Vec2 bend = wrist + Vec2{side * 0.55 * distance, wrist_ == kWrist ? -0.2 * distance : 0};
    const Vec2 swing = beside_ ? Vec2{neck.x, wrist.y} : neck + Vec2{side * 0.65 * distance, -0.25 * distance};
    auto curve = [&](double t) {
        const double u = 1 - t;
        return wrist * (u * u * u) + bend * (3 * u * u * t) + swing * (3 * u * t * t) + neck * (t * t * t);
    };
    std::array<double, kSteps + 1> lengths{};  // of the curve up to each step
    for (size_t i = 1; i <= kSteps; ++i)
        lengths[i] = lengths[i - 1] + (curve(double(i) / kSteps) - curve(double(i - 1) / kSteps)).length();
    double totalWidth = 0, placedWidth = 0;
    for (Node* ring : rings_) totalWidth += ring->width();
    for (Node* ring : rings_) {
        const double wanted = lengths.back() * placedWidth / totalWidth;
        const size_t next = size_t(std::upper_bound(lengths.begin() + 1, lengths.end() - 1, wanted) - lengths.begin());
        const double fraction = (wanted - lengths[next - 1]) / std::max(1e-9, lengths[next] - lengths[next - 1]);
        ring->setPosition(curve((double(next - 1) + fraction) / kSteps));
        placedWidth += ring->width();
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
    if (const auto handY = sideHandY()) pointFromSide(true, *handY, exit->width() * notice->scaleX());
    exit->onClick([this] { closeSoon(kNextFrame, true); });
    if (!para_.forceGuide) notice->onClick([this] { closeSoon(kNextFrame, false); });  // like any other touch
}

void GameGuidePanel::listenForDrags() {
    auto area = node("dragArea");
    AM::setSize(area);
    area->setOrder(kAboveTarget);
    auto forwardTo = [this](std::function<void(Vec2)> GuidePara::*fn) {
        return [this, fn](const Touch& touch) {
            if (auto callback = para_.*fn) callback(touch.point);
        };
    };
    auto ended = forwardTo(&GuidePara::dragOnTouchEnded);
    auto began = [forward = forwardTo(&GuidePara::dragOnTouchBegan)](const Touch& touch) {
        forward(touch);
        return true;
    };
    area->listenTouch(
        {.began = began, .moved = forwardTo(&GuidePara::dragOnTouchMoved), .ended = ended, .cancelled = ended});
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
