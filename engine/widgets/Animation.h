#pragma once
// What a file in res/animations/ says: the pictures of an animation and its clips, each with a length and a simple
// motion. Skeleton plays them.

#include <map>
#include <memory>
#include <string>
#include <vector>

#include "engine/draw/Frame.h"

class Canvas;

// Where a part stands at one moment, compared with its rest.
struct Pose {
    Vec2 shift;  // in shares of its height
    Vec2 scale{1, 1};
    double turn = 0;  // degrees, clockwise
    double opacity = 1;
    Vec2 spread{1, 1};  // its distance from the middle, as shares of the usual
    double pivot = 0;   // what stays in place when it stretches and turns: -0.5 the foot, 0.5 the top
    Pose& operator+=(const Pose& other);
};

// A pose `seconds` into a clip of that length. All but the entrances are the same at both ends, so a clip can loop.
using Motion = Pose (*)(double seconds, double length);
Motion findMotion(std::string_view name);  // null if there is none
using Motions = std::vector<Motion>;       // several at once add up

struct Animation {
    struct Part {
        std::string picture, emoji;
        Vec2 at;
        Size size;                             // none: the picture's own
        double delay = 0;                      // seconds behind the others, for waves
        Motions motions;                       // its own, in place of the clip's
        Motions extraMotions;                  // added to the clip's
        std::vector<std::string> onlyInClips;  // the clips in which it is seen; none: all
        bool additive = false;
    };
    struct Clip {
        double seconds = 0;
        Motions motions;
        std::string name;
    };
    using PartPictures = std::vector<FrameRef>;  // the pictures of the parts; whoever shows them holds them

    std::vector<Part> parts;  // from back to front
    std::map<std::string, Clip, std::less<>> clips;

    std::shared_ptr<const PartPictures> partPictures();
    void draw(Canvas&, const PartPictures& look, const Clip* clip, double seconds) const;

    static std::string file(std::string_view name);  // its path, whatever ending is asked for; "" if there is none
    static std::shared_ptr<Animation> find(
        const std::string& name);  // null when missing or malformed, which is told once
    static bool loaded(const std::string& name);

private:
    std::shared_ptr<const PartPictures> partPictures_;
};
