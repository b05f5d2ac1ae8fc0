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
    void hear(const std::string& word);
    void taskDone();
    void playerDied(const Death& death);
    void revive();
    bool paused() const { return held_ || step_ == intro || step_ == theEnd; }

private:
    enum Step { intro, direction, boost, eat, kill, theEnd };
    void start(int step);
    void tell(int step, bool over = false);
    bool taskFulfilled();
    Snake* actor() const;
    void send(double length, double aside);
    void encircle(Snake& hunter);
    void runInto(Snake& victim);

    Match& match_;
    int step_ = intro;
    int ticks_ = 0;        // since the step began, or the last thing in it
    bool over_ = false;    // the task is done; the game's word is awaited
    bool called_ = false;  // it has come
    bool held_ = false;    // the game asks whether to skip it all
    double done_ = 0, lastHeading_ = 0;
    enum class Fall : uint8_t { ahead, lying, had } fall_ = Fall::ahead;  // the one death that shows what a revival is
    int actor_ = kNobody;  // a computer snake that plays its part: first it encircles the player, then another falls to
                           // the player
    int backTicks_ = 0;    // until the snake comes back by itself
};
}  // namespace arena
