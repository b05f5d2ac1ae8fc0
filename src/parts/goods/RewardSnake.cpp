#include "src/parts/goods/RewardSnake.h"

#include "engine/scene/Stage.h"
#include "engine/widgets/Widgets.h"
#include "src/parts/snakes/SnakeLine.h"
#include "src/player/User.h"

namespace {
// Distances along the snake's line: from its beginning to the first prize, from a prize to the head that has just
// swallowed it, and from the edge of the screen to the end of a line that leaves it.
constexpr double kTail = 206, kHeadAhead = 186, kOutside = 160;
constexpr double kWave = 14, kStep = 10;
constexpr double kHeadRoom = 100;  // between the head and the right edge of the screen
constexpr SnakeShape kShape{.radius = 44, .headRadius = 92, .taperLength = 180};
constexpr double kTrailX = 1153, kTrailY = 11;  // of the head in the trail's picture
constexpr double kNarrowTrail = 0.62;           // height if there are several rows
constexpr int kBackOrder = -1;
}  // namespace

RewardSnake::RewardSnake(const PrizeLine& line)
    : line_(line),
      begin_(line.entersFromLeft ? line.left - kOutside : line.first.x - kTail),
      end_(line.exitsRight
               ? line.right + kOutside
               : std::min(line.first.x + (line.prizes - 1) * line.spacing + kHeadAhead, line.right - kHeadRoom)) {
    setAnchor({0, 0});
    std::vector<Vec2> path;
    for (double x = begin_; x < end_ + kStep; x += kStep) {
        path.push_back({x, line.first.y + kWave * std::sin((x - line.first.x) * kPi / line.spacing)});
    }
    Image* trail = add<Image>("reward/trail");
    trail->setAnchor({0, 0.5});
    trail->setPosition({line.left, line.first.y - kTrailY});
    trail->setOrder(kBackOrder);
    SnakeShape shape = kShape;
    shape.skinID = PD::user.skinID;
    snake_ = add<SnakeLine>(shape, std::move(path));
    const double trailHeight = line.entersFromLeft || line.exitsRight ? kNarrowTrail : 1;
    auto stretchTrail = [=, this](double) {
        trail->setScale((snake_->head()->x() - line_.left) / kTrailX, trailHeight);
    };
    stretchTrail(0);  // otherwise, the trail fills the whole screen in the first frame
    snake_->onTick(stretchTrail);
}

void RewardSnake::swallow(int prize, double seconds) {
    const bool isLast = prize + 1 == line_.prizes;
    const double headX = isLast ? end_ : line_.first.x + prize * line_.spacing + kHeadAhead;
    snake_->crawl((headX - begin_) / (end_ - begin_) * snake_->length(), seconds);
    snake_->gulp();
}

void PrizeStage::addSnake(Node* stage, Vec2 middle, int prizes) {
    constexpr double kSnakeScale = 1.3, kDashSeconds = 0.7;
    if (!stage) return;
    const Vec2 first = middle - Vec2{spacing * (prizes - 1) / 2, 0};
    auto* parent = stage->add<Node>();
    parent->setOrder(kBackOrder);
    parent->setPosition(first);
    parent->setScale(kSnakeScale);
    auto* snake = parent->add<RewardSnake>(PrizeLine{.prizes = prizes,
                                                     .spacing = spacing / kSnakeScale,
                                                     .left = parent->localPoint({0, 0}).x,
                                                     .right = parent->localPoint({Stage::size().width, 0}).x});
    snake->swallow(prizes - 1, kDashSeconds);
}
