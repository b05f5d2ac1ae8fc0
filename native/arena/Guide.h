#pragma once
// Leads a new player through the first match: steer, boost, eat; a first death, with its revival; a first kill. The
// game shows the hints and sends the word to go on.

#include "native/arena/Match.h"

namespace arena {
class Guide {
public:
    explicit Guide(Match& match) : match_(match) {}

    void begin();
    void tick();  // after the computer snakes have been steered, before the world moves on
    void handleCommand(const std::string& word);
    void completeTask();
    void playerDied(const Death& death);
    void revive();
    bool paused() const { return skipAsked_ || step_ == intro || step_ == theEnd; }

private:
    enum Step { intro, direction, boost, eat, kill, theEnd };
    void startStep(int step);
    void notifyStep(int step, bool over = false);
    bool taskFulfilled();
    Snake* actor() const;
    void sendActor(double length, double aside);
    void encircle(Snake& hunter);
    void runInto(Snake& victim);

    Match& match_;
    int step_ = intro;
    int ticks_ = 0;               // since the step began, or the last thing in it
    bool taskDone_ = false;       // the task is done; the game's word is awaited
    bool nextStepAsked_ = false;  // it has come
    bool skipAsked_ = false;      // the game asks whether to skip it all
    double progress_ = 0, lastHeading_ = 0;
    enum class FirstDeath : uint8_t {
        pending,
        dead,
        revived
    } firstDeath_ = FirstDeath::pending;  // the one death that shows what a revival is
    int actor_ = kNobody;  // a computer snake that plays its part: first it encircles the player, then another falls to
                           // the player
    int reviveTicks_ = 0;  // until the snake comes back by itself
};
}  // namespace arena
