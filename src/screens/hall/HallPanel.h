#pragma once
// The hall, the screen between matches. It shows the player's name, snake and money, and has the entrances to the modes
// and to all other features. It is built again at each visit. Data that must last longer are in PD.
//
// Its parts have their own files: the tables of entrances and modes, the locks on them, the data from the server, and
// the windows that open by themselves. These windows, and most of the features' windows, are in the node `popPanel`
// (Panels::open).

#include "src/parts/windows/BaseGame.h"
#include "src/screens/hall/ButtonBar.h"
#include "src/screens/hall/FamilyEvent.h"
#include "src/screens/hall/HallSnake.h"
#include "src/screens/hall/Locks.h"
#include "src/screens/hall/PopQueue.h"
#include "src/screens/hall/Refresh.h"
#include "src/screens/hall/ReviveCards.h"

class Skeleton;
struct BarEntrance;
struct Entrance;
struct ModeButton;

class HallPanel : public BaseGame {
public:
    HallPanel();
    static HallPanel* current();  // null outside the hall
    void onEnter() override;
    void onExit() override;
    void keyPressed() override {}
    bool keyReleased(bool isSup = false) override;

    // --- For features that change their entrance
    ByName bg{nullptr};                                                      // the nodes of the hall
    ByName button(const char* name) const { return ByName(bg.node(name)); }  // the nodes of a button
    void showDot(const char* button, bool on);                               // shows or hides the button's red dot
    ButtonBar bar;                                                           // at the lower right
    // Shows or hides an entrance and its red dot. Does nothing outside of the hall.
    static void setEntrance(const char* name, bool shown, bool dot);
    void sortBtns();  // arranges the entrances at the right; call it when one was shown or hidden
    void refushHall() { refresh.refushHall(); }
    void refreshInBackground() { refresh.requestInBackground(); }
    void showTier() { refresh.showTier(); }
    PopQueue pops{*this};
    Locks locks{*this};

    // --- For the hall's own parts
    void blockTouches(bool on);                 // covers the hall; each `true` needs its own `false`
    const ModeButton* mode(int feature) const;  // null if the feature isn't a mode
    Skeleton* modeAnimation(const ModeButton& mode) const;
    void setDailyRewards(int endless, int live);  // for the daily total of each mode; 1: a reward can be claimed
    bool haveShowPopAward = false;                // whether the window for the daily rewards was queued
    bool bagSeen = false;                         // the player has opened the bag, so its dot stays hidden
    void showDay7();
    void showBlackHoleSeason(const Json& id);
    void showOneYuanTime(std::optional<int64_t> ends);  // shows the countdown of this offer; without a time, hides it
    void showSeason();                                  // the number of the ranked teams' season

private:
    // In HallPanel.cpp
    void initHall();
    void showGifts();
    void listenMsg();
    void beginDay();
    void checkUnlocksAndMail();
    void applySettings(const Json& settings);
    void flyBox();

    // In HallView.cpp
    void showHall();
    void fitScreen();
    void showHeader();
    void showHead();
    void showHeadBox();
    void showFriendDot();
    void showBagDot();
    void showModes();
    void showEntrances();
    void showBar();
    void wireEntrance(const Entrance& entrance, const char* button, double gapSeconds);
    void openEntrance(const Entrance& entrance);
    void showLenBox();
    void queuePosters();
    void playOpeningAnimation();
    void showVipPrivilege();
    void updateMoreBtnShow();

    Refresh refresh{*this};
    ReviveCards reviveCards{*this};
    HallSnake skin{*this};
    FamilyEventEntrance familyEvent{*this};
    int endlessDailyReward_ = 0, liveDailyReward_ = 0;
    int touchBlocks_ = 0, familyDotNumber_ = 0;
    bool day7Tracked_ = false;
};
