#pragma once
// The hall, where the player stands between matches: who one is and what one owns, the ways into each mode, and the
// entrances to everything else. Each time it is built anew; what must last is the player's data (PD).
//
// Its parts stand beside it: rows of entrances and modes, the locks on them, what the server tells, and the windows that
// open by themselves. Those windows and most features' own stand in the node `popPanel` (Panels::open).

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

    // --- For features that change an entrance of theirs
    ByName bg{nullptr};                                                      // the hall's nodes
    ByName button(const char* name) const { return ByName(bg.node(name)); }  // what stands on one
    void showDot(const char* button, bool on);                               // something waits behind it
    ButtonBar bar;                                                           // lower right
    // One of them; a feature need not ask whether there is a hall.
    static void setEntrance(const char* name, bool shown, bool dot);
    void sortBtns();  // the entrances at the right, after one was shown or hidden
    void refushHall() { refresh.refushHall(); }
    void showTier() { refresh.showTier(); }
    PopQueue pops{*this};
    Locks locks{*this};

    // --- For the hall's own parts
    void blockTouches(bool on);                             // nothing takes a touch, until as often taken away
    const ModeButton* mode(int function) const;             // null for a function that is no mode
    Skeleton* modeAnimation(const ModeButton& mode) const;  // a mode's animation
    void setDailyRewards(int endless, int live);            // 1: something can be claimed
    bool haveShowPopAward = false;                          // ... and its window has been queued
    bool bagSeen = false;                                   // the dot on the bag has led there
    void showDay7();
    void showBlackHoleSeason(const Json& id);
    void showOneYuanTime(std::optional<int64_t> ends);  // by the server's clock; none: it has been bought
    void showSeason();                                  // of the ranked teams

private:
    // The shell
    void initHall();
    void showGifts();
    void listenMsg();
    void beginDay();
    void checkUnlocksAndMail();
    void applySettings(const Json& told);
    void flyBox();

    // The view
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
    void wireEntrance(const Entrance& entrance, const char* button, double guard);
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
    int touchBlocks_ = 0, familyDot_ = 0;
    bool day7Tracked_ = false;
};
