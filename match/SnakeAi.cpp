#include "match/SnakeAi.h"

namespace arena {
namespace {
// How the snakes of each temper play.
struct TemperSettings {
    int decisionTicks;        // from one decision to the next
    double distance;          // points that it likes to keep from obstacles
    double foresightSeconds;  // how far ahead it predicts the way of other heads
    int steps;                // of `kStepSeconds`, for which it predicts its own way
    bool boostsForFood;
};
constexpr TemperSettings kTemperSettings[] = {
    // in the order of `Temper`
    {.decisionTicks = 6, .distance = 34, .foresightSeconds = 0.6, .steps = 9, .boostsForFood = false},
    {.decisionTicks = 9, .distance = 10, .foresightSeconds = 0.13, .steps = 6, .boostsForFood = true},
    {.decisionTicks = 6, .distance = 14, .foresightSeconds = 0.3, .steps = 7, .boostsForFood = false},
};
constexpr double kStepSeconds = 0.17;                                                   // of a predicted step
constexpr double kSight = 340, kFoodSight = 420;                                        // points
constexpr double kTriedTurns[] = {0, 0.3, -0.3, 0.7, -0.7, 1.3, -1.3, 2.1, -2.1, 3.1};  // radians
// Costs of a predicted way. A crash costs more the earlier it comes. For comparison, turning away from the goal costs
// up to 1.
constexpr double kCrashCost = 8, kEarlyCrashCost = 12, kTightCost = 0.7;
constexpr double kMaxDangerForBoost = 0.5;  // it boosts towards its goal only if the way costs less
constexpr double kRichFood = 5;             // food above this value counts double
constexpr double kCutInDistance = 70;       // points in front of the prey's head
constexpr double kRoomForPlayers = 24;      // points that it keeps from a player's head, besides the usual distance
constexpr int kSoonSolidTicks = kTicksPerSecond;              // it avoids snakes that will be solid so soon
constexpr double kSolidShare = 0.55;                          // of its own radius, when it passes obstacles
constexpr double kHoleMargin = 70, kStrikeMargin = 12;        // points
constexpr double kCircleShare = 0.8, kMaxCircleRadius = 260;  // of its length that becomes the circle; points
constexpr int kCircleCheckTicks = 8;                          // ticks from one look for obstacles to the next
}  // namespace

SnakeAi::SnakeAi(Temper temper, uint64_t seed)
    : temper_(temper), chance_(seed), ticksToDecision_(chance_.below(10)), wanderHeading_(chance_.between(-kPi, kPi)) {}

void SnakeAi::hunt(int prey, double seconds) {
    prey_ = prey;
    huntTicks_ = int(seconds * kTicksPerSecond);
}

void SnakeAi::startCircle(const Snake& self, bool left) {
    const double radius = std::min(kMaxCircleRadius, self.bodyLength() * kCircleShare / (2 * kPi));
    circleTurn_ = (left ? 1 : -1) * self.speed / radius / kTicksPerSecond;
    circleTicks_ = int(2 * kPi / std::abs(circleTurn_) * 1.3);
}

// Ends the circle if something is in the way.
bool SnakeAi::continueCircle(const World& world, Snake& self) {
    if (circleTicks_ <= 0) return false;
    if (--circleTicks_ % kCircleCheckTicks == 0) {
        findObstacles(world, self);
        if (danger(self, wrapAngle(self.heading + circleTurn_ * kCircleCheckTicks)) >= kCrashCost) circleTicks_ = 0;
    }
    self.targetHeading = wrapAngle(self.heading + circleTurn_);
    self.wantsBoost = false;
    return circleTicks_ > 0;
}

void SnakeAi::steer(const World& world, Snake& self) {
    if (prey_ != kNobody && --huntTicks_ <= 0) prey_ = kNobody;
    if (continueCircle(world, self)) return;
    if (--ticksToDecision_ > 0) return;
    ticksToDecision_ = kTemperSettings[int(temper_)].decisionTicks + chance_.below(4);

    findObstacles(world, self);
    goalWorthBoost_ = false;
    const double wanted = headingOf(chooseGoal(world, self) - self.head);
    double leastCost = danger(self, wanted);
    self.targetHeading = wanted;
    const double costToGoal = leastCost;
    for (const double turn : kTriedTurns) {
        if (leastCost < 0.05) break;
        const double heading = wrapAngle(self.heading + turn);
        const double cost = danger(self, heading) + std::abs(wrapAngle(heading - wanted)) / kPi;
        if (cost < leastCost) {
            leastCost = cost;
            self.targetHeading = heading;
        }
    }
    self.wantsBoost = goalWorthBoost_ && costToGoal < kMaxDangerForBoost && self.length > 90;
}

void SnakeAi::findObstacles(const World& world, const Snake& self) {
    obstacles_.clear();
    fallingObstacles_.clear();
    borderRadius_ = world.radius();
    holeRadius_ = world.hole.radius > 0 ? world.hole.radius + kHoleMargin : 0;
    for (const Strike& strike : world.strikes()) {
        if ((strike.at - self.head).length() < kSight + strike.radius && strike.owner != self.id)
            fallingObstacles_.push_back({strike.at, strike.radius + kStrikeMargin,
                                         double(strike.landingTick - world.ticks()) / kTicksPerSecond});
    }
    const double ownRadius = self.radius() * kSolidShare;
    auto isHarmless = [&](const Snake& other) {
        return other.id == self.id || other.safeTicks > kSoonSolidTicks || self.isTeammateOf(other);
    };
    world.bodiesNear(self.head, kSight, [&](const World::Part& part) {
        const Snake& other = world.snakes()[size_t(part.snake)];
        if (!isHarmless(other)) obstacles_.push_back({part.at, other.radius() + ownRadius});
    });
    for (const Snake& other : world.snakes()) {
        if (!other.alive || isHarmless(other) || (other.head - self.head).length() > kSight) continue;
        const bool keepsClear = other.keepClearSeconds > 0 && prey_ != other.id;
        const double seconds = keepsClear ? other.keepClearSeconds : kTemperSettings[int(temper_)].foresightSeconds;
        for (double ahead = 0.12; ahead <= seconds; ahead += 0.14) {
            obstacles_.push_back(
                {other.headAfter(ahead), other.radius() + ownRadius + (keepsClear ? kRoomForPlayers : 0)});
        }
    }
}

// Returns the cost of turning to `heading` and keeping it. The prediction includes the curve of the turn.
double SnakeAi::danger(const Snake& self, double heading) const {
    const TemperSettings& settings = kTemperSettings[int(temper_)];
    const double turn = self.turnSpeed() * kStepSeconds, margin = borderRadius_ - self.radius();
    Vec2 at = self.head;
    double currentHeading = self.heading, tightness = 0;
    for (int step = 0; step < settings.steps; ++step) {
        const double turned = std::clamp(wrapAngle(heading - currentHeading), -turn, turn);
        at += unitVector(currentHeading + turned / 2) * (self.speed * kStepSeconds);
        currentHeading += turned;
        const double earliness = 1 - double(step) / settings.steps;
        bool crash = at.length() > margin || at.length() < holeRadius_;
        for (const FallingObstacle& obstacle : fallingObstacles_) {
            crash |= std::abs(obstacle.secondsLeft - (step + 1) * kStepSeconds) < kStepSeconds &&
                     (obstacle.at - at).length() < obstacle.radius;
        }
        for (const Obstacle& obstacle : obstacles_) {
            const Vec2 offset = obstacle.at - at;
            const double reach = obstacle.radius + settings.distance,
                         distanceSquared = offset.x * offset.x + offset.y * offset.y;
            if (distanceSquared >= reach * reach) continue;
            crash |= distanceSquared < obstacle.radius * obstacle.radius;
            tightness = std::max(tightness, earliness * (reach - std::sqrt(distanceSquared)) / settings.distance);
        }
        if (crash) return kCrashCost + kEarlyCrashCost * earliness;
    }
    return kTightCost * std::min(tightness, 1.0);
}

Vec2 SnakeAi::chooseGoal(const World& world, const Snake& self) {
    const TemperSettings& settings = kTemperSettings[int(temper_)];
    if (prey_ != kNobody) {
        const Snake& prey = world.snakes()[size_t(prey_)];
        if (prey.alive && prey.safeTicks == 0) {
            goalWorthBoost_ = (prey.head - self.head).length() < 520;
            return interceptPoint(self, prey);
        }
        prey_ = kNobody;
    }
    if (temper_ == Temper::timid) {  // it flees from a longer snake that comes near
        for (const Snake& other : world.snakes()) {
            const Vec2 offset = self.head - other.head;
            if (!other.alive || other.id == self.id || other.length < self.length || offset.length() > 190) continue;
            goalWorthBoost_ = offset.length() < 120;
            return self.head + offset;
        }
    }
    if (const auto food = bestFood(world, self)) {
        goalWorthBoost_ = (*food - self.head).length() > 90 && chance_.happens(0.8) && settings.boostsForFood;
        return *food;
    }
    wanderHeading_ += chance_.between(-0.5, 0.5);
    if (self.head.length() > borderRadius_ * 0.75) wanderHeading_ = headingOf(-self.head);
    return self.head + unitVector(wanderHeading_) * kSight;
}

std::optional<Vec2> SnakeAi::bestFood(const World& world, const Snake& self) const {
    std::optional<Vec2> best;
    double bestWorth = 0;
    world.foodNear(self.head, kFoodSight, [&](const Food& food) {
        const Vec2 offset = food.at - self.head;
        const double distance = offset.length();
        // The snake could only circle around food beside its head.
        const double angleOff = std::abs(wrapAngle(headingOf(offset) - self.heading));
        if (distance < 130 && angleOff > 1.2) return;
        const double worth =
            (food.value + (food.value > kRichFood ? food.value : 0)) / (distance + 60) * (1.4 - angleOff / kPi);
        if (worth > bestWorth) {
            bestWorth = worth;
            best = food.at;
        }
    });
    return best;
}

// Returns a point in front of the prey's head. A snake that is already there turns across the prey's way instead.
Vec2 SnakeAi::interceptPoint(const Snake& self, const Snake& prey) const {
    const double distance = (prey.head - self.head).length();
    const Vec2 direction = unitVector(prey.heading);
    const Vec2 offset = self.head - prey.head;
    const double ahead = offset.x * direction.x + offset.y * direction.y,
                 aside = offset.x * direction.y - offset.y * direction.x;
    if (ahead > 30 && std::abs(aside) < 130) {
        const double side = aside > 0 ? -1 : 1;
        return self.head + Vec2{direction.y, -direction.x} * (side * 200);
    }
    return prey.head + direction * (prey.speed * distance / 420 + kCutInDistance + prey.radius());
}
}  // namespace arena
