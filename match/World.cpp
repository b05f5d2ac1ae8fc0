#include "match/World.h"

#include <utility>

namespace arena {
namespace {
constexpr double kTick = 1.0 / kTicksPerSecond;
constexpr double kStep = 12;  // between the points of a trail
constexpr double kCell = 90;

constexpr double kSpeed = 205, kBoost = 1.85;          // points a second, and times as fast
constexpr double kHaste = 0.16;                        // how much of a new speed it takes up each tick
constexpr double kLeastForBoost = 40;                  // its length may not fall below
constexpr double kBoostCost = 5, kBoostShare = 0.012;  // a second: so much, and so much of its length
constexpr int kCrumbTicks = 8;
constexpr double kCrumbValue = 0.6;  // of what the boost has cost

constexpr double kBodyTouch = 0.88, kHeadTouch = 0.4;  // shares of the radii that may overlap without harm
constexpr double kGentleTouch = 0.15;                  // for the player's head: a graze is forgiven

constexpr double kFoodLow = 1, kFoodHigh = 3;
constexpr double kFoodDensity = 1300 / (2300.0 * 2300);  // pieces for a world of that radius
constexpr int kFoodVariants = 8;
constexpr int kBurstTicks = 14;       // remains fly apart before they can be eaten
constexpr int kMaxFlyingTicks = 16;   // at most, until food is in the mouth
constexpr double kFlightShare = 0.2;  // of the rest of the way, each tick
constexpr int kGarland = 7;           // pieces that lie in a row
constexpr double kGarlandGap = 34;

constexpr double kTightestCoil = 1.3, kCoilGap = 2.15;  // a new snake lies coiled up; in radii
constexpr double kRoomWhenSolid = 25;
constexpr int kSafeAtStart = 2 * kTicksPerSecond, kSafeWhenSpared = 3 * kTicksPerSecond;

constexpr double kWallLength = 175;  // of the snake that is the wall: so it is 18 points thick

double touchOf(const Snake& snake) { return snake.radius() * (snake.keepClearSeconds > 0 ? kGentleTouch : kHeadTouch); }
bool cannotDie(const Snake& snake) { return snake.safeTicks > 0 || snake.deathless || snake.furyTicks > 0; }
}  // namespace

double Snake::radius() const { return 14 + 4.4 * binaryLog(1 + length / 200); }
double Snake::bodyLength() const { return 9.5 * power(length, 0.72); }
double Snake::turnSpeed() const { return 5.4 * power(17 / radius(), 0.7); }
bool Snake::canBoost() const { return length > kLeastForBoost; }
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
      bodyGrid_(rules.radius, kCell),
      foodGrid_(rules.radius, kCell) {
    while (lacksFood()) growFood();
    for (Food& food : food_) food.born = -kTicksPerSecond;  // it has been there for a while
}

void World::tick() {
    ++ticks_;
    bites.clear();
    deaths.clear();
    spared.clear();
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
    auto alsoDies = [&](int snake, int killer) {
        return std::find(dying.begin(), dying.end(), std::pair(snake, killer)) != dying.end();
    };
    for (const auto& [id, killer] : dying) {
        Snake& snake = snakes_[size_t(id)];
        if (!snake.alive) continue;
        // Head against head: the longer one goes on.
        if (killer != kNobody && alsoDies(killer, id) && snake.length > snakes_[size_t(killer)].length) continue;
        if (snake.armour > 0) {
            --snake.armour;
            spared.push_back(id);
            snake.safeTicks = kSafeWhenSpared + int(snake.bonus.shieldSeconds * kTicksPerSecond);
            continue;
        }
        die({id, killer, snake.head, snake.length, 0});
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

void World::setFood(double share, double worth) {
    rules_.foodFactor = share;
    foodWorth_ = worth;
}

// --- What falls from the sky

void World::strike(Vec2 at, double radius, double seconds, bool bomb, int by) {
    strikes_.push_back({at, radius, ticks_, ticks_ + int64_t(seconds * kTicksPerSecond), bomb, by});
}

void World::clearStrikes(Vec2 around, double distance) {
    std::erase_if(strikes_, [&](const Strike& strike) { return (strike.at - around).length() < distance; });
}

void World::landStrikes() {
    landed.clear();
    std::erase_if(strikes_, [&](const Strike& strike) {
        if (strike.landingTick > ticks_) return false;
        landed.push_back(strike);
        return true;
    });
    for (const Strike& strike : landed) {
        for (Snake& snake : snakes_) {
            if (snake.alive && !cannotDie(snake) && snake.id != strike.owner &&
                (snake.head - strike.at).length() < strike.radius)
                kill(snake, strike.owner);
        }
    }
}

void World::buildWall(const std::vector<Vec2>& wall) {
    Snake& all = add("", 1);
    all.length = kWallLength;
    wallSnake_ = all.id;
    for (const Vec2 at : wall) {
        all.trail_.push_back(at);
        bodyGrid_.add(at, {at, all.id});
    }
}

// --- Snakes

Snake& World::add(std::string name, int skin) {
    auto place = std::find_if(snakes_.begin(), snakes_.end(), [](const Snake& s) { return s.id == kNobody; });
    if (place == snakes_.end()) place = snakes_.emplace(snakes_.end());
    *place = {};
    place->id = int(place - snakes_.begin());
    place->name = std::move(name);
    place->skin = skin;
    return *place;
}

// The body lies coiled up around `middle` and unwinds as the head sets off.
void World::place(Snake& snake, Vec2 middle, double heading, double room) {
    dropTrail(snake);
    const int parts = int(snake.bodyLength() / kStep);
    const double side = chance_.happens(0.5) ? 1 : -1;
    // Of the winding before which so many parts lie.
    auto winding = [&](int inside) {
        return std::max(snake.radius() * kTightestCoil, std::sqrt(inside * kStep * snake.radius() * kCoilGap / kPi));
    };
    snake.alive = true;
    snake.head = middle + towards(heading - side * kPi / 2) * std::min(room, winding(parts));
    snake.heading = snake.targetHeading = heading;
    snake.speed = kSpeed;
    snake.boosting = snake.wantsBoost = false;
    snake.safeTicks = std::max(snake.safeTicks, kSafeAtStart);
    double back = heading + kPi;
    Vec2 at = snake.head;
    for (int left = parts; left >= 0; --left) {
        back -= side * kStep / winding(left);
        at += towards(back) * kStep;
        snake.trail_.push_back(at);
        bodyGrid_.add(at, {at, snake.id});
    }
}

void World::move(Snake& snake) {
    // It becomes solid only where it can go on.
    if (snake.furyTicks > 0) --snake.furyTicks;
    if (snake.safeTicks > 1 || (snake.safeTicks == 1 && !hitBy(snake, kRoomWhenSolid))) --snake.safeTicks;
    const double turn = snake.turnSpeed() * rules_.turning * kTick;
    snake.heading = wrapped(snake.heading + std::clamp(wrapped(snake.targetHeading - snake.heading), -turn, turn));

    snake.boosting = snake.wantsBoost && snake.canBoost();
    const double speed = kSpeed * (1 + snake.bonus.speedPercent / 100) * (snake.boosting ? kBoost : 1);
    snake.speed += (speed - snake.speed) * kHaste;
    if (snake.boosting) {
        const double cost = (kBoostCost + snake.length * kBoostShare) * (1 - snake.bonus.boostSaving) * kTick;
        snake.length -= cost;
        if (++snake.crumbTicks_ == kCrumbTicks) {
            snake.crumbTicks_ = 0;
            const Vec2 end = snake.bodyPoint(snake.bodyLength());
            addFood(end, end, cost * kCrumbTicks * kCrumbValue, false);
        }
    }
    snake.head += towards(snake.heading) * (snake.speed * kTick);
    if (hole.radius > 0) {
        const double away = snake.head.length(), near = 1 - (away - hole.radius) / hole.reach;
        if (near > 0) snake.head = snake.head * (1 - std::min(1.0, near) * hole.pull * kTick / std::max(1.0, away));
    }
    const double most = radius_ - snake.radius(), out = snake.head.length();
    if (cannotDie(snake)) {  // it slides along the border, and along a wall
        if (out > most) snake.head = snake.head * (most / out);
        if (wallSnake_ != kNobody) keepOffWall(snake);
    }
    updateTrail(snake);
}

// Just as far as one that can die may come. All that is near tells which way the wall runs, so the head slides evenly.
void World::keepOffWall(Snake& snake) const {
    const double own = touchOf(snake), least = own + snakes_[size_t(wallSnake_)].radius() * kBodyTouch,
                 near = 3 * least;
    const Vec2 brow = snake.head + towards(snake.heading) * own;
    Vec2 away;
    double nearest = least;
    bodiesNear(brow, near, [&](const Part& part) {
        const Vec2 way = brow - part.at;
        const double distance = way.length();
        if (part.snake != wallSnake_ || distance >= near) return;
        away += way * (near - distance);
        nearest = std::min(nearest, distance);
    });
    if (nearest < least && away != Vec2{}) snake.head += away * ((least - nearest) / away.length());
}

void World::updateTrail(Snake& snake) {
    std::deque<Vec2>& trail = snake.trail_;
    for (Vec2 way = snake.head - trail.front(); way.length() >= kStep; way = snake.head - trail.front()) {
        const Vec2 next = trail.front() + way * (kStep / way.length());
        trail.push_front(next);
        bodyGrid_.add(next, {next, snake.id});
    }
    for (const size_t points = size_t(snake.bodyLength() / kStep) + 1; trail.size() > points;) {
        bodyGrid_.remove(trail.back(), {trail.back(), snake.id});
        trail.pop_back();
    }
}

void World::dropTrail(Snake& snake) {
    for (const Vec2 at : snake.trail_) bodyGrid_.remove(at, {at, snake.id});
    snake.trail_.clear();
}

void World::kill(Snake& snake, int killer) { dying_.emplace_back(snake.id, killer); }

void World::collide(Snake& snake) {
    if (cannotDie(snake)) return;
    if (snake.head.length() > radius_ - snake.radius() * kHeadTouch) return kill(snake);
    if (snake.head.length() < hole.radius) {
        hole.lastMealTick = ticks_;
        return kill(snake);
    }
    if (const auto other = hitBy(snake)) kill(snake, *other == wallSnake_ ? kNobody : *other);
}

std::optional<int> World::hitBy(const Snake& snake, double room) const {
    const double own = touchOf(snake) + room;
    const Vec2 brow = snake.head + towards(snake.heading) * own;
    constexpr double kThickest = 60;
    std::optional<int> hit;
    double nearest = kThickest + room;
    bodiesNear(brow, nearest, [&](const Part& part) {
        const Snake& other = snakes_[size_t(part.snake)];
        if (&other == &snake || other.safeTicks > 0 || snake.isTeammateOf(other)) return;
        if (room > 0 && part.snake == wallSnake_) return;  // nobody lies in it
        const double away = (part.at - brow).length();
        if (away >= nearest || away >= own + other.radius() * kBodyTouch) return;
        nearest = away;
        hit = part.snake;
    });
    return hit;
}

void World::die(const Death& death) {
    Snake& snake = snakes_[size_t(death.snake)];
    deaths.push_back(death);
    if (death.killer != kNobody) {
        Snake& killer = snakes_[size_t(death.killer)];
        ++killer.kills;
        deaths.back().absorbed = death.length * (rules_.absorbed + killer.bonus.absorb);
        killer.length += deaths.back().absorbed;
    }
    scatterFood(snake);
    dropTrail(snake);
    snake.alive = false;
}

Vec2 World::freeSpot(std::optional<Vec2> from, double away) {
    constexpr int kTries = 24;
    constexpr double kFar = 420, kRim = 0.8, kBeyondHole = 0.55;
    const double inner = hole.radius > 0 ? kBeyondHole / kRim * (kBeyondHole / kRim) : 0;
    Vec2 best;
    double bestRoom = -kFar * kFar;
    for (int i = 0; i < kTries; ++i) {
        const Vec2 way = towards(chance_.between(-kPi, kPi));
        const Vec2 at = way * (std::sqrt(inner + (1 - inner) * chance_.unit()) * radius_ * kRim);
        double room = kFar;
        bodiesNear(at, kFar, [&](const Part& part) { room = std::min(room, (part.at - at).length()); });
        if (from) room -= std::max(0.0, away - (at - *from).length());
        if (room > bestRoom) best = at, bestRoom = room;
    }
    return best;
}

// --- Food

Food& World::addFood(Vec2 at, Vec2 from, double value, bool rich) {
    int index = int(food_.size());
    if (freeFood_.empty()) food_.emplace_back();
    else index = freeFood_.back(), freeFood_.pop_back();
    food_[size_t(index)] = {at, from, value, chance_.below(kFoodVariants), rich, 0, ticks_, kNobody, 0};
    foodGrid_.add(at, index);
    ++groundFoodCount_;
    return food_[size_t(index)];
}

// There is less food than should lie about.
bool World::lacksFood() const { return groundFoodCount_ < rules_.foodFactor * kFoodDensity * radius_ * radius_; }

// Single pieces, and rows that are a pleasure to follow.
void World::growFood() {
    const Vec2 way = towards(chance_.between(-kPi, kPi));
    Vec2 at = way * (std::sqrt(chance_.unit()) * radius_ * 0.97);
    double heading = chance_.between(-kPi, kPi);
    const double bend = chance_.between(-0.3, 0.3);
    double value = chance_.between(kFoodLow, kFoodHigh) * foodWorth_;
    const int look = chance_.below(kFoodVariants);
    if (hole.radius > 0 && chance_.happens(hole.foodShare)) {
        at = towards(headingOf(at)) * (hole.radius + hole.reach * chance_.unit());
        value *= 2;
    }
    for (int left = chance_.happens(0.12) ? kGarland : 1;
         left > 0 && at.length() < radius_ * 0.97 && at.length() >= hole.radius; --left) {
        addFood(at, at, value, false).variant = look;
        heading += bend;
        at += towards(heading) * kGarlandGap;
    }
}

// What the hole has reached is gone.
void World::removeFoodInHole() {
    std::vector<int> gone;
    foodGrid_.near({}, hole.radius, [&](int index) {
        if (food_[size_t(index)].at.length() < hole.radius) gone.push_back(index);
    });
    for (const int index : gone) {
        Food& food = food_[size_t(index)];
        foodGrid_.remove(food.at, index);
        --groundFoodCount_;
        food.value = 0;
        freeFood_.push_back(index);
    }
}

// The body becomes a rope of sweets.
void World::scatterFood(const Snake& snake) {
    const double radius = snake.radius(), body = snake.bodyLength();
    const int pieces = std::clamp(int(body / (radius * 1.2)), 6, 60);
    for (int i = 0; i < pieces; ++i) {
        const Vec2 from = snake.bodyPoint(body * (i + 0.5) / pieces);
        const Vec2 way = towards(chance_.between(-kPi, kPi));
        Vec2 at = from + way * (radius * chance_.between(0, 0.6));
        if (at.length() > radius_ * 0.98) at = at * (radius_ * 0.98 / at.length());
        Food& sweet = addFood(at, from, snake.length * rules_.droppedShare / pieces, true);
        sweet.skin = snake.skin;
        sweet.variant = i;
    }
}

void World::eat(Snake& snake) {
    const double reach = snake.reach();
    std::vector<int> found;
    foodGrid_.near(snake.head, reach, [&](int index) {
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

// What has been drawn in flies into the mouth.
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
