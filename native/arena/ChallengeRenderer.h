#pragma once
// Draws what a mode adds to the field: land, walls, the black hole, strikes and falling helmets.

#include "native/arena/Art.h"
#include "native/arena/Camera.h"

namespace arena {
class ChallengeRenderer {
public:
    ChallengeRenderer(const Match& match, Art& art);
    void drawGround(Canvas& canvas, const Camera& camera, double age) const;  // below the snakes
    void drawSky(Canvas& canvas, const Camera& camera) const;                 // above the snakes
    void drawMap(Canvas& canvas, Vec2 middle, double scale) const;
    // Shows the direction of the black hole while it is out of sight. Draws in points of the screen.
    void drawHoleHint(Canvas& canvas, const Camera& camera) const;
    Color landColor(const Snake& snake) const { return art_.color(snake.skin); }

private:
    void drawLand(Canvas& canvas, Vec2 middle, double scale, double alpha, double line) const;
    void drawOutline(Canvas& canvas, Vec2 middle, double scale, double line) const;
    void drawSpiral(Canvas& canvas, Vec2 middle, double scale, double alpha) const;
    void drawChevrons(Canvas& canvas, const Camera& camera, double age) const;
    void drawHeart(Canvas& canvas, Vec2 middle, double width, double glow) const;
    void drawWalls(Canvas& canvas, const Camera& camera) const;
    void drawHole(Canvas& canvas, double age) const;
    void drawHoleFace(Canvas& canvas, Vec2 at, double radius) const;
    void drawStrikeRings(Canvas& canvas, const Camera& camera, double age) const;
    double ticks() const { return double(match_.world().ticks()); }
    double endingProgress() const;  // 0..1: how far the heart has burst

    const Match& match_;
    Art& art_;
    FrameRef ring_, ownRing_, fireball_, bomb_, parachute_, wall_, joint_, heart_, chevron_, hole_, pupil_;
    FrameRef largeHole_, largePupil_, largeRipple_;  // sharper pictures, for modes with a black hole
};
}  // namespace arena
