#pragma once
// The figures over the arena: length, kills, ranking, map, the clock of a timed match, and what has just happened.

#include "engine/scene/Node.h"
#include "native/arena/Look.h"

class Text;

namespace arena {
class Hud : public Node {
public:
    Hud(Match& match, const Look& look);
    void onEnter() override;
    void tick();

private:
    void write();
    void writeRanking();
    void writeNames();
    void hearDeaths();
    void say(const std::string& text);
    Text* text(const char* name) const;

    Match& match_;
    const Look& look_;
    Node* names_ = nullptr;
    int ticks_ = 0;
    double milestone_ = 0;
};
}  // namespace arena
