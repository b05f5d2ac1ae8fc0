#include "native/arena/Camera.h"

namespace arena {
namespace {
constexpr double kBaseZoom = 1.22, kBaseRadius = 16.6;  // the zoom for a body of this radius
constexpr double kZoomExponent = 0.72;                  // the camera zooms out for thicker bodies
constexpr double kZoomBoosting = 0.93, kZoomNear = 1.2;
constexpr double kLookAheadSeconds = 0.32;                // the camera aims at the head's place after this time
constexpr double kFollowShare = 0.14, kZoomShare = 0.03;  // of the remaining distance, each tick
constexpr double kMaxGlide = 400;                         // the camera jumps to a snake that comes back further away
}  // namespace

Camera::Camera(const Match& match, Size screen)
    : match_(match), middle_{screen.width / 2, screen.height / 2}, target_(match.player().head) {}

void Camera::tick() {
    if (match_.world().ticks() == 0) return;  // the match has not begun
    const Snake& player = match_.player();
    double zoom = kBaseZoom * std::pow(kBaseRadius / player.radius(), kZoomExponent);
    if (!player.alive || match_.phase() == Match::Phase::ending) zoom *= kZoomNear;
    else if (player.boosting) zoom *= kZoomBoosting;
    zoom_ += (zoom - zoom_) * kZoomShare;
    if (!player.alive) return;
    const Vec2 offset = player.headAfter(kLookAheadSeconds) - target_;
    target_ += offset * (offset.length() > kMaxGlide ? 1 : kFollowShare);
}

double Camera::distanceOutside(Vec2 world) const {
    return std::max(std::abs(world.x - target_.x) - middle_.x / zoom_,
                    std::abs(world.y - target_.y) - middle_.y / zoom_);
}
}  // namespace arena
