#include "native/arena/Camera.h"

namespace arena {
namespace {
constexpr double kNearest = 1.22, kSlimmest = 16.6;  // the zoom, for a body of this radius
constexpr double kZoomsOut = 0.72;                   // as bodies grow
constexpr double kZoomBoosting = 0.93, kZoomNear = 1.2;
constexpr double kLooksAhead = 0.32;              // seconds of the way before the head
constexpr double kFollows = 0.14, kZooms = 0.03;  // of the rest, each tick
constexpr double kTooFar = 400;                   // to glide there: the player has come back elsewhere
}  // namespace

Camera::Camera(const Match& match, Size screen)
    : match_(match), middle_{screen.width / 2, screen.height / 2}, at_(match.player().head) {}

void Camera::tick() {
    if (match_.world().ticks() == 0) return;  // it has not begun
    const Snake& player = match_.player();
    const bool near = !player.alive || match_.phase() == Match::Phase::closing;
    const double closer = near ? kZoomNear : player.boosting ? kZoomBoosting : 1;
    const double zoom = kNearest * std::pow(kSlimmest / player.radius(), kZoomsOut) * closer;
    zoom_ += (zoom - zoom_) * kZooms;
    if (!player.alive) return;
    const Vec2 way = player.ahead(kLooksAhead) - at_;
    at_ += way * (way.length() > kTooFar ? 1 : kFollows);
}

double Camera::outside(Vec2 world) const {
    return std::max(std::abs(world.x - at_.x) - middle_.x / zoom_, std::abs(world.y - at_.y) - middle_.y / zoom_);
}
}  // namespace arena
