#pragma once
// The guides of new players. The arena plays them and reports how far they are; the game shows what to do, and what the
// player has earned at the end.

#include "src/parts/windows/BaseGame.h"

// The end of both: a new skin, and a word to go with it.
class GuidePanelBase : public BaseGame {
protected:
    void showEnd(int64_t skin, std::function<void()> taken);  // the button is dead from the tap on
};

// The first match: steer, boost, eat, win.
class GuidePanel : public GuidePanelBase {
public:
    enum Step : int { intro, direction, boost, eat, kill, theEnd };

    GuidePanel() { setName("GuidePanel"); }
    void onEnter() override;
    void setCurStep(int step, const Json& report = {});  // as the arena tells it

private:
    void showIntro();
    void showHint(const Json& report);
    void showHand(const Json& report);
    void praise();
    void finish();
    void askToSkip();

    int step_ = intro;
    int hintTimer_ = 0;  // a hint that comes a little later
};

// The end of the first black-hole match.
class GuidePanel_HD : public GuidePanelBase {
public:
    GuidePanel_HD() { setName("GuidePanel_HD"); }
    void onEnter() override;

private:
    void claimReward();
    void leave();

    Weak<BaseGame> question_;  // whether to try again
};
