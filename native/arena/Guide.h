#pragma once
// Leads a new player through the first match: steering, boosting, eating, a first death with a revival, and a first
// kill. The game shows the hints, and tells the guide when to continue.

#include "native/arena/Match.h"

namespace arena {
class Guide {
public:
    explicit Guide(Match& match) : match_(match) {}

    void begin();
    void tick();  // between `Field::think` and `Field::move`
    void handleCommand(const std::string& command);
    void completeTask();
    void playerDied(const Death& death);
    void revive();
    bool isPaused() const { return skipDialogOpen_ || step_ == intro || step_ == theEnd; }

private:
    enum Step { intro, direction, boost, eat, kill, theEnd };
    void startStep(int step);
    void notifyStep(int step, bool taskDone = false);
    bool taskFulfilled();
    Snake* actor() const;
    void sendActor(double length, double distance);
    void encircle(Snake& hunter);
    void runInto(Snake& victim);

    Match& match_;
    int step_ = intro;
    int ticks_ = 0;               // since the step began, or since its last event
    bool taskDone_ = false;       // the guide waits until the game continues
    bool nextStepAsked_ = false;  // the game wants to continue
    bool skipDialogOpen_ = false;
    double progress_ = 0, lastHeading_ = 0;
    enum class FirstDeath : uint8_t {
        pending,
        dead,
        revived
    } firstDeath_ = FirstDeath::pending;  // it teaches the player what a revival is
    // A computer snake with a task: the first one encircles the player, and the others run into the player's body.
    int actor_ = kNobody;
    int reviveTicks_ = 0;  // until the player's snake revives by itself
};
}  // namespace arena
