#pragma once
// Follows the player's head, and stands further off from a thicker snake. Before a match it looks on from high above.

#include "native/arena/Match.h"

namespace arena {
class Camera {
public:
    Camera(const Match& match, Size screen);
    void tick();

    Vec2 toScreen(Vec2 world) const { return (world - target_) * zoom_ + middle_; }
    Vec2 toWorld(Vec2 screen) const { return (screen - middle_) * (1 / zoom_) + target_; }
    Transform transform() const {
        return {zoom_, 0, 0, zoom_, middle_.x - target_.x * zoom_, middle_.y - target_.y * zoom_};
    }
    double distanceOutside(Vec2 world) const;  // how far from what it sees; negative: inside
    bool sees(Vec2 world, double margin) const { return distanceOutside(world) < margin; }

    Vec2 target() const { return target_; }
    double zoom() const { return zoom_; }
    Size screen() const { return {middle_.x * 2, middle_.y * 2}; }

private:
    const Match& match_;
    Vec2 middle_, target_;
    double zoom_ = 0.62;
};
}  // namespace arena
