#pragma once
// The guides in a new player's first matches. The arena runs the guide and reports its steps. These panels show the
// hints, and the reward at the end.

#include "src/parts/windows/BaseGame.h"

// The last screen of a guide shows a new skin and a text.
class GuidePanelBase : public BaseGame {
protected:
    // `onClaim`: called when the player taps the button, which is disabled from then on
    void showEnd(int64_t skin, std::function<void()> onClaim);
};

// Guides the player through the very first match: steering, boosting, eating and killing.
class GuidePanel : public GuidePanelBase {
public:
    enum Step : int { intro, direction, boost, eat, kill, theEnd };

    GuidePanel() { setName("GuidePanel"); }
    void onEnter() override;
    void setCurStep(int step, const Json& report = {});  // `report`: the arena's notice about the step

private:
    void showIntro();
    void showHint(const Json& report);
    void showHand(const Json& report);
    void praise();
    void finish();
    void askToSkip();

    int step_ = intro;
    int hintTimer_ = 0;  // until the next hint or step
};

// Gives the player a reward after the guide in the first black-hole match.
class GuidePanel_HD : public GuidePanelBase {
public:
    GuidePanel_HD() { setName("GuidePanel_HD"); }
    void onEnter() override;

private:
    void claimReward();
    void leave();

    Weak<BaseGame> question_;  // asks whether to try again
};
