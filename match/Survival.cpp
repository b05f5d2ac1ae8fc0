// Survival: fire falls from the sky, and its place glows red before. Each minute has rain, a storm and a feast.

#include "match/Challenges.h"
#include "match/Field.h"
#include "match/Texts.h"

namespace arena {
namespace {
constexpr double kTick = 1.0 / kTicksPerSecond;
constexpr double kRound = 60, kStormFrom = 40, kFeastFrom = 52, kWarningSeconds = 3;  // seconds
constexpr double kFirst = 8, kStrikesPerSecond = 0.4, kMoreEachMinute = 0.3,
                 kStormFactor = 3;  // strikes a second, on either side
constexpr double kFireballRadius = 110, kLandingSeconds = 1.3, kBombRadius = 170, kFuseSeconds = 2.5, kAside = 260;
constexpr int kBombEach = 4;                                             // from the second minute on
constexpr double kUsualFood = 0.3, kFeastFood = 4, kFeastFoodWorth = 3;  // food
constexpr double kHelmetSeconds = 45, kHelmetFallSeconds = 2.5, kHelmetDistance = 380;
constexpr int kMostHelmets = 2;
constexpr double kGuideSeconds = 20, kGuideLandingSeconds = 2.5, kGuidePause = 3.5;
constexpr double kHunterDistance = 260, kAnswerPause = 8, kAnswerLandingSeconds = 0.8;  // the player's own fire
constexpr double kClearAfterRevival = 400;
}  // namespace

Survival::Survival(Field& field, uint64_t seed)
    : Challenge(field, seed),
      guided_(field.startParams()["openGuide"].flag()),
      fireballs_(int(field.startParams()["fireBallNum"].integer())),
      bombs_(int(field.startParams()["bombNum"].integer())),
      secondsToHelmet_(kHelmetSeconds) {}

void Survival::tick() {
    if (!player().alive) return;  // it waits for the player
    const double now = playedSeconds() - (guided_ ? kGuideSeconds : 0);
    if (now < 0) dropGuideStrike();
    else updateWeather(now);
    if ((secondsToHelmet_ -= kTick) <= 0) dropHelmet();
    collectHelmets();
    strikeBack();
}

// Single rings, slow enough to walk out of.
void Survival::dropGuideStrike() {
    if ((secondsToGuideStrike_ -= kTick) > 0) return;
    secondsToGuideStrike_ = kGuidePause;
    world().strike(player().head, kFireballRadius, kGuideLandingSeconds);
    say(texts::kLeaveRing);
}

void Survival::updateWeather(double now) {
    const double minute = std::floor(now / kRound), at = now - minute * kRound;
    const Weather weather = at < kStormFrom ? Weather::rain : at < kFeastFrom ? Weather::storm : Weather::feast;
    auto isNow = [&](double moment) { return at >= moment && at - kTick < moment; };
    if (isNow(kStormFrom - kWarningSeconds)) say(texts::kStormComes);
    if (isNow(kFeastFrom - kWarningSeconds)) say(texts::kFeastComes);
    if (weather != weather_) {
        weather_ = weather;
        const bool feast = weather == Weather::feast;
        world().setFood(feast ? kFeastFood : kUsualFood, feast ? kFeastFoodWorth : 1);
    }
    if (weather == Weather::feast || now < kFirst) return;
    const double each =
        kStrikesPerSecond * (1 + kMoreEachMinute * minute) * (weather == Weather::storm ? kStormFactor : 1) * kTick;
    for (const bool onTheWay : {true, false}) {
        if (chance_.happens(each)) dropStrike(onTheWay, minute > 0);
    }
}

void Survival::dropStrike(bool onTheWay, bool mayBeBomb) {
    const bool bomb = mayBeBomb && ++droppedStrikes_ % kBombEach == 0;
    const double after = bomb ? kFuseSeconds : kLandingSeconds;
    const Vec2 way = towards(chance_.between(-kPi, kPi));
    const Vec2 at = onTheWay ? player().headAfter(after) + way * chance_.between(0, kAside)
                             : way * (std::sqrt(chance_.unit()) * world().radius());
    world().strike(at, bomb ? kBombRadius : kFireballRadius, after, bomb);
}

void Survival::dropHelmet() {
    secondsToHelmet_ = kHelmetSeconds;
    const int64_t now = world().ticks();
    Vec2 at = player().head + towards(chance_.between(-kPi, kPi)) * kHelmetDistance;
    if (const double most = world().radius() * 0.9; at.length() > most) at = at * (most / at.length());
    helmetDrops.push_back({at, now, now + int64_t(kHelmetFallSeconds * kTicksPerSecond)});
}

void Survival::collectHelmets() {
    std::erase_if(helmetDrops, [&](const HelmetDrop& gift) {
        const bool taken = player().alive && gift.landingTick <= world().ticks() &&
                           (gift.at - player().head).length() < player().reach();
        if (taken) {
            player().armour = std::min(kMostHelmets, player().armour + 1);
            say(texts::kHelmet);
        }
        return taken;
    });
}

// What the player has brought along works by itself, against whoever comes hunting.
void Survival::strikeBack() {
    if ((secondsToAnswer_ -= kTick) > 0 || fireballs_ + bombs_ <= 0 || !player().alive) return;
    for (const Snake& snake : world().snakes()) {
        if (!snake.alive || !crowd().isHunting(snake.id, player().id)) continue;
        if ((snake.head - player().head).length() > kHunterDistance) continue;
        const bool bomb = fireballs_ <= 0;
        --(bomb ? bombs_ : fireballs_);
        secondsToAnswer_ = kAnswerPause;
        return world().strike(snake.headAfter(kAnswerLandingSeconds), bomb ? kBombRadius : kFireballRadius,
                              kAnswerLandingSeconds, bomb, player().id);
    }
}

void Survival::onPlayerRevived() { world().clearStrikes(player().head, kClearAfterRevival); }
}  // namespace arena
