#pragma once
// The finger guide dims the screen and shows a copy of one control, with a hand that points at it. A forced guide lets
// the player touch only this control. A free guide closes at any touch and lets the touch through. If there is no
// control to point at, the guide shows a notice with a button. A snake explains: its head is at the bubble, and the
// hand is its tail.

#include "src/parts/windows/BaseGame.h"

struct GuidePara {
    Node* parent = nullptr;
    bool forceGuide = false;
    std::optional<Vec2> pos;  // the middle of the control; this and all other points are world points
    // Bottom of the control's caption. The hand points no higher, so that it covers no text.
    std::optional<double> maxHandY;
    // Creates the copy of the control. In a forced guide the copy gets the tap, so clone it with its handlers. Without
    // a copy, the guide shows the notice.
    std::function<Ref<Node>()> createWidget;
    std::function<void(bool inWidget)> closeCallback;  // false if the player touched something else than the control

    bool alphaBg = false;           // leaves the screen as bright as it is
    std::optional<int> alphaBgNum;  // how dim the screen is, 0 to 255; replaces `alphaBg`
    bool showFade = false;
    std::string tipStr;
    Vec2 tipPos;
    std::string noTargetTipStr;
    std::optional<Vec2> noTargetTipPos;  // in the layout's coordinates
    std::optional<double> noTargetTipScale;
    bool donotPlayHand = false;
    double delaySeconds = 0;  // until the hand appears and the control can be tapped
    // Called for every touch on the screen.
    std::function<void(Vec2)> dragOnTouchBegan, dragOnTouchMoved, dragOnTouchEnded;
};

class GameGuidePanel : public BaseGame {
public:
    explicit GameGuidePanel(GuidePara para) : para_(std::move(para)) {}
    void onEnter() override;
    void onExit() override;
    void removeSelf(bool inWidget = false);
    // Hides `real` until the guide closes. Returns an empty node at its place, above the dimmed screen, for a bright
    // copy of it.
    Node* addLitStandIn(Node* real);

private:
    void dim();
    void showTip();
    void showSnake();
    bool placeBubbleBeside(double foot);
    std::optional<double> sideHandY();
    Vec2 pointFromSide(bool left, double y, double controlWidth);
    void showAfterDelay();
    void hideHallSnake();
    void placeBody(Vec2 neck, bool left);
    void showTarget(Ref<Node> target);
    void showNotice();
    void listenForDrags();
    void closeSoon(double seconds, bool inWidget);
    Vec2 toViewPoint(Vec2 world) const { return view()->localPoint(world); }

    GuidePara para_;
    bool beside_ = false;       // whether bubble and head are beside the control
    Vec2 wrist_;                // offset from the hand's position, to the side and down
    std::vector<Node*> rings_;  // of the body, from the tail to the head
    Weak<Node> hallSnake_;      // in the hall; hidden while the guide is open
};

namespace AM {
GameGuidePanel* createGuide(GuidePara para);
}
