#pragma once
// The pictures and clips of a file in res/animations/. Skeleton plays them.

#include <map>
#include <memory>
#include <string>
#include <vector>

#include "engine/draw/Frame.h"

class Canvas;

// The pose of a part at one moment, relative to its place in the file.
struct Pose {
    Vec2 shift;  // as a share of the part's height
    Vec2 scale{1, 1};
    double turn = 0;  // degrees, clockwise
    double opacity = 1;
    Vec2 spread{1, 1};  // factors for the part's distance from the animation's centre
    // The height that stays in place when the part stretches and turns: -0.5 is its bottom, 0 its centre, 0.5 its top.
    double pivot = 0;
    Pose& operator+=(const Pose& other);
};

// Returns the pose `seconds` after the start of a clip that lasts `length` seconds. Except for the entrances "pop" and
// "rise", motions end as they began, so that the clip can loop.
using Motion = Pose (*)(double seconds, double length);
Motion findMotion(std::string_view name);  // null if there is none
using Motions = std::vector<Motion>;       // played together; their poses are combined

struct Animation {
    struct Part {
        std::string picture, emoji;
        Vec2 at;                               // the part's centre, from the animation's centre
        Size size;                             // empty: the picture's own
        double delay = 0;                      // seconds behind the other parts, for waves
        Motions motions;                       // replace those of the clip
        Motions extraMotions;                  // added to those of the clip
        std::vector<std::string> onlyInClips;  // the clips in which the part is visible; empty: all
        bool additive = false;
    };
    struct Clip {
        double seconds = 0;
        Motions motions;
        std::string name;
    };
    using PartPictures = std::vector<FrameRef>;  // one for each part, null if it has none

    std::vector<Part> parts;  // from back to front
    std::map<std::string, Clip, std::less<>> clips;

    std::shared_ptr<const PartPictures> partPictures();
    void draw(Canvas&, const PartPictures& pictures, const Clip* clip, double seconds) const;

    // Returns the path of the animation's file; `name` may have another ending. Returns "" if there is no file.
    static std::string file(std::string_view name);
    // Returns null if the file is missing or malformed, and logs that once.
    static std::shared_ptr<Animation> find(const std::string& name);
    static bool isLoaded(const std::string& name);

private:
    std::shared_ptr<const PartPictures> partPictures_;
};
