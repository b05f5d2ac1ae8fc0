// The black hole grows in the middle, pulls at those who come near, and the best sweets lie at its rim.

#include <utility>

#include "match/Challenges.h"
#include "match/Field.h"
#include "match/Texts.h"

namespace arena {
namespace {
constexpr double kStartRadius = 150, kEndRadius = 600;  // radius, as the match begins and ends
constexpr double kReach = 400, kPull = 90, kRimFoodShare = 0.4;
constexpr double kTon = 1e6, kLastSeconds = 20;
constexpr double kLessonSeconds = 3;  // seconds between two lessons
constexpr struct {
    double at;  // seconds
    const std::string* words;
} kLessons[] = {{2, &texts::kWeightWins}, {8, &texts::kBestSweets}};
enum Title { heaviest = 6, deadliest, unhurt, tons };
}  // namespace

BlackHole::BlackHole(Field& field, uint64_t seed)
    : Challenge(field, seed), guided_(field.startParams()["needGuide"].flag()) {
    Hole& hole = world().hole;
    hole.radius = kStartRadius;
    hole.reach = kReach;
    hole.pull = kPull;
    hole.foodShare = kRimFoodShare;
}

void BlackHole::tick() {
    for (const Death& death : world().deaths) everDied_.insert(death.snake);
    if (guided_) return teach();
    world().hole.radius =
        kStartRadius + (kEndRadius - kStartRadius) * std::min(1.0, playedSeconds() / field_.mode().matchSeconds);
    for (const Player& one : field_.players()) {
        if (field_.scoreOf(field_.snakeOf(one)) >= kTon && reachedTon_.insert(one.snake).second)
            say(texts::kTon, one.snake);
    }
    if (!feastAnnounced_ && field_.secondsLeft() <= kLastSeconds) feastAnnounced_ = true, say(texts::kLastFeast);
}

// What the first match teaches: two things by the clock, two when they happen. Each stays until it has been read, and who
// has fallen in reads what that means once back.
void BlackHole::teach() {
    const Hole& hole = world().hole;
    const double away = player().head.length() - hole.radius;
    if (!player().alive) fellIn_ = fellIn_ || away <= 0;
    if (!player().alive || playedSeconds() < teachAt_) return;
    auto lesson = [this](const std::string& words) {
        teachAt_ = playedSeconds() + kLessonSeconds;
        say(words);
    };
    if (fellIn_ && !std::exchange(lossExplained_, true)) lesson(texts::kLighter);
    else if (away < hole.reach && !std::exchange(pullExplained_, true)) lesson(texts::kHolePulls);
    else if (lessonsShown_ < int(std::size(kLessons)) && playedSeconds() >= kLessons[lessonsShown_].at)
        lesson(*kLessons[lessonsShown_++].words);
}

std::vector<int> BlackHole::titles(const Snake& snake) const {
    auto most = [&](auto field) {
        return std::ranges::none_of(field_.world().snakes(),
                                    [&](const Snake& other) { return other.*field > snake.*field; });
    };
    std::vector<int> earned;
    if (most(&Snake::length)) earned.push_back(heaviest);
    if (snake.kills > 0 && most(&Snake::kills)) earned.push_back(deadliest);
    if (!everDied_.contains(snake.id)) earned.push_back(unhurt);
    if (field_.scoreOf(snake) >= kTon) earned.push_back(tons);
    return earned;
}
}  // namespace arena
