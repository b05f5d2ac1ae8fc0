#pragma once
// The figures over the arena: length, kills, ranking, map, the clock of a timed match, and what has just happened.

#include "engine/scene/Node.h"
#include "native/arena/Look.h"

class Text;

namespace arena {
class Hud : public Node {
public:
    Hud(Match& match, const Look& look, Node& names);
    void onEnter() override;
    void tick();

private:
    void write();
    void count();
    void countDown();
    bool countsOut() const;
    void praise();
    void writeRanking();
    void writeRace();
    void writeNames();
    void showGoal();
    void burst(const Death& death);
    void tellNews();
    void tellEnd();
    void say(const std::string& text, Color color = {}, double seconds = 1.1);
    void sayLarge(const std::string& text, Color color, double seconds);
    void show(Text* line, const std::string& text, Color color, double seconds);
    void hush();
    Text* text(const char* name) const;

    Match& match_;
    const Look& look_;
    Node& names_;  // the snakes' names stand in it
    int ticks_ = 0;
    int length_ = 0, kills_ = 0, share_ = 0;  // as written
    double milestone_ = 500, today_ = 0;      // lengths that are worth a word; 0: none
    int secondsLeft_ = -1;                    // as written, too
    bool falls_ = false;                      // the player, and reads who it was
    bool ended_ = false;                      // the last word is said
    int place_ = 10;                          // of the ranking, too
    int newsTicks_ = 0;                       // until a kill may be told
    std::string beaten_;                      // ... that waits for this
};
}  // namespace arena
