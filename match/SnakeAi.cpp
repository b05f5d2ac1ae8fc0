#include "match/SnakeAi.h"

namespace arena {
namespace {
struct Manners {
    int pause;         // ticks between two decisions
    double distance;   // points it likes to keep from others
    double foresight;  // seconds that it thinks ahead of other heads
    int steps;         // that it thinks ahead on its own way
    double hurry;      // food of this value is worth a boost
};
constexpr Manners kManners[] = {
    {.pause = 6, .distance = 34, .foresight = 0.6, .steps = 9, .hurry = 60},
    {.pause = 9, .distance = 10, .foresight = 0.13, .steps = 6, .hurry = 14},
    {.pause = 6, .distance = 14, .foresight = 0.3, .steps = 7, .hurry = 30},
};
constexpr double kStep = 0.17;  // seconds
constexpr double kSight = 340, kFoodSight = 420;
constexpr double kTurns[] = {0, 0.3, -0.3, 0.7, -0.7, 1.3, -1.3, 2.1, -2.1, 3.1};
constexpr double kCrash = 8, kCrashSoon = 12, kTight = 0.7;  // how much it fears them; a goal behind it costs 1
constexpr double kCalm = 0.5;                                // a way of less danger may be taken in haste
constexpr double kRich = 5;                                  // from this value on, food is worth a way
constexpr double kCrossAhead = 70;
constexpr double kPoliteRoom = 24;                    // points more that it keeps from a head it respects
constexpr int kSoonSolid = kTicksPerSecond;           // what can be passed through for longer than this is no obstacle
constexpr double kBodyShare = 0.55;                   // of the own radius that may not touch anything
constexpr double kHoleRoom = 70, kFallRoom = 12;      // points that it keeps from the hole, and from what falls
constexpr double kCircle = 0.8, kWidestCircle = 260;  // of its length; points
constexpr int kLooksWhileCircling = 8;                // ticks between two looks
}  // namespace

SnakeAi::SnakeAi(Temper temper, uint64_t seed)
    : temper_(temper), chance_(seed), pause_(chance_.below(10)), stroll_(chance_.between(-kPi, kPi)) {}

void SnakeAi::hunt(int prey, double seconds) {
    prey_ = prey;
    huntTicks_ = int(seconds * kTicksPerSecond);
}

void SnakeAi::startCircle(const Snake& self, bool left) {
    const double radius = std::min(kWidestCircle, self.bodyLength() * kCircle / (2 * kPi));
    bend_ = (left ? 1 : -1) * self.speed / radius / kTicksPerSecond;
    circleTicks_ = int(2 * kPi / std::abs(bend_) * 1.3);
}

// As long as nothing is in the way.
bool SnakeAi::continueCircle(const World& world, Snake& self) {
    if (circleTicks_ <= 0) return false;
    if (--circleTicks_ % kLooksWhileCircling == 0) {
        look(world, self);
        if (danger(self, wrapped(self.heading + bend_ * kLooksWhileCircling)) >= kCrash) circleTicks_ = 0;
    }
    self.targetHeading = wrapped(self.heading + bend_);
    self.wantsBoost = false;
    return circleTicks_ > 0;
}

void SnakeAi::steer(const World& world, Snake& self) {
    if (prey_ != kNobody && --huntTicks_ <= 0) prey_ = kNobody;
    if (continueCircle(world, self)) return;
    if (--pause_ > 0) return;
    pause_ = kManners[int(temper_)].pause + chance_.below(4);

    look(world, self);
    hurry_ = false;
    const double wish = headingOf(goal(world, self) - self.head);
    double least = danger(self, wish);
    self.targetHeading = wish;
    const double there = least;
    for (const double turn : kTurns) {
        if (least < 0.05) break;  // nothing in the way
        const double heading = wrapped(self.heading + turn);
        const double cost = danger(self, heading) + std::abs(wrapped(heading - wish)) / kPi;
        if (cost < least) least = cost, self.targetHeading = heading;
    }
    self.wantsBoost = hurry_ && there < kCalm && self.length > 90;
}

void SnakeAi::look(const World& world, const Snake& self) {
    obstacles_.clear();
    falling_.clear();
    border_ = world.radius();
    hole_ = world.hole.radius > 0 ? world.hole.radius + kHoleRoom : 0;
    for (const Strike& strike : world.strikes()) {
        if ((strike.at - self.head).length() < kSight + strike.radius && strike.owner != self.id)
            falling_.push_back(
                {strike.at, strike.radius + kFallRoom, double(strike.landingTick - world.ticks()) / kTicksPerSecond});
    }
    const double own = self.radius() * kBodyShare;
    auto harmless = [&](const Snake& other) {
        return other.id == self.id || other.safeTicks > kSoonSolid || self.isTeammateOf(other);
    };
    world.bodiesNear(self.head, kSight, [&](const World::Part& part) {
        const Snake& other = world.snakes()[size_t(part.snake)];
        if (!harmless(other)) obstacles_.push_back({part.at, other.radius() + own});
    });
    for (const Snake& other : world.snakes()) {
        if (!other.alive || harmless(other) || (other.head - self.head).length() > kSight) continue;
        const bool polite = other.keepClearSeconds > 0 && prey_ != other.id;
        const double seconds = polite ? other.keepClearSeconds : kManners[int(temper_)].foresight;
        for (double ahead = 0.12; ahead <= seconds; ahead += 0.14) {
            obstacles_.push_back({other.headAfter(ahead), other.radius() + own + (polite ? kPoliteRoom : 0)});
        }
    }
}

// Of turning this way and going on. It thinks of its way as it will really be, with the turn in it.
double SnakeAi::danger(const Snake& self, double heading) const {
    const Manners& manners = kManners[int(temper_)];
    const double turn = self.turnSpeed() * kStep, margin = border_ - self.radius();
    Vec2 at = self.head;
    double now = self.heading, tight = 0;
    for (int step = 0; step < manners.steps; ++step) {
        const double turned = std::clamp(wrapped(heading - now), -turn, turn);
        at += towards(now + turned / 2) * (self.speed * kStep);
        now += turned;
        const double early = 1 - double(step) / manners.steps;
        bool crash = at.length() > margin || at.length() < hole_;
        for (const Falling& thing : falling_) {
            crash |=
                std::abs(thing.secondsLeft - (step + 1) * kStep) < kStep && (thing.at - at).length() < thing.radius;
        }
        for (const Obstacle& thing : obstacles_) {
            const Vec2 way = thing.at - at;
            const double reach = thing.radius + manners.distance, square = way.x * way.x + way.y * way.y;
            if (square >= reach * reach) continue;
            crash |= square < thing.radius * thing.radius;
            tight = std::max(tight, early * (reach - std::sqrt(square)) / manners.distance);
        }
        if (crash) return kCrash + kCrashSoon * early;
    }
    return kTight * std::min(tight, 1.0);
}

Vec2 SnakeAi::goal(const World& world, const Snake& self) {
    const Manners& manners = kManners[int(temper_)];
    if (prey_ != kNobody) {
        const Snake& prey = world.snakes()[size_t(prey_)];
        if (prey.alive && prey.safeTicks == 0) {
            hurry_ = (prey.head - self.head).length() < 520;
            return interceptPoint(self, prey);
        }
        prey_ = kNobody;
    }
    if (temper_ == Temper::timid) {  // away from a larger head that comes near
        for (const Snake& other : world.snakes()) {
            const Vec2 away = self.head - other.head;
            if (!other.alive || other.id == self.id || other.length < self.length || away.length() > 190) continue;
            hurry_ = away.length() < 120;
            return self.head + away;
        }
    }
    if (const auto food = bestFood(world, self)) {
        hurry_ = (*food - self.head).length() > 90 && chance_.happens(0.8) && manners.hurry < 20;
        return *food;
    }
    stroll_ += chance_.between(-0.5, 0.5);
    if (self.head.length() > border_ * 0.75) stroll_ = headingOf(-self.head);
    return self.head + towards(stroll_) * kSight;
}

std::optional<Vec2> SnakeAi::bestFood(const World& world, const Snake& self) const {
    std::optional<Vec2> best;
    double most = 0;
    world.foodNear(self.head, kFoodSight, [&](const Food& food) {
        const Vec2 way = food.at - self.head;
        const double distance = way.length();
        // What lies beside the head could only be circled.
        const double off = std::abs(wrapped(headingOf(way) - self.heading));
        if (distance < 130 && off > 1.2) return;
        const double worth = (food.value + (food.value > kRich ? food.value : 0)) / (distance + 60) * (1.4 - off / kPi);
        if (worth > most) most = worth, best = food.at;
    });
    return best;
}

// A point in front of the other's head; from there it turns across.
Vec2 SnakeAi::interceptPoint(const Snake& self, const Snake& prey) const {
    const double distance = (prey.head - self.head).length();
    const Vec2 way = towards(prey.heading);
    const Vec2 rel = self.head - prey.head;
    const double ahead = rel.x * way.x + rel.y * way.y, aside = rel.x * way.y - rel.y * way.x;
    if (ahead > 30 && std::abs(aside) < 130) {
        const double across = aside > 0 ? -1 : 1;
        return self.head + Vec2{way.y, -way.x} * (across * 200);
    }
    return prey.head + way * (prey.speed * distance / 420 + kCrossAhead + prey.radius());
}
}  // namespace arena
