// The challenge of the survival mode. Fireballs and bombs fall from the sky, and red marks show where. Each minute has
// some rain, then a storm, and then a feast with much food.

#include "match/Challenges.h"
#include "match/Field.h"
#include "match/Texts.h"

namespace arena {
namespace {
constexpr double kTick = 1.0 / kTicksPerSecond;
constexpr double kRoundSeconds = 60, kStormFrom = 40, kFeastFrom = 52, kWarningSeconds = 3;
// Strikes begin after 8 seconds. The rate applies to those near the player, and again to those anywhere on the field.
constexpr double kFirstStrikeAt = 8, kStrikesPerSecond = 0.4, kIncreasePerMinute = 0.3, kStormFactor = 3;
constexpr double kFireballRadius = 110, kLandingSeconds = 1.3, kBombRadius = 170, kFuseSeconds = 2.5, kAimSpread = 260;
constexpr int kStrikesPerBomb = 4;  // from the second minute on, each fourth strike is a bomb
constexpr double kUsualFood = 0.3, kFeastFood = 4, kFeastFoodWorth = 3;
constexpr double kHelmetInterval = 45, kHelmetFallSeconds = 2.5, kHelmetDistance = 380;  // points from the player
constexpr int kMaxHelmets = 2;
constexpr double kGuideSeconds = 20, kGuideLandingSeconds = 2.5, kGuideStrikeInterval = 3.5;
// For the fireballs and bombs that the player has brought.
constexpr double kHunterDistance = 260, kAnswerInterval = 8, kAnswerLandingSeconds = 0.8;
constexpr double kClearAfterRevival = 400;  // points around the player without marks after a revival
}  // namespace

Survival::Survival(Field& field, uint64_t seed)
    : Challenge(field, seed),
      guided_(field.startParams()["openGuide"].flag()),
      fireballs_(int(field.startParams()["fireBallNum"].integer())),
      bombs_(int(field.startParams()["bombNum"].integer())),
      secondsToHelmet_(kHelmetInterval) {}

void Survival::tick() {
    if (!player().alive) return;  // the challenge pauses until the player is back
    const double now = playedSeconds() - (guided_ ? kGuideSeconds : 0);
    if (now < 0) dropGuideStrike();
    else updateWeather(now);
    if ((secondsToHelmet_ -= kTick) <= 0) dropHelmet();
    collectHelmets();
    strikeBack();
}

// Drops single fireballs on the player, slowly enough to escape.
void Survival::dropGuideStrike() {
    if ((secondsToGuideStrike_ -= kTick) > 0) return;
    secondsToGuideStrike_ = kGuideStrikeInterval;
    world().addStrike(player().head, kFireballRadius, kGuideLandingSeconds);
    say(texts::kLeaveRing);
}

void Survival::updateWeather(double now) {
    const double minute = std::floor(now / kRoundSeconds), at = now - minute * kRoundSeconds;
    Weather weather = Weather::feast;
    if (at < kStormFrom) weather = Weather::rain;
    else if (at < kFeastFrom) weather = Weather::storm;
    auto isNow = [&](double second) { return std::abs(at - second) < kTick / 2; };
    if (isNow(kStormFrom - kWarningSeconds)) say(texts::kStormComes);
    if (isNow(kFeastFrom - kWarningSeconds)) say(texts::kFeastComes);
    if (weather != weather_) {
        weather_ = weather;
        const bool feast = weather == Weather::feast;
        world().setFood(feast ? kFeastFood : kUsualFood, feast ? kFeastFoodWorth : 1);
    }
    if (weather == Weather::feast || now < kFirstStrikeAt) return;
    const double probability =
        kStrikesPerSecond * (1 + kIncreasePerMinute * minute) * (weather == Weather::storm ? kStormFactor : 1) * kTick;
    for (const bool nearPlayer : {true, false}) {
        if (chance_.happens(probability)) dropStrike(nearPlayer, minute > 0);
    }
}

void Survival::dropStrike(bool nearPlayer, bool mayBeBomb) {
    const bool bomb = mayBeBomb && ++droppedStrikes_ % kStrikesPerBomb == 0;
    const double seconds = bomb ? kFuseSeconds : kLandingSeconds;
    const Vec2 direction = unitVector(chance_.between(-kPi, kPi));
    const Vec2 at = nearPlayer ? player().headAfter(seconds) + direction * chance_.between(0, kAimSpread)
                               : direction * (std::sqrt(chance_.unit()) * world().radius());
    world().addStrike(at, bomb ? kBombRadius : kFireballRadius, seconds, bomb);
}

void Survival::dropHelmet() {
    secondsToHelmet_ = kHelmetInterval;
    const int64_t now = world().ticks();
    Vec2 at = player().head + unitVector(chance_.between(-kPi, kPi)) * kHelmetDistance;
    if (const double maxDistance = world().radius() * 0.9; at.length() > maxDistance)
        at = at * (maxDistance / at.length());
    helmetDrops.push_back({at, now, now + int64_t(kHelmetFallSeconds * kTicksPerSecond)});
}

void Survival::collectHelmets() {
    std::erase_if(helmetDrops, [&](const HelmetDrop& drop) {
        const bool collected = player().alive && drop.landingTick <= world().ticks() &&
                               (drop.at - player().head).length() < player().reach();
        if (collected) {
            player().armour = std::min(kMaxHelmets, player().armour + 1);
            say(texts::kHelmet);
        }
        return collected;
    });
}

// Uses the player's own fireballs and bombs against a snake that hunts the player.
void Survival::strikeBack() {
    if ((secondsToAnswer_ -= kTick) > 0 || fireballs_ + bombs_ <= 0 || !player().alive) return;
    for (const Snake& snake : world().snakes()) {
        if (!snake.alive || !crowd().isHunting(snake.id, player().id)) continue;
        if ((snake.head - player().head).length() > kHunterDistance) continue;
        const bool bomb = fireballs_ <= 0;
        --(bomb ? bombs_ : fireballs_);
        secondsToAnswer_ = kAnswerInterval;
        return world().addStrike(snake.headAfter(kAnswerLandingSeconds), bomb ? kBombRadius : kFireballRadius,
                                 kAnswerLandingSeconds, bomb, player().id);
    }
}

void Survival::onPlayerRevived() { world().clearStrikes(player().head, kClearAfterRevival); }
}  // namespace arena
