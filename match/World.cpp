#include "match/World.h"

#include <utility>

namespace arena {
namespace {
constexpr double kTick = 1.0 / kTicksPerSecond;
constexpr double kStep = 12;      // points from one point of a trail to the next
constexpr double kCellSize = 90;  // points along each side

constexpr double kSpeed = 205, kBoostFactor = 1.85;  // points per second; factor while boosting
constexpr double kAcceleration = 0.16;               // share of the missing speed that a snake gains each tick
constexpr double kMinBoostLength = 40;               // shorter snakes can't boost
// A second of boosting costs this length, and this share of the length on top of it.
constexpr double kBoostCost = 5, kBoostShare = 0.012;
constexpr int kTicksPerCrumb = 8;    // of boosting, until the snake leaves a piece of food behind
constexpr double kCrumbShare = 0.6;  // of the boost's cost

constexpr double kSolidBody = 0.88, kSolidHead = 0.4;  // shares of the radii that count in a collision
constexpr double kSolidPlayerHead = 0.15;              // for a player, so that grazing another snake does no harm

constexpr double kMinFoodValue = 1, kMaxFoodValue = 3;
// 1300 pieces for a radius of 2300. The number grows with the area.
constexpr double kFoodDensity = 1300 / (2300.0 * 2300);
constexpr int kFoodVariants = 8;
constexpr int kBurstTicks = 14;       // food from a dead snake flies apart for so long before it can be eaten
constexpr int kMaxFlyingTicks = 16;   // food reaches the mouth after this time at the latest
constexpr double kFlightShare = 0.2;  // of the remaining way, each tick
constexpr int kRowPieces = 7;
constexpr double kRowGap = 34;  // points

// A new snake is coiled up: the least radius of the coil and the distance of its windings, in radii of the snake.
constexpr double kTightestCoil = 1.3, kCoilGap = 2.15;
constexpr double kRoomToBecomeSolid = 25;  // points that must be free before the head of a protected snake
constexpr int kSafeAtStart = 2 * kTicksPerSecond, kSafeWhenSpared = 3 * kTicksPerSecond;

constexpr double kWallLength = 175;  // of the snake whose body is the wall; it gives the wall a radius of 18 points

double touchRadius(const Snake& snake) {
    return snake.radius() * (snake.keepClearSeconds > 0 ? kSolidPlayerHead : kSolidHead);
}
bool cannotDie(const Snake& snake) { return snake.safeTicks > 0 || snake.deathless || snake.furyTicks > 0; }
}  // namespace

double Snake::radius() const { return 14 + 4.4 * binaryLog(1 + length / 200); }
double Snake::bodyLength() const { return 9.5 * power(length, 0.72); }
double Snake::turnSpeed() const { return 5.4 * power(17 / radius(), 0.7); }
bool Snake::canBoost() const { return length > kMinBoostLength; }
double Snake::reach() const { return (radius() * 1.7 + 34) * (1 + bonus.reach / 100); }

Vec2 Snake::bodyPoint(double distance) const {
    if (trail_.empty()) return head;
    const double first = (head - trail_.front()).length();
    if (distance < first) return head + (trail_.front() - head) * (distance / first);
    const double steps = (distance - first) / kStep;
    const size_t at = size_t(steps);
    if (at + 1 >= trail_.size()) return trail_.back();
    return trail_[at] + (trail_[at + 1] - trail_[at]) * (steps - double(at));
}

World::World(const WorldRules& rules, uint64_t seed)
    : rules_(rules),
      radius_(rules.radius),
      chance_(seed),
      bodyGrid_(rules.radius, kCellSize),
      foodGrid_(rules.radius, kCellSize) {
    while (lacksFood()) growFood();
    for (Food& food : food_) food.born = -kTicksPerSecond;  // so it doesn't jump
}

void World::tick() {
    ++ticks_;
    bites.clear();
    deaths.clear();
    sparedSnakes.clear();
    for (Snake& snake : snakes_) {
        if (snake.alive) move(snake);
    }
    for (Snake& snake : snakes_) {
        if (snake.alive) eat(snake);
    }
    swallow();
    landStrikes();
    for (Snake& snake : snakes_) {
        if (snake.alive) collide(snake);
    }
    const auto dying = std::exchange(dying_, {});
    auto isKilledBy = [&](int snake, int killer) {
        return std::find(dying.begin(), dying.end(), std::pair(snake, killer)) != dying.end();
    };
    for (const auto& [id, killer] : dying) {
        Snake& snake = snakes_[size_t(id)];
        if (!snake.alive) continue;
        // If two heads hit each other, the longer snake survives.
        if (killer != kNobody && isKilledBy(killer, id) && snake.length > snakes_[size_t(killer)].length) continue;
        if (snake.armour > 0) {
            --snake.armour;
            sparedSnakes.push_back(id);
            snake.safeTicks = kSafeWhenSpared + int(snake.bonus.shieldSeconds * kTicksPerSecond);
            continue;
        }
        applyDeath({id, killer, snake.head, snake.length, 0});
    }
    if (hole.radius > 0 && ticks_ % kTicksPerSecond == 0) removeFoodInHole();
    if (lacksFood()) growFood();
}

void World::tickWithoutDeaths() {
    ++ticks_;
    for (Snake& snake : snakes_) {
        if (snake.alive) move(snake);
    }
    for (Snake& snake : snakes_) {
        if (snake.alive) eat(snake);
    }
    swallow();
}

void World::setFood(double amount, double worth) {
    rules_.foodFactor = amount;
    foodWorth_ = worth;
}

// --- Fireballs and bombs

void World::addStrike(Vec2 at, double radius, double seconds, bool bomb, int owner) {
    strikes_.push_back({at, radius, ticks_, ticks_ + int64_t(seconds * kTicksPerSecond), bomb, owner});
}

void World::clearStrikes(Vec2 around, double distance) {
    std::erase_if(strikes_, [&](const Strike& strike) { return (strike.at - around).length() < distance; });
}

void World::landStrikes() {
    landedStrikes.clear();
    std::erase_if(strikes_, [&](const Strike& strike) {
        if (strike.landingTick > ticks_) return false;
        landedStrikes.push_back(strike);
        return true;
    });
    for (const Strike& strike : landedStrikes) {
        for (Snake& snake : snakes_) {
            if (snake.alive && !cannotDie(snake) && snake.id != strike.owner &&
                (snake.head - strike.at).length() < strike.radius)
                kill(snake, strike.owner);
        }
    }
}

void World::buildWall(const std::vector<Vec2>& points) {
    Snake& snake = add("", 1);
    snake.length = kWallLength;
    wallSnake_ = snake.id;
    for (const Vec2 at : points) {
        snake.trail_.push_back(at);
        bodyGrid_.add(at, {at, snake.id});
    }
}

// --- Snakes

Snake& World::add(std::string name, int skin) {
    Snake& snake = snakes_.emplace_back();
    snake.id = int(snakes_.size()) - 1;
    snake.name = std::move(name);
    snake.skin = skin;
    return snake;
}

// Coils the body up around `middle`. The coil unwinds as the head moves away.
void World::place(Snake& snake, Vec2 middle, double heading, double room) {
    clearTrail(snake);
    const int parts = int(snake.bodyLength() / kStep);
    const double side = chance_.happens(0.5) ? 1 : -1;
    // Returns the radius of the coil at a part of the body that has this many parts further inside.
    auto coilRadius = [&](int innerParts) {
        return std::max(snake.radius() * kTightestCoil,
                        std::sqrt(innerParts * kStep * snake.radius() * kCoilGap / kPi));
    };
    snake.alive = true;
    snake.head = middle + unitVector(heading - side * kPi / 2) * std::min(room, coilRadius(parts));
    snake.heading = snake.targetHeading = heading;
    snake.speed = kSpeed;
    snake.boosting = snake.wantsBoost = false;
    snake.safeTicks = std::max(snake.safeTicks, kSafeAtStart);
    double back = heading + kPi;
    Vec2 at = snake.head;
    for (int innerParts = parts; innerParts >= 0; --innerParts) {
        back -= side * kStep / coilRadius(innerParts);
        at += unitVector(back) * kStep;
        snake.trail_.push_back(at);
        bodyGrid_.add(at, {at, snake.id});
    }
}

void World::move(Snake& snake) {
    if (snake.furyTicks > 0) --snake.furyTicks;
    // A protected snake becomes solid only with free room before its head.
    if (snake.safeTicks > 1 || (snake.safeTicks == 1 && !touchedSnake(snake, kRoomToBecomeSolid))) --snake.safeTicks;
    const double turn = snake.turnSpeed() * rules_.turnFactor * kTick;
    snake.heading = wrapAngle(snake.heading + std::clamp(wrapAngle(snake.targetHeading - snake.heading), -turn, turn));

    snake.boosting = snake.wantsBoost && snake.canBoost();
    const double speed = kSpeed * (1 + snake.bonus.speedPercent / 100) * (snake.boosting ? kBoostFactor : 1);
    snake.speed += (speed - snake.speed) * kAcceleration;
    if (snake.boosting) {
        const double cost = (kBoostCost + snake.length * kBoostShare) * (1 - snake.bonus.boostSaving) * kTick;
        snake.length -= cost;
        if (++snake.crumbTicks_ == kTicksPerCrumb) {
            snake.crumbTicks_ = 0;
            const Vec2 end = snake.bodyPoint(snake.bodyLength());
            addFood(end, end, cost * kTicksPerCrumb * kCrumbShare, false);
        }
    }
    snake.head += unitVector(snake.heading) * (snake.speed * kTick);
    if (hole.radius > 0) {
        const double distance = snake.head.length(), closeness = 1 - (distance - hole.radius) / hole.reach;
        if (closeness > 0)
            snake.head = snake.head * (1 - std::min(1.0, closeness) * hole.pull * kTick / std::max(1.0, distance));
    }
    const double maxDistance = radius_ - snake.radius(), distance = snake.head.length();
    if (cannotDie(snake)) {  // it slides along the border and along walls
        if (distance > maxDistance) snake.head = snake.head * (maxDistance / distance);
        if (wallSnake_ != kNobody) keepOffWall(snake);
    }
    updateTrail(snake);
}

// Pushes the head back to where a snake that can die would touch the wall. All parts of the wall nearby set the
// direction, so that the head slides evenly.
void World::keepOffWall(Snake& snake) const {
    const double headRadius = touchRadius(snake),
                 minDistance = headRadius + snakes_[size_t(wallSnake_)].radius() * kSolidBody, range = 3 * minDistance;
    const Vec2 front = snake.head + unitVector(snake.heading) * headRadius;
    Vec2 push;
    double nearest = minDistance;
    bodiesNear(front, range, [&](const Part& part) {
        const Vec2 offset = front - part.at;
        const double distance = offset.length();
        if (part.snake != wallSnake_ || distance >= range) return;
        push += offset * (range - distance);
        nearest = std::min(nearest, distance);
    });
    if (nearest < minDistance && push != Vec2{}) snake.head += push * ((minDistance - nearest) / push.length());
}

void World::updateTrail(Snake& snake) {
    std::deque<Vec2>& trail = snake.trail_;
    for (Vec2 gap = snake.head - trail.front(); gap.length() >= kStep; gap = snake.head - trail.front()) {
        const Vec2 next = trail.front() + gap * (kStep / gap.length());
        trail.push_front(next);
        bodyGrid_.add(next, {next, snake.id});
    }
    for (const size_t points = size_t(snake.bodyLength() / kStep) + 1; trail.size() > points;) {
        bodyGrid_.remove(trail.back(), {trail.back(), snake.id});
        trail.pop_back();
    }
}

void World::clearTrail(Snake& snake) {
    for (const Vec2 at : snake.trail_) bodyGrid_.remove(at, {at, snake.id});
    snake.trail_.clear();
}

void World::kill(Snake& snake, int killer) { dying_.emplace_back(snake.id, killer); }

void World::collide(Snake& snake) {
    if (cannotDie(snake)) return;
    if (snake.head.length() > radius_ - snake.radius() * kSolidHead) return kill(snake);
    if (snake.head.length() < hole.radius) {
        hole.lastMealTick = ticks_;
        snake.armour = std::min(snake.armour, 1);  // with more, it could swim through the hole
        return kill(snake);
    }
    if (const auto other = touchedSnake(snake)) kill(snake, *other == wallSnake_ ? kNobody : *other);
}

std::optional<int> World::touchedSnake(const Snake& snake, double margin) const {
    const double headRadius = touchRadius(snake) + margin;
    const Vec2 front = snake.head + unitVector(snake.heading) * headRadius;
    constexpr double kMaxTouchDistance = 60;
    std::optional<int> hit;
    double nearest = kMaxTouchDistance + margin;
    bodiesNear(front, nearest, [&](const Part& part) {
        const Snake& other = snakes_[size_t(part.snake)];
        if (&other == &snake || other.safeTicks > 0 || snake.isTeammateOf(other)) return;
        if (margin > 0 && part.snake == wallSnake_) return;  // keepOffWall() handles walls
        const double distance = (part.at - front).length();
        if (distance >= nearest || distance >= headRadius + other.radius() * kSolidBody) return;
        nearest = distance;
        hit = part.snake;
    });
    return hit;
}

void World::applyDeath(const Death& death) {
    Snake& snake = snakes_[size_t(death.snake)];
    deaths.push_back(death);
    if (death.killer != kNobody) {
        Snake& killer = snakes_[size_t(death.killer)];
        ++killer.kills;
        deaths.back().absorbed = death.length * (rules_.absorbedShare + killer.bonus.absorb);
        killer.length += deaths.back().absorbed;
    }
    scatterFood(snake);
    clearTrail(snake);
    snake.alive = false;
}

Vec2 World::freeSpot(std::optional<Vec2> from, double distance) {
    constexpr int kTries = 24;
    constexpr double kEnoughRoom = 420, kRim = 0.8, kBeyondHole = 0.55;
    const double inner = hole.radius > 0 ? kBeyondHole / kRim * (kBeyondHole / kRim) : 0;
    Vec2 best;
    double bestRoom = -kEnoughRoom * kEnoughRoom;
    for (int i = 0; i < kTries; ++i) {
        const Vec2 direction = unitVector(chance_.between(-kPi, kPi));
        const Vec2 at = direction * (std::sqrt(inner + (1 - inner) * chance_.unit()) * radius_ * kRim);
        double room = kEnoughRoom;
        bodiesNear(at, kEnoughRoom, [&](const Part& part) { room = std::min(room, (part.at - at).length()); });
        if (from) room -= std::max(0.0, distance - (at - *from).length());
        if (room > bestRoom) {
            best = at;
            bestRoom = room;
        }
    }
    return best;
}

// --- Food

Food& World::addFood(Vec2 at, Vec2 from, double value, bool fromDeadSnake) {
    int index = int(food_.size());
    if (freeFood_.empty()) {
        food_.emplace_back();
    } else {
        index = freeFood_.back();
        freeFood_.pop_back();
    }
    food_[size_t(index)] = {at, from, value, chance_.below(kFoodVariants), fromDeadSnake, 0, ticks_, kNobody, 0};
    foodGrid_.add(at, index);
    ++groundFoodCount_;
    return food_[size_t(index)];
}

bool World::lacksFood() const { return groundFoodCount_ < rules_.foodFactor * kFoodDensity * radius_ * radius_; }

// Adds a single piece of food or a curved row of them.
void World::growFood() {
    const Vec2 direction = unitVector(chance_.between(-kPi, kPi));
    Vec2 at = direction * (std::sqrt(chance_.unit()) * radius_ * 0.97);
    double heading = chance_.between(-kPi, kPi);
    const double bend = chance_.between(-0.3, 0.3);
    double value = chance_.between(kMinFoodValue, kMaxFoodValue) * foodWorth_;
    const int variant = chance_.below(kFoodVariants);
    if (hole.radius > 0 && chance_.happens(hole.foodShare)) {
        at = unitVector(headingOf(at)) * (hole.radius + hole.reach * chance_.unit());
        value *= 2;
    }
    for (int remaining = chance_.happens(0.12) ? kRowPieces : 1;
         remaining > 0 && at.length() < radius_ * 0.97 && at.length() >= hole.radius; --remaining) {
        addFood(at, at, value, false).variant = variant;
        heading += bend;
        at += unitVector(heading) * kRowGap;
    }
}

// Removes the food that the growing hole has reached.
void World::removeFoodInHole() {
    std::vector<int> reached;
    foodGrid_.forEachNear({}, hole.radius, [&](int index) {
        if (food_[size_t(index)].at.length() < hole.radius) reached.push_back(index);
    });
    for (const int index : reached) {
        Food& food = food_[size_t(index)];
        foodGrid_.remove(food.at, index);
        --groundFoodCount_;
        food.value = 0;
        freeFood_.push_back(index);
    }
}

// Turns the body into food.
void World::scatterFood(const Snake& snake) {
    const double radius = snake.radius(), body = snake.bodyLength();
    const int pieces = std::clamp(int(body / (radius * 1.2)), 6, 60);
    for (int i = 0; i < pieces; ++i) {
        const Vec2 from = snake.bodyPoint(body * (i + 0.5) / pieces);
        const Vec2 direction = unitVector(chance_.between(-kPi, kPi));
        Vec2 at = from + direction * (radius * chance_.between(0, 0.6));
        if (at.length() > radius_ * 0.98) at = at * (radius_ * 0.98 / at.length());
        Food& food = addFood(at, from, snake.length * rules_.droppedShare / pieces, true);
        food.skin = snake.skin;
        food.variant = i;
    }
}

void World::eat(Snake& snake) {
    const double reach = snake.reach();
    std::vector<int> found;
    foodGrid_.forEachNear(snake.head, reach, [&](int index) {
        const Food& food = food_[size_t(index)];
        if ((food.at - snake.head).length() > reach || (food.fromDeadSnake && ticks_ - food.born < kBurstTicks)) return;
        found.push_back(index);
    });
    for (const int index : found) {
        Food& food = food_[size_t(index)];
        foodGrid_.remove(food.at, index);
        --groundFoodCount_;
        food.eater = snake.id;
        flyingFood_.push_back(index);
    }
}

// Moves food towards the mouth of its eater. On arrival, its value is added to the eater's length.
void World::swallow() {
    std::erase_if(flyingFood_, [&](int index) {
        Food& food = food_[size_t(index)];
        Snake& eater = snakes_[size_t(food.eater)];
        if (!eater.alive) {
            food.eater = kNobody;
            food.flyingTicks = 0;
            foodGrid_.add(food.at, index);
            ++groundFoodCount_;
            return true;
        }
        food.at += (eater.head - food.at) * kFlightShare;
        if (++food.flyingTicks < kMaxFlyingTicks && (eater.head - food.at).length() > eater.radius() * 0.6)
            return false;
        eater.length += food.value * (1 + eater.bonus.growth);
        bites.push_back({eater.id, food});
        food.value = 0;
        freeFood_.push_back(index);
        return true;
    });
}
}  // namespace arena
