#pragma once
// Draws what players wear besides the skin: a pendant that hangs beside the body, and an effect at the place of a kill.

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
        std::vector<FrameRef> pendant;  // from the top to the charm
        FrameRef killEffect;
    };
    struct KillEffect {
        FrameRef picture;
        Vec2 at;
        double radius, age = 0;  // of the killed snake
    };

    Match& match_;
    std::map<int, Worn> worn_;  // by snake: what the player wears, and in a room everybody
    FrameRef rope_;             // between the parts of a pendant; null if nobody wears one
    std::vector<KillEffect> killEffects_;
};
}  // namespace arena
