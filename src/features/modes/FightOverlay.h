#pragma once
// What the native arena's notices need of the fight overlay, whichever match it shows.

#include <string>

#include "src/base/hub/MainScene.h"

class FightOverlay {
public:
    virtual ~FightOverlay() = default;
    virtual void showFuHuo(const std::string& value) = 0;     // a revive is offered; empty: no more
    virtual void showFinish(const std::string& value) = 0;    // the match is over
    virtual void doGuideLogic(const std::string& value) = 0;  // a step of the new player's guide
    virtual void doGuideFuhuo(const std::string& value) = 0;
    virtual void doGuideLogic_hd() = 0;              // the black-hole guide has ended
    virtual void askToLeave() = 0;                   // a match played alone
    virtual void askAboutConnection(bool gone) = 0;  // the room's server is silent for long, or is heard again
    virtual void reGetGameData() = 0;                // the fight server is back: go on with the running match
    virtual void sendNativeGameLog(const std::string& value) = 0;  // the match log, to be uploaded

    static FightOverlay* current() { return dynamic_cast<FightOverlay*>(MainScene::panel(MainScene::fight)); }
};
