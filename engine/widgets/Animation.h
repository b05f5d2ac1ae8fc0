#pragma once
// What a line of res/animations/ says: the pictures of an animation and its clips, with a simple motion for each. Skeleton plays it.

#include <map>
#include <memory>
#include <string>
#include <vector>

#include "engine/draw/Pictures.h"

class Canvas;

// Where a part stands at one moment, compared with its rest. Lengths in shares of its height.
struct Pose {
    Vec2 shift, scale{1, 1};
    double turn = 0, opacity = 1;  // clockwise degrees
    double pivot = 0;              // the height that stays in place when it stretches and turns: -0.5 the foot, 0.5 the top
};

// Still, pop, swing ... `seconds` into a clip of this length. All but the entrances are the same at both ends, so they can loop.
using Motion = Pose (*)(double seconds, double length);
Motion findMotion(std::string_view name);  // null if there is none

struct Animation {
    struct Part {
        std::string picture, emoji, text;
        Vec2 at;
        Size size;          // none: the picture's own
        double delay = 0;   // seconds behind the others, for waves
        Motion motion = nullptr;  // its own, in place of the clip's
        bool additive = false;
    };
    struct Clip {
        double seconds = 0;
        Motion motion = nullptr;
    };

    std::string name;
    std::vector<Part> parts;
    std::map<std::string, Clip, std::less<>> clips;

    // The parts' pictures; whoever shows them holds them.
    using Look = std::vector<FrameRef>;
    std::shared_ptr<const Look> look() const;
    void draw(Canvas&, const Look& look, const Clip* clip, double seconds) const;

    static std::shared_ptr<Animation> find(const std::string& name);  // null when missing or malformed
    static std::string path(std::string_view name);                   // "" when there is none; any ending may be asked for
};
