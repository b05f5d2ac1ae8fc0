#pragma once
// What players wear besides the skin: the pendant that trails beside the head, and the kill effect that blooms where they
// have beaten somebody.

#include <map>
#include <vector>

#include "native/arena/Art.h"
#include "native/arena/Match.h"

namespace arena {
class Finery {
public:
    explicit Finery(Match& match);

    void tick();
    void pendant(Canvas& canvas, const Snake& snake, double age) const;
    void blooms(Canvas& canvas) const;

private:
    struct Worn {
        std::vector<FrameRef> pendant;  // from the string to the charm
        FrameRef sign;                  // of the effect
    };
    struct Bloom {
        FrameRef sign;
        Vec2 at;
        double radius, age = 0;  // of the beaten one
    };

    Match& match_;
    std::map<int, Worn> worn_;  // by the snake: the player's, and everybody's in a room
    FrameRef rope_;             // between a pendant's parts, where somebody wears one
    std::vector<Bloom> blooms_;
};
}  // namespace arena
