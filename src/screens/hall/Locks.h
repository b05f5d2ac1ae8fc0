#pragma once
// How the hall shows what a new player may not use yet. A locked mode is dark under a padlock, which says what unlocks
// it; when it opens, the padlock springs, and a finger points at the mode. Other entrances carry a smaller lock, and
// then a mark until their first visit.

#include <map>

#include "engine/scene/Node.h"

class HallPanel;
class Skeleton;
struct ModeButton;

class Locks {
public:
    explicit Locks(HallPanel& hall) : hall_(hall) {}
    void addButtonLock();          // once the entrances stand
    void updateLockState(int id);  // a function (PD::funcEnums) has another state
    bool unlock(int id);           // springs a mode's padlock; false: it has none
    bool isIdle() const;           // no padlock springs, and Panels::calm()
    void checkSkinHouseGuide();    // nothing else waits or is open
    void showGuide(const ModeButton& mode);

private:
    void updateMode(const ModeButton& mode, int state);
    void unlockWhenIdle(const ModeButton& mode);
    void lock(const ModeButton& mode);
    void brighten(const ModeButton& mode);
    void onGuideClosed(const ModeButton& mode, bool inWidget);
    void updateEntrance(int id, Node& button, int state);
    void lockGuide();

    HallPanel& hall_;
    std::map<int, Node*> lockBtnEnums_;
    bool unlocking_ = false;
};
