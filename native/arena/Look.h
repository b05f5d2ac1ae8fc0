#pragma once
// Draws a match: ground, border, food, snakes and effects, as a camera sees them that follows the player's head.

#include "native/arena/Art.h"
#include "native/arena/Effects.h"

class Canvas;

namespace arena {
class Look {
public:
    Look(Match& match, Effects& effects, Size screen);

    void tick();
    void draw(Canvas& canvas);

    Vec2 toScreen(Vec2 world) const { return (world - camera_) * zoom_ + middle_; }
    Vec2 toWorld(Vec2 screen) const { return (screen - middle_) * (1 / zoom_) + camera_; }
    double zoom() const { return zoom_; }
    bool sees(Vec2 world, double margin) const;

private:
    void ground(Canvas& canvas);
    void border(Canvas& canvas);
    void food(Canvas& canvas);
    void snakes(Canvas& canvas);
    void shadow(Canvas& canvas, const Snake& snake);
    void snake(Canvas& canvas, const Snake& snake);
    void outline(Canvas& canvas, const Snake& snake, Color color);
    void glow(Canvas& canvas, const Snake& snake, Color color);
    void marks(Canvas& canvas, const Snake& snake, bool leads);
    void sparks(Canvas& canvas, bool below);  // the snakes, or above them
    void sprite(Canvas& canvas, const FrameRef& frame, Vec2 at, double size, Color color = {}) const;
    void turned(Canvas& canvas, const FrameRef& frame, Vec2 at, double size, double heading, Color color = {}) const;
    template <class F>
    void alongBody(const Snake& snake, double gap, F&& part) const;

    Match& match_;
    Effects& effects_;
    Art art_;
    Size screen_;
    Vec2 middle_, camera_;
    double zoom_ = 1, age_ = 0;
    std::vector<const Snake*> shown_;  // the longest first, the player last
};
}  // namespace arena
