#pragma once
// Interface of the match screen (`FightPanel`), to which lower layers pass notices of the native arena.

#include <string>

#include "src/base/hub/MainScene.h"

class FightOverlay {
public:
    virtual ~FightOverlay() = default;
    virtual void showFuHuo(const std::string& value) = 0;     // offers a revival; an empty `value` withdraws the offer
    virtual void showFinish(const std::string& value) = 0;    // the match is over; `value` holds its result
    virtual void doGuideLogic(const std::string& value) = 0;  // a step of the new player's guide
    virtual void doGuideFuhuo(const std::string& value) = 0;  // offers a revival within the new player's guide
    virtual void doGuideLogic_hd() = 0;                       // the guide of the black-hole mode has ended
    virtual void askToLeave() = 0;                            // asks whether the player really wants to leave
    virtual void askAboutConnection(bool gone) = 0;  // `gone`: nothing has come from the match server for a while
    virtual void reGetGameData() = 0;                // reconnected to the match server: continues the match
    virtual void sendNativeGameLog(const std::string& value) = 0;  // uploads the arena's log of the match

    static FightOverlay* current() { return dynamic_cast<FightOverlay*>(MainScene::panel(MainScene::fight)); }
};
