#pragma once
// The finger guide: the screen turns dim, a copy of one control stands above it with a pointing hand. A forced guide
// lets the player touch only that control; a free one closes at any touch and lets the touch through. Where there is
// nothing to point at, a notice with a button takes its place. The snake that explains has its head over the bubble and
// the hand at its tail.

#include "src/parts/windows/BaseGame.h"

struct GuidePara {
    Node* parent = nullptr;
    bool forceGuide = false;
    std::optional<Vec2> pos;         // of the control's middle; all places are world points
    std::optional<double> maxHandY;  // the foot of its name: the hand points no higher, so that it covers no word
    // The copy of the control, with its handlers in a forced guide, where it takes the tap. None: the notice.
    std::function<Ref<Node>()> createWidget;
    std::function<void(bool inWidget)> closeCallback;  // false: a free guide was closed by a touch elsewhere

    bool alphaBg = false;           // not dim at all
    std::optional<int> alphaBgNum;  // or just so dim: 0 to 255
    bool showFade = false;
    std::string tipStr;
    Vec2 tipPos;
    std::string noTargetTipStr;
    std::optional<Vec2> noTargetTipPos;  // in the layout
    std::optional<double> noTargetTipScale;
    bool donotPlayHand = false;
    double delaySeconds = 0;  // seconds until the hand comes and the control can be tapped
    std::function<void(Vec2)> dragOnTouchBegan, dragOnTouchMoved, dragOnTouchEnded;  // for every touch on the screen
};

class GameGuidePanel : public BaseGame {
public:
    explicit GameGuidePanel(GuidePara para) : para_(std::move(para)) {}
    void onEnter() override;
    void onExit() override;
    void removeSelf(bool inWidget = false);
    // Where another `real` stands for it, not dim, as long as the guide is open. However that ends, `real` is back.
    Node* addLitStandIn(Node* real);

private:
    void dim();
    void showTip();
    void showSnake();
    bool standBeside(double foot);
    std::optional<double> lyingHandY();
    Vec2 layHand(bool left, double y, double wide);
    void showAfterDelay();
    void hideHallSnake();
    void placeBody(Vec2 neck, bool left);
    void showTarget(Ref<Node> target);
    void showNotice();
    void listenForDrags();
    void closeSoon(double seconds, bool inWidget);
    Vec2 toViewPoint(Vec2 world) const { return view()->localPoint(world); }

    GuidePara para_;
    bool beside_ = false;       // bubble and head stand beside the control
    Vec2 wrist_;                // from the hand's place
    std::vector<Node*> rings_;  // of the body, from the tail on
    Weak<Node> hallSnake_;      // where the hall's snake is missing meanwhile
};

namespace AM {
GameGuidePanel* createGuide(GuidePara para);
}
