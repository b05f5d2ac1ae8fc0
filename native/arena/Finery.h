#pragma once
// What the player wears besides the skin: the pendant that trails beside the head, and the kill effect that blooms where
// the player has beaten somebody.

#include <vector>

#include "native/arena/Art.h"
#include "native/arena/Match.h"

namespace arena {
class Finery {
public:
    explicit Finery(Match& match);

    void tick();
    void pendant(Canvas& canvas, double age) const;
    void blooms(Canvas& canvas) const;

private:
    struct Bloom {
        Vec2 at;
        double radius, age = 0;  // of the beaten one
    };

    Match& match_;
    std::vector<FrameRef> pendant_;  // from the string to the charm
    FrameRef sign_;                  // of the effect
    std::vector<Bloom> blooms_;
};
}  // namespace arena
