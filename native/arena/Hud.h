#pragma once
// The figures over the arena: length, kills, ranking, map, the clock of a timed match, and what has just happened.

#include "engine/scene/Node.h"
#include "native/arena/MatchRenderer.h"

class Text;

namespace arena {
class Hud : public Node {
public:
    Hud(Match& match, const MatchRenderer& look, Node& names);
    void onEnter() override;
    void tick();

private:
    void write();
    void updateFigures();
    void countDown();
    bool isCountingDown() const;
    void announceMilestone();
    void writeRanking();
    void writeRace();
    void writeNames();
    void showGoal();
    void showBang(const Death& death);
    void showNews();
    void showEnd();
    void say(const std::string& text, Color color = {}, double seconds = 1.1);
    void sayLarge(const std::string& text, Color color, double seconds);
    void show(Text* line, const std::string& text, Color color, double seconds);
    void fadeMessage();
    Text* text(const char* name) const;

    Match& match_;
    const MatchRenderer& renderer_;
    Node& names_;  // the snakes' names stand in it
    int ticks_ = 0;
    int length_ = 0, kills_ = 0, percent_ = 0;  // as written
    double milestone_ = 500, todaysBest_ = 0;   // lengths that are worth a word; 0: none
    int secondsLeft_ = -1;                      // as written, too
    bool showingDeath_ = false;                 // the player, and reads who it was
    bool ended_ = false;                        // the last word is said
    int placeMilestone_ = 10;                   // of the ranking, too
    int newsTicks_ = 0;                         // until a kill may be told
    std::string killNews_;                      // ... that waits for this
};
}  // namespace arena
