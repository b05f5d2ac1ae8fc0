// The black hole grows in the middle, pulls at those who come near, and the best sweets lie at its rim.

#include <utility>

#include "match/Challenges.h"
#include "match/Field.h"
#include "match/Texts.h"

namespace arena {
namespace {
constexpr double kSmall = 150, kLarge = 600;  // radius, as the match begins and ends
constexpr double kReach = 400, kPull = 90, kFed = 0.4;
constexpr double kTon = 1e6, kLastSeconds = 20;
constexpr double kToRead = 3;  // seconds between two lessons
constexpr struct {
    double at;  // seconds
    const std::string* words;
} kLessons[] = {{2, &texts::kWeightWins}, {8, &texts::kBestSweets}};
enum Title { heaviest = 6, deadliest, unhurt, tons };
}  // namespace

Pit::Pit(Field& field, uint64_t seed) : Challenge(field, seed), still_(field.start()["needGuide"].flag()) {
    Hole& hole = world().hole;
    hole.radius = kSmall;
    hole.reach = kReach;
    hole.pull = kPull;
    hole.fed = kFed;
}

void Pit::tick() {
    for (const Death& death : world().deaths) fallen_.insert(death.snake);
    if (still_) return teach();
    world().hole.radius = kSmall + (kLarge - kSmall) * std::min(1.0, seconds() / field_.mode().seconds);
    for (const Player& one : field_.players()) {
        if (field_.scoreOf(field_.snakeOf(one)) >= kTon && tons_.insert(one.snake).second) say(texts::kTon, one.snake);
    }
    if (!last_ && field_.secondsLeft() <= kLastSeconds) last_ = true, say(texts::kLastFeast);
}

// What the first match teaches: two things by the clock, two when they happen. Each stays until it has been read, and who
// has fallen in reads what that means once back.
void Pit::teach() {
    const Hole& hole = world().hole;
    const double away = player().head.length() - hole.radius;
    if (!player().alive) sank_ = sank_ || away <= 0;
    if (!player().alive || seconds() < readAt_) return;
    auto lesson = [this](const std::string& words) {
        readAt_ = seconds() + kToRead;
        say(words);
    };
    if (sank_ && !std::exchange(lighter_, true)) lesson(texts::kLighter);
    else if (away < hole.reach && !std::exchange(pulled_, true)) lesson(texts::kHolePulls);
    else if (taught_ < int(std::size(kLessons)) && seconds() >= kLessons[taught_].at)
        lesson(*kLessons[taught_++].words);
}

std::vector<int> Pit::titles(const Snake& snake) const {
    auto most = [&](auto field) {
        return std::ranges::none_of(field_.world().snakes(),
                                    [&](const Snake& other) { return other.*field > snake.*field; });
    };
    std::vector<int> earned;
    if (most(&Snake::length)) earned.push_back(heaviest);
    if (snake.kills > 0 && most(&Snake::kills)) earned.push_back(deadliest);
    if (!fallen_.contains(snake.id)) earned.push_back(unhurt);
    if (field_.scoreOf(snake) >= kTon) earned.push_back(tons);
    return earned;
}
}  // namespace arena
