#pragma once
// Shows the figures over the arena (length, kills, ranking, map, clock), and messages about what has just happened.

#include "engine/scene/Node.h"
#include "native/arena/MatchRenderer.h"

class Text;

namespace arena {
class Hud : public Node {
public:
    Hud(Match& match, const MatchRenderer& renderer, Node& names);
    void onEnter() override;
    void tick();

private:
    struct WaitingMessage {
        std::string words;  // empty: none
        double since = 0;   // in match time
    };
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
    void showWaitingMessage();
    void addNews(const std::string& words);
    void sayNews(const std::string& words);
    void showEnd();
    void say(const std::string& text, Color color = {}, double seconds = 1.1);
    void sayLarge(const std::string& text, Color color, double seconds);
    void show(CheckedPtr<Text> line, const std::string& text, Color color, double seconds);
    void fadeMessage();
    CheckedPtr<Text> text(const char* name) const;

    Match& match_;
    const MatchRenderer& renderer_;
    Node& names_;  // holds the snakes' names
    int ticks_ = 0;
    int length_ = 0, kills_ = 0, percent_ = 0;  // as shown
    double milestone_ = 500, todaysBest_ = 0;   // the lengths to announce next; 0: none
    int secondsLeft_ = -1;                      // as shown
    bool showingDeath_ = false;                 // in the last tick
    bool ended_ = false;                        // the ending has been announced
    int placeMilestone_ = 10;                   // the place in the ranking to announce next
    int readingTicks_ = 0;                      // until the player has read the message
    bool isKillShown_ = false;                  // the message is about a kill, so the next kill may replace it at once
    WaitingMessage nextNews_, killNews_;        // `killNews_`: about kills
};
}  // namespace arena
