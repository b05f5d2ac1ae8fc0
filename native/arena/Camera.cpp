#include "native/arena/Camera.h"

namespace arena {
namespace {
constexpr double kNearest = 1.22, kSlimmest = 16.6;  // the zoom, for a body of this radius
constexpr double kZoomExponent = 0.72;               // as bodies grow
constexpr double kZoomBoosting = 0.93, kZoomNear = 1.2;
constexpr double kLookAheadSeconds = 0.32;                // seconds of the way before the head
constexpr double kFollowShare = 0.14, kZoomShare = 0.03;  // of the rest, each tick
constexpr double kTooFar = 400;                           // to glide there: the player has come back elsewhere
}  // namespace

Camera::Camera(const Match& match, Size screen)
    : match_(match), middle_{screen.width / 2, screen.height / 2}, target_(match.player().head) {}

void Camera::tick() {
    if (match_.world().ticks() == 0) return;  // it has not begun
    const Snake& player = match_.player();
    const bool near = !player.alive || match_.phase() == Match::Phase::ending;
    const double closer = near ? kZoomNear : player.boosting ? kZoomBoosting : 1;
    const double zoom = kNearest * std::pow(kSlimmest / player.radius(), kZoomExponent) * closer;
    zoom_ += (zoom - zoom_) * kZoomShare;
    if (!player.alive) return;
    const Vec2 way = player.headAfter(kLookAheadSeconds) - target_;
    target_ += way * (way.length() > kTooFar ? 1 : kFollowShare);
}

double Camera::distanceOutside(Vec2 world) const {
    return std::max(std::abs(world.x - target_.x) - middle_.x / zoom_,
                    std::abs(world.y - target_.y) - middle_.y / zoom_);
}
}  // namespace arena
