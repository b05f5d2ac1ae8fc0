/*
 * Steers a computer snake by rating possible turns. steer counts down to its next decision, then
 * has look gather the obstacles and the border, has goal pick a point to head for, and scores
 * twelve turns by the free way that room finds and by how far they lead off the goal. Both room
 * and goal rely on what look has stored, so look has to run first. The outcome is the snake's
 * wanted heading and its wish to boost, which stay in force until the next decision.
 */
#include "native/arena/Mind.h"

namespace arena {
namespace {
struct Manners {
    int pause;         // ticks between two decisions
    double care;       // how much free room counts against the goal
    double distance;   // points it keeps from others
    double foresight;  // seconds that it thinks ahead of other heads
    double alarm;      // a body that is fewer seconds away frightens it
    double hurry;      // food of this value is worth a boost
};
// Indexed by int(temper_), so the rows must stay in the order of Temper.
constexpr Manners kManners[] = {
    {.pause = 6, .care = 2.6, .distance = 26, .foresight = 0.55, .alarm = 0.8, .hurry = 60},
    {.pause = 9, .care = 1.3, .distance = 9, .foresight = 0.13, .alarm = 0.5, .hurry = 14},
    {.pause = 6, .care = 1.6, .distance = 12, .foresight = 0.25, .alarm = 0.55, .hurry = 30},
};
constexpr double kSight = 330;  // how far ahead it looks for a way
constexpr double kFoodSight = 420;
// Radians, small turns first: steer keeps the earlier of two equal scores, and so the gentler
// turn.
constexpr double kTurns[] = {0, 0.3, -0.3, 0.65, -0.65, 1.05, -1.05, 1.6, -1.6, 2.3, -2.3, 3.1};
constexpr double kRich = 5;      // from this value on, food is worth a way
constexpr double kCrossAhead = 70;
constexpr int kSoonSolid = kTicksPerSecond;  // what can be passed through for longer than this is no obstacle
}  // namespace

// pause_ and stroll_ draw from chance_, so chance_ must be declared before them. The random first
// pause keeps snakes from all deciding in the same tick.
Mind::Mind(Temper temper, uint64_t seed)
    : temper_(temper), chance_(seed), pause_(chance_.below(10)), stroll_(chance_.between(-kPi, kPi)) {}

// Despite its name, huntUntil_ holds the ticks that are left, not a point in time; steer counts it
// down on each call, also while it pauses.
void Mind::hunt(int prey, double seconds) {
    prey_ = prey;
    huntUntil_ = prey == kNobody ? 0 : int64_t(seconds * kTicksPerSecond);
}

void Mind::steer(World& world, Snake& self) {
    if (prey_ != kNobody && --huntUntil_ <= 0) prey_ = kNobody;
    if (--pause_ > 0) return;
    const Manners& manners = kManners[int(temper_)];
    pause_ = manners.pause + chance_.below(4);

    look(world, self);
    // Reset before goal is called, as goal only sets hurry_ on the paths where speed matters.
    hurry_ = false;
    const double wish = headingOf(goal(world, self) - self.head);
    double best = -1e9, bestRoom = 0;
    const double ahead = room(self, self.heading);
    const double fright = self.speed * manners.alarm;
    const bool alarmed = ahead < fright;
    for (const double turn : kTurns) {
        const double heading = self.heading + turn;
        const double free = room(self, heading) - std::abs(turn) * 14;
        const double off = std::abs(wrapped(heading - wish)) / kPi;
        // Room counts up to `care`, the angle off the goal costs up to 1, and room below `fright`
        // costs up to 3 more or so. With care 1.6, 165 points of room and a goal at a right angle,
        // the score is 0.8 - 0.5 = 0.3, if 165 is no less than `fright`.
        const double score = free / kSight * manners.care - off - 3 * std::max(0.0, 1 - free / fright);
        if (score <= best) continue;
        best = score;
        bestRoom = free;
        self.wanted = wrapped(heading);
    }
    // Nothing in the way: straight to the goal, not in one of the steps.
    const double straight = wrapped(wish - self.heading);
    if (!alarmed && std::abs(straight) < 0.9 && room(self, wish) > kSight * 0.8) self.wanted = wish;
    self.wantsBoost = hurry_ && !alarmed && bestRoom > kSight * 0.55 && self.length > 90;
}

void Mind::look(const World& world, const Snake& self) {
    const Manners& manners = kManners[int(temper_)];
    obstacles_.clear();
    border_ = world.radius();
    // The snake's own size is added to the obstacles, so that room can treat the snake as a point.
    const double own = self.radius() * 0.7 + manners.distance;
    world.bodiesNear(self.head, kSight, [&](const World::Part& part) {
        const Snake& other = world.snakes()[size_t(part.snake)];
        if (part.snake == self.id || other.safeTicks > kSoonSolid || (self.team && self.team == other.team)) return;
        obstacles_.push_back({part.at - self.head, other.radius() + own});
    });
    for (const Snake& other : world.snakes()) {
        if (!other.alive || other.id == self.id || (other.head - self.head).length() > kSight) continue;
        if (self.team && self.team == other.team) continue;
        // Marks where the other head will soon be. A foresight of 0.55 gives four points, at 0.12,
        // 0.26, 0.40 and 0.54 seconds; 0.25 gives only the first.
        for (double seconds = 0.12; seconds <= manners.foresight; seconds += 0.14) {
            obstacles_.push_back({other.ahead(seconds) - self.head, other.radius() + own});
        }
    }
}

// How far it could go this way, once it has turned.
double Mind::room(const Snake& self, double heading) const {
    const Vec2 way = towards(heading), now = towards(self.heading);
    const double turn = std::abs(wrapped(heading - self.heading));
    const double bend = self.speed / self.turnSpeed();  // the radius of its turns
    const Vec2 side = Vec2{-now.y, now.x} * (wrapped(heading - self.heading) > 0 ? 1 : -1);
    // The end of the arc that the turn takes, relative to the head. With a bend of 60, a right
    // angle ends 60 points ahead and 60 aside. `half` is the middle of the same arc.
    const Vec2 turned = now * (bend * std::sin(turn)) + side * (bend * (1 - std::cos(turn)));
    const Vec2 half = now * (bend * std::sin(turn / 2)) + side * (bend * (1 - std::cos(turn / 2)));
    double free = kSight;
    for (const Obstacle& thing : obstacles_) {
        // The straight way is measured only from the end of the arc, so this catches what blocks
        // the arc itself.
        if ((thing.at - half).length() < thing.radius * 0.8) return 0;
        const Vec2 from = thing.at - turned;
        const double along = from.x * way.x + from.y * way.y;
        if (along <= -thing.radius || along - thing.radius >= free) continue;
        const double aside = std::abs(from.x * way.y - from.y * way.x);
        if (aside >= thing.radius) continue;
        // Where the way enters the circle: with a radius of 50, a centre 200 along and 30 aside,
        // that is 200 - 40 = 160.
        const double reached = along - std::sqrt(thing.radius * thing.radius - aside * aside);
        if (reached > 0) free = std::min(free, reached);
        else if (from.length() < thing.radius) free = std::min(free, std::max(0.0, from.length() * 0.3));
    }
    // To the border, from inside.
    const Vec2 at = self.head + turned;
    const double margin = border_ - self.radius() - bend * 0.5;
    const double along = at.x * way.x + at.y * way.y;
    // Solves for the distance at which the way meets a circle of radius `margin` around the
    // world's middle. From 600 points out, heading straight outwards with a margin of 1000, 400
    // are left. Zero or less means that the way misses the circle.
    const double inside = along * along + margin * margin - at.x * at.x - at.y * at.y;
    return inside <= 0 ? 0 : std::min(free, std::max(0.0, std::sqrt(inside) - along));
}

// Tries prey, flight, food and strolling in this order. It has side effects: it sets hurry_, drops
// prey that is dead or still protected, and moves stroll_ on.
Vec2 Mind::goal(const World& world, const Snake& self) {
    const Manners& manners = kManners[int(temper_)];
    if (prey_ != kNobody) {
        const Snake& prey = world.snakes()[size_t(prey_)];
        if (prey.alive && prey.safeTicks == 0) {
            hurry_ = (prey.head - self.head).length() < 520;
            return crossing(self, prey);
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

std::optional<Vec2> Mind::bestFood(const World& world, const Snake& self) const {
    std::optional<Vec2> best;
    double most = 0;
    world.foodNear(self.head, kFoodSight, [&](const Food& food) {
        const Vec2 way = food.at - self.head;
        const double distance = way.length();
        // What lies beside the head could only be circled.
        const double off = std::abs(wrapped(headingOf(way) - self.heading));
        if (distance < 130 && off > 1.2) return;
        // Food above kRich counts double, and food straight behind gets 0.4 instead of 1.4. A
        // value of 6 at 140 points is worth 12 / 200 * 1.4 = 0.084 straight ahead.
        const double worth = (food.value + (food.value > kRich ? food.value : 0)) / (distance + 60) * (1.4 - off / kPi);
        if (worth > most) most = worth, best = food.at;
    });
    return best;
}

// A point in front of the other's head; from there it turns across.
Vec2 Mind::crossing(const Snake& self, const Snake& prey) const {
    const double distance = (prey.head - self.head).length();
    const Vec2 way = towards(prey.heading);
    const Vec2 rel = self.head - prey.head;
    const double ahead = rel.x * way.x + rel.y * way.y, aside = rel.x * way.y - rel.y * way.x;
    if (ahead > 30 && std::abs(aside) < 130) {
        // `aside` tells on which side of the other's path this snake is; the sign makes it turn
        // towards that path and over it.
        const double across = aside > 0 ? -1 : 1;
        return self.head + Vec2{way.y, -way.x} * (across * 200);
    }
    // Leads the target by the time needed to get there at 420 points a second: at a distance of
    // 420, the prey's speed counts for one full second.
    return prey.head + way * (prey.speed * distance / 420 + kCrossAhead + prey.radius());
}
}  // namespace arena
