#pragma once
// What a mode lays on the ground, and what falls from the sky.

#include "native/arena/Art.h"
#include "native/arena/Camera.h"

namespace arena {
class ChallengeRenderer {
public:
    ChallengeRenderer(const Match& match, Art& art);
    void drawGround(Canvas& canvas, const Camera& camera, double age) const;  // below the snakes
    void drawSky(Canvas& canvas, const Camera& camera) const;
    void drawMap(Canvas& canvas, Vec2 middle, double scale) const;
    void drawHoleHint(Canvas& canvas, const Camera& camera) const;  // where to look, in points of the screen
    Color landColor(const Snake& snake) const { return art_.color(snake.skin); }  // of its land

private:
    void drawLand(Canvas& canvas, Vec2 middle, double scale, double alpha, double line) const;
    void drawOutline(Canvas& canvas, Vec2 middle, double scale, double line) const;
    void drawSpiral(Canvas& canvas, Vec2 middle, double scale, double alpha) const;
    void drawChevrons(Canvas& canvas, const Camera& camera, double age) const;
    void drawHeart(Canvas& canvas, Vec2 middle, double wide, double glow) const;
    void drawWalls(Canvas& canvas, const Camera& camera) const;
    void drawHole(Canvas& canvas, double age) const;
    void drawHoleFace(Canvas& canvas, Vec2 at, double radius) const;
    void drawStrikeRings(Canvas& canvas, const Camera& camera, double age) const;
    double ticks() const { return double(match_.world().ticks()); }
    double endingProgress() const;  // 0..1: at the heart, and how much of that has been seen

    const Match& match_;
    Art& art_;
    FrameRef ring_, ownRing_, fireball_, bomb_, parachute_, wall_, joint_, heart_, chevron_, hole_, pupil_;
    FrameRef largeHole_, largePupil_, largeRipple_;  // finer, where there is a hole that grows
};
}  // namespace arena
