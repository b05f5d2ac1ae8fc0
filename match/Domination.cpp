#include "match/Challenges.h"
#include "match/Field.h"
#include "match/Texts.h"

namespace arena {
namespace {
constexpr double kLandRadius = 0.85;         // of the world's radius is land
constexpr double kWinningShare = 0.33;       // who has so much of it has won
constexpr double kTouch = 1.2, kNeck = 130;  // radii; points behind the head that do not count
constexpr int kPauseTicks = kTicksPerSecond / 2, kLookTicks = 3;
constexpr double kRivalCircleSeconds[] = {8, 16};  // seconds between two circles of a rival
constexpr double kFloodPerTick = 1.0 / (1.6 * kTicksPerSecond);
constexpr double kStep = 20;             // points between two corners of a circle
constexpr int kMilestones[] = {50, 90};  // percent
constexpr double kTeachEach = 20;        // seconds
}  // namespace

Domination::Domination(Field& field, uint64_t seed) : Challenge(field, seed) {
    const double radius = field.mode().radius * kLandRadius;
    land.emplace();
    land->side = 2 * int(std::ceil(radius / Land::kSquare));
    for (int row = 0; row < land->side; ++row) {
        for (int column = 0; column < land->side; ++column) {
            const bool inside = land->middle(column, row).length() < radius;
            land->owner.push_back(inside ? Land::unowned : Land::outside);
            squares_ += inside;
        }
    }
}

void Domination::tick() {
    for (const Death& death : world().deaths) onDeath(death);
    if (floodProgress_ > 0) return flood();
    captureCooldowns_.resize(world().snakes().size());
    rivalCircleTicks_.resize(world().snakes().size());
    for (Snake& snake : world().snakes()) {
        if (!snake.alive) continue;
        int &pause = captureCooldowns_[size_t(snake.id)], &circle = rivalCircleTicks_[size_t(snake.id)];
        if (snake.id != player().id && --circle <= 0) {
            if (circle == 0) crowd().startCircle(snake.id);
            circle = int(chance_.between(kRivalCircleSeconds[0], kRivalCircleSeconds[1]) * kTicksPerSecond);
        }
        if (pause > 0) --pause;
        else if ((world().ticks() + snake.id) % kLookTicks == 0) checkCircle(snake);
    }
    if (percentOf(player()) < 100) return teach();
    floodProgress_ = kFloodPerTick;
    for (Snake& snake : world().snakes()) snake.deathless = true;
}

// Whoever knocks out a rival gets its land. The player's waits for the player.
void Domination::onDeath(const Death& death) {
    if (death.snake == player().id) return;
    const int heir = death.killer == kNobody ? int(Land::unowned) : death.killer;
    std::replace(land->owner.begin(), land->owner.end(), death.snake, heir);
}

void Domination::checkCircle(Snake& snake) {
    const double near = snake.radius() * kTouch, body = snake.bodyLength();
    for (double along = kNeck; along < body; along += near) {
        if ((snake.bodyPoint(along) - snake.head).length() >= near) continue;
        captureCooldowns_[size_t(snake.id)] = kPauseTicks;
        return captureLand(snake, along);
    }
}

// The squares whose middle lies in the circle that the body makes up to there.
void Domination::captureLand(const Snake& snake, double along) {
    std::vector<Vec2> corners;
    for (double at = 0; at < along; at += kStep) corners.push_back(snake.bodyPoint(at));
    const int before = int(percentOf(player()));
    for (int row = 0; row < land->side; ++row) {
        const double y = land->middle(0, row).y;
        std::vector<double> crossings;
        for (size_t i = 0; i < corners.size(); ++i) {
            const Vec2 a = corners[i], b = corners[(i + 1) % corners.size()];
            if ((a.y > y) != (b.y > y)) crossings.push_back(a.x + (b.x - a.x) * (y - a.y) / (b.y - a.y));
        }
        std::sort(crossings.begin(), crossings.end());
        for (size_t i = 0; i + 1 < crossings.size(); i += 2) {
            for (int column = 0; column < land->side; ++column) {
                const double x = land->middle(column, row).x;
                int& owner = land->owner[size_t(row * land->side + column)];
                if (x > crossings[i] && x < crossings[i + 1] && owner != Land::outside) owner = snake.id;
            }
        }
    }
    if (snake.id != player().id) return;
    const int now = int(percentOf(player()));
    if (now > before) hasCapturedLand_ = true, say(texts::kLandGained + std::to_string(now - before) + "%");
    for (const int moment : kMilestones) {
        if (before < moment && now >= moment) say(texts::kLandOwned + std::to_string(moment) + "%！");
    }
}

// Until a circle has won a percent.
void Domination::teach() {
    if (hasCapturedLand_ || !player().alive || playedSeconds() < teachAt_) return;
    teachAt_ = playedSeconds() + kTeachEach;
    say(texts::kCircle);
}

double Domination::percentOf(const Snake& snake) const {
    const double owned = double(std::count(land->owner.begin(), land->owner.end(), snake.id));
    return std::min(100.0, std::floor(owned / (squares_ * kWinningShare) * 100));
}

// The rest takes the player's colour, from the head on.
void Domination::flood() {
    floodProgress_ += kFloodPerTick;
    const double reach = floodProgress_ * 2 * field_.mode().radius;
    for (int row = 0; row < land->side; ++row) {
        for (int column = 0; column < land->side; ++column) {
            int& owner = land->owner[size_t(row * land->side + column)];
            if (owner != Land::outside && (land->middle(column, row) - player().head).length() < reach)
                owner = player().id;
        }
    }
}
}  // namespace arena
