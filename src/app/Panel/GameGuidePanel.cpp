/*
 * Lays a guide over its parent: a dimmed layer, a tip bubble and a hand that points at a widget,
 * or at the exit button of a notice when there is no widget. The widget comes from
 * para_.createWidget and stands in front of the real control; a forced guide keeps the touches, a
 * free one passes them on. Taps, touches beside the widget and the exit button all go through
 * closeSoon to removeSelf, which closes the guide and tells closeCallback whether the widget or
 * the exit was used.
 */
#include "src/app/Panel/GameGuidePanel.h"

#include "engine/input/Touch.h"
#include "engine/layout/Layouts.h"
#include "engine/scene/Stage.h"
#include "engine/text/Text.h"
#include "engine/widgets/Widgets.h"
#include "src/app/Tools/AM/Layout.h"

namespace {
constexpr int kDim = 204, kFadeStep = 10;  // a frame
constexpr int kAboveTarget = 1, kHand = 2;
constexpr double kNextFrame = 0, kLetThrough = 0.1;  // until a touch beside the control closes a free guide
constexpr double kBubbleMargin = 14, kBubbleTail = 10;

// All of a copy, so that the real control below it gets the touch.
void letThrough(Node* node) {
    node->setSwallowTouches(false);
    for (const Ref<Node>& child : node->children()) letThrough(child);
}
}  // namespace

void GameGuidePanel::onEnter() {
    load("hall/CommonGuide.csb");
    dim();
    hearDrags();
    showTip();
    auto hand = node("guideNode");
    hand->setOrder(kHand);
    // Must come before showTarget, which puts the widget where the hand is; showNotice moves the
    // hand to its exit button instead.
    hand->setPosition(para_.pos ? place(*para_.pos) : Vec2{});
    if (!para_.donotPlayHand) Timelines::play(hand, "hall/hand/circle.csb", "animation0", true);
    if (Ref<Node> target = para_.createWidget ? para_.createWidget() : nullptr) showTarget(target);
    else showNotice();
}

void GameGuidePanel::dim() {
    auto touch = node("touch");
    touch->setSwallowTouches(para_.forceGuide);
    if (!para_.forceGuide) {
        touch->onTouch([this](TouchPhase phase, const Touch&) {
            if (phase == TouchPhase::began) closeSoon(kLetThrough, false);
        });
    }
    // alphaBgNum wins over alphaBg, which makes the layer fully clear; with neither, it is 204.
    const int target = para_.alphaBgNum.value_or(para_.alphaBg ? 0 : kDim);
    touch->setOpacity(para_.showFade ? 0 : target);
    if (!para_.showFade) return;
    // From 0 to 204 in steps of 10 takes 21 frames, the last one cut to 4; then the tick removes
    // itself.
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
    // Two margins of 14 and the tail of 10 are added, so a text 60 high gets a bubble of 98.
    bubble->setSize({bubble->width(), text->height() + 2 * kBubbleMargin + kBubbleTail});
    text->setY(bubble->height() - kBubbleMargin);
    const double unsafe = Stage::size().width - Stage::safeArea().right();
    // On a stage 1280 wide whose safe area ends at 1240, a bubble of 300 at x 960 comes to 960 +
    // 40 + 300 = 1300 and is flipped.
    if (para_.tipPos.x + unsafe + bubble->width() > Stage::size().width) {
        bubble->setScale(-1, 1);
        // Mirrored a second time, the text reads normally again; the right anchor keeps it inside
        // the flipped bubble.
        text->setScale(-1, 1);
        text->setAnchor({1, 1});
    }
    bubble->setPosition(place(para_.tipPos));
}

void GameGuidePanel::showTarget(Ref<Node> target) {
    setVisible("Node_noTarget", false);
    target->setPosition(node("guideNode")->position());
    target->setTouchEnabled(true);
    if (para_.forceGuide) target->setSwallowTouches(true);
    else letThrough(target);
    view()->addChild(target, 0);

    // An area of the same place, size and scale lies over the widget and hears the touch without
    // keeping it.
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
    node("guideNode")->setPosition(place(exit->worldPoint({exit->width() / 2, exit->height() / 2})));
    exit->onClick([this] { closeSoon(kNextFrame, true); });
}

void GameGuidePanel::hearDrags() {
    auto area = node("dragArea");
    AM::setSize(area);
    area->setOrder(kAboveTarget);
    auto tell = [this](std::function<void(Vec2)> GuidePara::*fn) {
        return [this, fn](const Touch& touch) {
            if (auto heard = para_.*fn) heard(touch.point);
        };
    };
    auto began = tell(&GuidePara::dragOnTouchBegan), ended = tell(&GuidePara::dragOnTouchEnded);
    // A cancelled drag is reported as ended, so whoever follows it is not left waiting.
    area->listenTouch({.began = [began](const Touch& touch) { return began(touch), true; },
                       .moved = tell(&GuidePara::dragOnTouchMoved),
                       .ended = ended,
                       .cancelled = ended});
}

void GameGuidePanel::closeSoon(double seconds, bool inWidget) {
    after(seconds, [this, inWidget] { removeSelf(inWidget); });
}

void GameGuidePanel::removeSelf(bool inWidget) {
    // Two closes can be due, the widget's in the next frame and the dimmed layer's after 0.1
    // seconds; only the first may call back.
    if (!there()) return;
    // Copied first, since closing may destroy the panel and para_ with it.
    auto closed = para_.closeCallback;
    close();
    if (closed) closed(inWidget);
}

namespace AM {
GameGuidePanel* createGuide(GuidePara para) {
    // Read before para is moved into the guide. The pointer returned does not own the guide.
    Node* parent = para.parent;
    if (!parent) return nullptr;
    auto guide = make<GameGuidePanel>(std::move(para));
    guide->setName("GameGuidePanel");
    parent->addChild(guide, 0);
    return guide;
}
}  // namespace AM
