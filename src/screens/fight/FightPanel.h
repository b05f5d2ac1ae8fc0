#pragma once
// The fight state: the native arena plays the match below this panel, which turns its reports into revive offers,
// results and guides. A further mode on the device is a row in SkipPanel.cpp, its fields in FightStart.cpp, and two screens on
// RevivePanel and ResultsPanel that bring a row each.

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

    // For the revive offers: revives by advert so far, and when the match began and the player fell last
    // (device clock, seconds).
    int adFuhuoTimes = 0;
    int64_t fightTime1 = 0, fightTime2 = 0;
    static FightPanel* current() { return dynamic_cast<FightPanel*>(MainScene::panel(MainScene::fight)); }

private:
    void prepare();
    void startArena();
    void showWifi();
    void offerRevive(const Json& offer);
    void cancelReviveOffer();

    int offerTimer_ = 0, guidedReviveTimer_ = 0;  // delayed
    Weak<Node> question_, connectQuestion_;
    int64_t connectingSince_ = 0;  // since then, by the player's wish
    bool finished_ = false;        // one results panel a match
};
