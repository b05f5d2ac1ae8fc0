#include "src/parts/goods/RewardSnake.h"

#include "engine/scene/Stage.h"
#include "engine/widgets/Widgets.h"
#include "src/parts/snakes/SnakeLine.h"
#include "src/player/User.h"

namespace {
constexpr double kTail = 206, kHeadAhead = 186,
                 kOutside = 160;  // points before the first prize, past the last, off the screen
constexpr double kWave = 14, kStep = 10;
constexpr double kHeadRoom = 100;  // to the right edge of the screen
constexpr SnakeShape kShape{.radius = 44, .headRadius = 92, .taperLength = 180};
constexpr double kTrailEnd = 1153, kTrailDrop = 11;  // where the head is in its picture
constexpr double kSlimTrail = 0.62;                  // of several lines
constexpr int kBehind = -1;
}  // namespace

RewardSnake::RewardSnake(const PrizeLine& line)
    : line_(line),
      begin_(line.entersFromLeft ? line.left - kOutside : line.first.x - kTail),
      end_(line.exitsRight
               ? line.right + kOutside
               : std::min(line.first.x + (line.prizes - 1) * line.pitch + kHeadAhead, line.right - kHeadRoom)) {
    setAnchor({0, 0});
    std::vector<Vec2> way;
    for (double x = begin_; x < end_ + kStep; x += kStep) {
        way.push_back({x, line.first.y + kWave * std::sin((x - line.first.x) * kPi / line.pitch)});
    }
    Image* trail = add<Image>("reward/trail");
    trail->setAnchor({0, 0.5});
    trail->setPosition({line.left, line.first.y - kTrailDrop});
    trail->setOrder(kBehind);
    SnakeShape shape = kShape;
    shape.skinID = PD::user.skinID;
    snake_ = add<SnakeLine>(shape, std::move(way));
    const double high = line.entersFromLeft || line.exitsRight ? kSlimTrail : 1;
    auto follow = [=, this](double) { trail->setScale((snake_->head()->x() - line_.left) / kTrailEnd, high); };
    follow(0);  // else it flashes across the whole screen
    snake_->onTick(follow);
}

void RewardSnake::swallow(int prize, double seconds) {
    const bool last = prize + 1 == line_.prizes;
    const double to = last ? end_ : line_.first.x + prize * line_.pitch + kHeadAhead;
    snake_->crawl((to - begin_) / (end_ - begin_) * snake_->length(), seconds);
    snake_->gulp();
}

void PrizeStage::addSnake(Node* stage, Vec2 middle, int prizes) {
    constexpr double kSnake = 1.3, kDash = 0.7;
    if (!stage) return;
    const Vec2 first = middle - Vec2{pitch * (prizes - 1) / 2, 0};
    auto* place = stage->add<Node>();
    place->setOrder(kBehind);
    place->setPosition(first);
    place->setScale(kSnake);
    auto* snake = place->add<RewardSnake>(PrizeLine{.prizes = prizes,
                                                    .pitch = pitch / kSnake,
                                                    .left = place->localPoint({0, 0}).x,
                                                    .right = place->localPoint({Stage::size().width, 0}).x});
    snake->swallow(prizes - 1, kDash);
}
