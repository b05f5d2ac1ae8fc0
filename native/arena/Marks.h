#pragma once
// What a mode lays on the ground, and what falls from the sky.

#include "native/arena/Art.h"
#include "native/arena/Camera.h"

namespace arena {
class Marks {
public:
    Marks(const Match& match, Art& art);
    void onGround(Canvas& canvas, const Camera& camera, double age) const;  // below the snakes
    void inTheSky(Canvas& canvas, const Camera& camera) const;
    void onMap(Canvas& canvas, Vec2 middle, double scale) const;
    void atTheEdge(Canvas& canvas, const Camera& camera) const;  // where to look, in points of the screen
    Color colorOf(const Snake& snake) const { return art_.color(snake.skin); }  // of its land

private:
    void land(Canvas& canvas, Vec2 middle, double scale, double alpha, double line) const;
    void outline(Canvas& canvas, Vec2 middle, double scale, double line) const;
    void winding(Canvas& canvas, Vec2 middle, double scale, double alpha) const;
    void chevrons(Canvas& canvas, const Camera& camera, double age) const;
    void heart(Canvas& canvas, Vec2 middle, double wide, double glow) const;
    void walls(Canvas& canvas, const Camera& camera) const;
    void hole(Canvas& canvas, double age) const;
    void face(Canvas& canvas, Vec2 at, double radius) const;
    void rings(Canvas& canvas, const Camera& camera, double age) const;
    double ticks() const { return double(match_.world().ticks()); }
    double arrived() const;  // 0..1: at the heart, and how much of that has been seen

    const Match& match_;
    Art& art_;
    FrameRef ring_, ownRing_, fireball_, bomb_, parachute_, wall_, joint_, heart_, chevron_, hole_, pupil_;
    FrameRef largeHole_, largePupil_, largeRipple_;  // finer, where there is a hole that grows
};
}  // namespace arena
