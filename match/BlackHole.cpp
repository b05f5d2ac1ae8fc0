// The challenge of the black hole mode. The hole grows in the centre and pulls at snakes that come near. The best food
// lies at its rim.

#include "match/Challenges.h"
#include "match/Field.h"
#include "match/Texts.h"

namespace arena {
namespace {
constexpr double kStartRadius = 150, kEndRadius = 600;  // at the start and at the end of the match
constexpr double kReach = 400, kPull = 90, kRimFoodShare = 0.4;
constexpr double kTon = 1e6, kLastSeconds = 20;  // grams; seconds

constexpr double kLessonSeconds = 3;     // from one lesson to the next
constexpr double kWarningSeconds = 2.5;  // before the snake reaches the hole's rim, the player reads a warning
// In a player's first match: the latest times of two lessons, and the time after which the countdown would cover one.
constexpr double kLatestWarning = 10, kLatestBoostLesson = 20, kLastLesson = 34;
constexpr int kBoostLessonTicks = kTicksPerSecond;            // of boosting
constexpr double kRemainsDistance = 400, kRemainsWorth = 40;  // points from the head; length that they add
enum Title { heaviest = 6, deadliest, unhurt, tons };         // rows of the table kda
}  // namespace

BlackHole::BlackHole(Field& field, uint64_t seed)
    : Challenge(field, seed), guided_(field.startParams()["needGuide"].flag()) {
    Hole& hole = world().hole;
    hole.radius = kStartRadius;
    hole.reach = kReach;
    hole.pull = kPull;
    hole.foodShare = kRimFoodShare;
}

// Chooses who reads lessons. Players of higher tiers know how to win.
void BlackHole::begin() {
    for (const Player& player : field_.players()) {
        const double tier = field_.seatOf(player.snake)["rankId"].number();
        if (guided_ || tier <= field_.mode().lastEasyTier) beginners_.emplace(player.snake, Beginner{});
    }
}

void BlackHole::tick() {
    for (const Death& death : world().deaths) everDied_.insert(death.snake);
    if (!guided_) {
        grow();
        announce();
    } else if (distanceToRim(player()) < player().radius()) {
        player().safeTicks = player().armour = 0;  // otherwise, the player would learn that the hole is harmless
    }
    for (const Player& player : field_.players()) {
        const auto beginner = beginners_.find(player.snake);
        if (beginner != beginners_.end()) teach(player, beginner->second);
    }
}

void BlackHole::grow() {
    world().hole.radius =
        kStartRadius + (kEndRadius - kStartRadius) * std::min(1.0, playedSeconds() / field_.mode().matchSeconds);
}

void BlackHole::announce() {
    for (const Player& player : field_.players()) {
        if (field_.scoreOf(field_.snakeOf(player)) >= kTon && reachedTon_.insert(player.snake).second)
            say(texts::kTon, player.snake);
    }
    if (!feastAnnounced_ && field_.secondsLeft() <= kLastSeconds) {
        feastAnnounced_ = true;
        say(texts::kLastFeast);
    }
}

// --- Lessons

void BlackHole::teach(const Player& player, Beginner& beginner) {
    const Snake& snake = field_.snakeOf(player);
    if (snake.alive && snake.boosting && !player.autopilot) ++beginner.boostTicks;
    for (const Death& death : world().deaths) {
        if (death.snake == player.snake) beginner.fellIn |= death.at.length() < world().hole.radius;
        if (death.killer == player.snake) beginner.lastKillAt = playedSeconds();
    }
    const std::string* lesson = snake.alive ? dueLesson(player, beginner) : nullptr;
    if (!lesson) return;
    beginner.lessons.insert(*lesson);
    beginner.nextLessonAt = playedSeconds() + kLessonSeconds;
    say(*lesson, player.snake);
}

// Returns the lesson whose moment has come, or null.
const std::string* BlackHole::dueLesson(const Player& player, const Beginner& beginner) const {
    const Snake& snake = field_.snakeOf(player);
    const double now = playedSeconds(), distance = distanceToRim(snake);
    if (guided_ && !beginner.knows(texts::kHolePulls)) {
        // The warning is urgent, so it doesn't wait. Shortly before its latest time, no other lesson begins.
        if (distance < kWarningSeconds * snake.speed || now >= kLatestWarning) return &texts::kHolePulls;
        if (now + kLessonSeconds > kLatestWarning) return nullptr;
    }
    if (now < beginner.nextLessonAt) return nullptr;
    if (guided_) {
        if (now > kLastLesson || isFallingIn(snake)) return nullptr;
        if (!beginner.knows(texts::kWeightWins)) return &texts::kWeightWins;
        if (!beginner.knows(texts::kLighter) && beginner.fellIn) return &texts::kLighter;
        if (!beginner.knows(texts::kBestSweets) && beginner.knows(texts::kHolePulls)) return &texts::kBestSweets;
    } else if (distance < world().hole.reach || snake.safeTicks > 0 || player.autopilot ||
               now < beginner.lastKillAt + kLessonSeconds) {
        return nullptr;
    }
    const bool isBoostLessonDue = beginner.boostTicks >= kBoostLessonTicks || (guided_ && now >= kLatestBoostLesson);
    if (!beginner.knows(texts::kBoostCosts) && isBoostLessonDue) return &texts::kBoostCosts;
    if (!beginner.knows(texts::kEatRemains) && remainsNear(snake.head) > kRemainsWorth) return &texts::kEatRemains;
    return nullptr;
}

// Returns true if the snake may reach the hole before the player has read a lesson.
bool BlackHole::isFallingIn(const Snake& snake) const {
    const double angleToHole = std::abs(wrapAngle(headingOf(-snake.head) - snake.heading));
    return angleToHole < kPi / 4 && distanceToRim(snake) < kLessonSeconds * snake.speed;
}

// Returns how much length the food of dead snakes around this point would add.
double BlackHole::remainsNear(Vec2 point) const {
    double worth = 0;
    world().foodNear(point, kRemainsDistance, [&](const Food& food) {
        if (food.fromDeadSnake && (food.at - point).length() < kRemainsDistance) worth += food.value;
    });
    return worth;
}

std::vector<int> BlackHole::titles(const Snake& snake) const {
    auto hasMost = [&](auto member) {
        return std::ranges::none_of(field_.world().snakes(),
                                    [&](const Snake& other) { return other.*member > snake.*member; });
    };
    std::vector<int> earned;
    if (hasMost(&Snake::length)) earned.push_back(heaviest);
    if (snake.kills > 0 && hasMost(&Snake::kills)) earned.push_back(deadliest);
    if (!everDied_.contains(snake.id)) earned.push_back(unhurt);
    if (field_.scoreOf(snake) >= kTon) earned.push_back(tons);
    return earned;
}
}  // namespace arena
