// The challenge of the screen domination mode. A snake that touches its own body captures the land inside the circle.

#include "match/Challenges.h"
#include "match/Field.h"
#include "match/Texts.h"

namespace arena {
namespace {
constexpr double kLandRadius = 0.85;    // share of the world's radius that is land
constexpr double kWinningShare = 0.33;  // share of the land that wins the match
// A head touches its own body at this distance, in radii. The body just behind the head doesn't count.
constexpr double kTouchRadii = 1.2, kNeckLength = 130;
constexpr int kCaptureCooldownTicks = kTicksPerSecond / 2, kCheckIntervalTicks = 3;
constexpr double kRivalCircleSeconds[] = {8, 16};  // range of the time between two circles of a computer snake
constexpr double kFloodPerTick = 1.0 / (1.6 * kTicksPerSecond);
constexpr double kCornerDistance = 20;   // from one corner of a circle to the next
constexpr int kMilestones[] = {50, 90};  // percent
constexpr double kLessonInterval = 20;   // seconds
constexpr double kKillNewsSeconds = 4;   // after a kill, until the player has read about it and its land
}  // namespace

Domination::Domination(Field& field, uint64_t seed) : Challenge(field, seed) {
    const double radius = field.mode().radius * kLandRadius;
    land.emplace();
    land->squaresPerSide = 2 * int(std::ceil(radius / Land::kSquare));
    for (int row = 0; row < land->squaresPerSide; ++row) {
        for (int column = 0; column < land->squaresPerSide; ++column) {
            const bool inside = land->middle(column, row).length() < radius;
            land->owner.push_back(inside ? Land::unowned : Land::outside);
            squares_ += inside;
        }
    }
}

void Domination::tick() {
    if (!world().deaths.empty()) transferLand();
    if (floodProgress_ > 0) return flood();
    captureCooldowns_.resize(world().snakes().size());
    rivalCircleTicks_.resize(world().snakes().size());
    for (Snake& snake : world().snakes()) {
        if (!snake.alive) continue;
        int &cooldown = captureCooldowns_[size_t(snake.id)], &circleTicks = rivalCircleTicks_[size_t(snake.id)];
        if (snake.id != player().id && --circleTicks <= 0) {
            if (circleTicks == 0) crowd().startCircle(snake.id);
            circleTicks = int(chance_.between(kRivalCircleSeconds[0], kRivalCircleSeconds[1]) * kTicksPerSecond);
        }
        if (cooldown > 0) --cooldown;
        else if ((world().ticks() + snake.id) % kCheckIntervalTicks == 0) checkCircle(snake);
    }
    if (percentOf(player()) < 100) return teach();
    floodProgress_ = kFloodPerTick;
    for (Snake& snake : world().snakes()) snake.deathless = true;
}

// Gives the land of dead snakes to their killers. Dead players keep their land for their return.
void Domination::transferLand() {
    const int before = int(percentOf(player()));
    for (const Death& death : world().deaths) {
        if (death.killer == player().id) teachAt_ = std::max(teachAt_, playedSeconds() + kKillNewsSeconds);
        if (death.snake == player().id) continue;
        const int newOwner = death.killer == kNobody ? int(Land::unowned) : death.killer;
        std::replace(land->owner.begin(), land->owner.end(), death.snake, newOwner);
    }
    announceGain(texts::kLandTaken, before);
}

void Domination::checkCircle(Snake& snake) {
    const double touchDistance = snake.radius() * kTouchRadii, body = snake.bodyLength();
    for (double along = kNeckLength; along < body; along += touchDistance) {
        if ((snake.bodyPoint(along) - snake.head).length() >= touchDistance) continue;
        captureCooldowns_[size_t(snake.id)] = kCaptureCooldownTicks;
        return captureLand(snake, along);
    }
}

// Captures the squares whose centres lie inside the circle. The circle is the body from the head to `along` points
// behind it.
void Domination::captureLand(const Snake& snake, double along) {
    std::vector<Vec2> corners;
    for (double at = 0; at < along; at += kCornerDistance) corners.push_back(snake.bodyPoint(at));
    const int before = int(percentOf(player()));
    for (int row = 0; row < land->squaresPerSide; ++row) {
        const double y = land->middle(0, row).y;
        std::vector<double> crossings;
        for (size_t i = 0; i < corners.size(); ++i) {
            const Vec2 a = corners[i], b = corners[(i + 1) % corners.size()];
            if ((a.y > y) != (b.y > y)) crossings.push_back(a.x + (b.x - a.x) * (y - a.y) / (b.y - a.y));
        }
        std::sort(crossings.begin(), crossings.end());
        for (size_t i = 0; i + 1 < crossings.size(); i += 2) {
            for (int column = 0; column < land->squaresPerSide; ++column) {
                const double x = land->middle(column, row).x;
                int& owner = land->owner[size_t(row * land->squaresPerSide + column)];
                if (x > crossings[i] && x < crossings[i + 1] && owner != Land::outside) owner = snake.id;
            }
        }
    }
    if (snake.id == player().id && announceGain(texts::kLandGained, before)) hasCapturedLand_ = true;
}

// Tells the player by how much their percentage has grown. Returns whether it has.
bool Domination::announceGain(const std::string& words, int percentBefore) {
    const int now = int(percentOf(player()));
    if (now <= percentBefore) return false;
    say(words + std::to_string(now - percentBefore) + "%");
    for (const int milestone : kMilestones) {
        if (percentBefore < milestone && now >= milestone) say(texts::kLandOwned + std::to_string(milestone) + "%！");
    }
    return true;
}

// Explains how to capture land, until the player has done it.
void Domination::teach() {
    if (hasCapturedLand_ || !player().alive || playedSeconds() < teachAt_) return;
    teachAt_ = playedSeconds() + kLessonInterval;
    say(texts::kCircle);
}

double Domination::percentOf(const Snake& snake) const {
    const double owned = double(std::count(land->owner.begin(), land->owner.end(), snake.id));
    return std::min(100.0, std::floor(owned / (squares_ * kWinningShare) * 100));
}

// Lets the player's colour spread over the field, starting at the head.
void Domination::flood() {
    floodProgress_ += kFloodPerTick;
    const double reach = floodProgress_ * 2 * field_.mode().radius;
    for (int row = 0; row < land->squaresPerSide; ++row) {
        for (int column = 0; column < land->squaresPerSide; ++column) {
            int& owner = land->owner[size_t(row * land->squaresPerSide + column)];
            if (owner != Land::outside && (land->middle(column, row) - player().head).length() < reach)
                owner = player().id;
        }
    }
}
}  // namespace arena
