#pragma once
// What players wear besides the skin: the pendant that trails beside the head, and the kill effect that blooms where they
// have beaten somebody.

#include <map>
#include <vector>

#include "native/arena/Art.h"
#include "native/arena/Match.h"

namespace arena {
class Cosmetics {
public:
    explicit Cosmetics(Match& match);

    void tick();
    void drawPendant(Canvas& canvas, const Snake& snake, double age) const;
    void drawKillEffects(Canvas& canvas) const;

private:
    struct Worn {
        std::vector<FrameRef> pendant;  // from the string to the charm
        FrameRef killEffect;            // of the effect
    };
    struct KillEffect {
        FrameRef picture;
        Vec2 at;
        double radius, age = 0;  // of the beaten one
    };

    Match& match_;
    std::map<int, Worn> worn_;  // by the snake: the player's, and everybody's in a room
    FrameRef rope_;             // between a pendant's parts, where somebody wears one
    std::vector<KillEffect> killEffects_;
};
}  // namespace arena
