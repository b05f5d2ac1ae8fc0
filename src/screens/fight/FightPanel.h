#pragma once
// The screen of a match (state `fight`). The native arena adds its view to this panel, and the panel opens the revive
// offers, the results and the guides that the arena asks for.
//
// A new solo mode needs a row in SkipPanel.cpp, its fields in FightStart.cpp, and two screens derived from RevivePanel
// and ResultsPanel.

#include <optional>

#include "src/features/modes/FightOverlay.h"
#include "src/parts/windows/BaseGame.h"

class FightPanel : public BaseGame, public FightOverlay {
public:
    FightPanel();
    void onEnter() override;
    void onExit() override;

    void showFuHuo(const std::string& value) override;
    void showFinish(const std::string& value) override;
    void doGuideLogic(const std::string& value) override;
    void doGuideLogic_hd() override;
    void doGuideFuhuo(const std::string& value) override;
    void askToLeave() override;
    void askAboutConnection(bool gone) override;
    void reGetGameData() override;
    void sendNativeGameLog(const std::string& value) override;

    // Used by the revive offers: the number of revivals by ad in this match, when it began, and when the player last
    // died (device clock, in seconds).
    int adFuhuoTimes = 0;
    int64_t fightTime1 = 0, fightTime2 = 0;
    static FightPanel* current() { return dynamic_cast<FightPanel*>(MainScene::panel(MainScene::fight)); }

private:
    void prepare();
    void startArena();
    void showWifi();
    void offerRevive(const Json& offer);
    void cancelReviveOffer();

    int offerTimer_ = 0, guidedReviveTimer_ = 0;  // delays before a revive offer opens
    Weak<Node> question_, connectQuestion_;
    int64_t connectingSince_ = 0;  // when the player last chose to reconnect, in seconds
    bool finished_ = false;        // the match is over, and its results open only once
};
