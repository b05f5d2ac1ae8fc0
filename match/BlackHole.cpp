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
constexpr double kLessonSeconds = 3;             // from one lesson to the next
// Lessons that are shown at set times.
constexpr struct {
    double atSeconds;
    const std::string* words;
} kLessons[] = {{1, &texts::kWeightWins}, {8, &texts::kBestSweets}};
enum Title { heaviest = 6, deadliest, unhurt, tons };  // rows of the table kda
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
    for (const Player& player : field_.players()) {
        if (field_.scoreOf(field_.snakeOf(player)) >= kTon && reachedTon_.insert(player.snake).second)
            say(texts::kTon, player.snake);
    }
    if (!feastAnnounced_ && field_.secondsLeft() <= kLastSeconds) {
        feastAnnounced_ = true;
        say(texts::kLastFeast);
    }
}

// Shows four lessons in a player's first match: two at set times, one near the hole, and one after the revival of a
// snake that fell in. The player has time to read each of them.
void BlackHole::teach() {
    const Hole& hole = world().hole;
    const double distance = player().head.length() - hole.radius;
    // The snake loses its protection at the rim. Otherwise, the player would learn that the hole is harmless.
    if (distance < player().radius()) player().safeTicks = player().armour = 0;
    if (!player().alive) fellIn_ = fellIn_ || distance <= 0;
    if (!player().alive || playedSeconds() < teachAt_) return;
    auto lesson = [this](const std::string& words) {
        teachAt_ = playedSeconds() + kLessonSeconds;
        say(words);
    };
    if (fellIn_ && !lossExplained_) {
        lossExplained_ = true;
        lesson(texts::kLighter);
    } else if (distance < hole.reach && !pullExplained_) {
        pullExplained_ = true;
        lesson(texts::kHolePulls);
    } else if (lessonsShown_ < int(std::size(kLessons)) && playedSeconds() >= kLessons[lessonsShown_].atSeconds) {
        lesson(*kLessons[lessonsShown_].words);
        ++lessonsShown_;
    }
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
