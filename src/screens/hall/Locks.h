#pragma once
// Shows in the hall which features a new player can't use yet. A locked mode is dark, with a padlock and the condition
// that unlocks it. When it is unlocked, the padlock opens and a finger guide points at the mode. Other entrances have a
// smaller lock, and then a mark until the player's first visit.

#include <map>

#include "engine/scene/Node.h"

class HallPanel;
class Skeleton;
struct ModeButton;

class Locks {
public:
    explicit Locks(HallPanel& hall) : hall_(hall) {}
    void addButtonLock();          // call it when the entrances exist
    void updateLockState(int id);  // shows the new state of a feature (PD::funcEnums)
    bool unlock(int id);           // opens the padlock of a mode; false if it has none
    bool isIdle() const;           // whether no padlock is opening, and Panels::isHallIdle()
    void checkSkinHouseGuide();    // shows the guide if it is due and nothing else is open or queued
    void showGuide(const ModeButton& mode);

private:
    void updateMode(const ModeButton& mode, int state);
    void unlockWhenIdle(const ModeButton& mode);
    void lock(const ModeButton& mode);
    void onUnlocked(const ModeButton& mode);
    void brighten(const ModeButton& mode);
    void onGuideClosed(const ModeButton& mode, bool inWidget);
    void updateEntrance(int id, Node& button, int state);
    void lockGuide();

    HallPanel& hall_;
    std::map<int, Node*> lockBtnEnums_;  // the buttons of features other than modes
    bool unlocking_ = false;
};
