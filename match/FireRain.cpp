// Survival: fire falls from the sky, and its place glows red before. Each minute has rain, a storm and a feast.

#include "match/Challenges.h"
#include "match/Field.h"
#include "match/Texts.h"

namespace arena {
namespace {
constexpr double kTick = 1.0 / kTicksPerSecond;
constexpr double kRound = 60, kStormFrom = 40, kFeastFrom = 52, kToldBefore = 3;  // seconds
constexpr double kFirst = 8, kRate = 0.4, kMoreEachMinute = 0.3, kStorm = 3;      // strikes a second, on either side
constexpr double kRing = 110, kFalls = 1.3, kBomb = 170, kFuse = 2.5, kAside = 260;
constexpr int kBombEach = 4;                           // from the second minute on
constexpr double kLittle = 0.3, kMuch = 4, kRich = 3;  // food
constexpr double kGiftEach = 45, kGiftFloats = 2.5, kGiftNear = 380;
constexpr int kMostHelmets = 2;
constexpr double kGuideSeconds = 20, kGuideFalls = 2.5, kGuidePause = 3.5;
constexpr double kHunted = 260, kAnswerPause = 8, kAnswers = 0.8;  // the player's own fire
constexpr double kClearAfterRevival = 400;
}  // namespace

FireRain::FireRain(Field& field, uint64_t seed)
    : Challenge(field, seed),
      guided_(field.start()["openGuide"].flag()),
      fire_(int(field.start()["fireBallNum"].integer())),
      bombs_(int(field.start()["bombNum"].integer())),
      giftDue_(kGiftEach) {}

void FireRain::tick() {
    // While the player is dead, the countdowns for rings, gifts and answers stand still too.
    if (!player().alive) return;  // it waits for the player
    // In a guided match this is negative for the first 20 seconds, so the minutes of the rain are
    // counted from the end of the guide.
    const double now = seconds() - (guided_ ? kGuideSeconds : 0);
    if (now < 0) guide();
    else rain(now);
    if ((giftDue_ -= kTick) <= 0) dropGift();
    takeGifts();
    answer();
}

// Single rings, slow enough to walk out of.
void FireRain::guide() {
    if ((due_ -= kTick) > 0) return;
    due_ = kGuidePause;
    world().strike(player().head, kRing, kGuideFalls);
    say(texts::kLeaveRing);
}

void FireRain::rain(double now) {
    const double minute = std::floor(now / kRound), at = now - minute * kRound;
    const Weather weather = at < kStormFrom ? Weather::rain : at < kFeastFrom ? Weather::storm : Weather::feast;
    // True in the tick whose step crosses the moment, so each warning comes once a round: the
    // storm's at 37 seconds, the feast's at 49.
    auto isNow = [&](double moment) { return at >= moment && at - kTick < moment; };
    if (isNow(kStormFrom - kToldBefore)) say(texts::kStormComes);
    if (isNow(kFeastFrom - kToldBefore)) say(texts::kFeastComes);
    if (weather != weather_) {
        weather_ = weather;
        const bool feast = weather == Weather::feast;
        world().setFood(feast ? kMuch : kLittle, feast ? kRich : 1);
    }
    if (weather == Weather::feast || now < kFirst) return;
    // The chance of a strike in this tick, for each of the two draws below. For a storm with
    // `minute` = 2, the rate is 0.4 * 1.6 * 3 = 1.92 strikes a second.
    const double each = kRate * (1 + kMoreEachMinute * minute) * (weather == Weather::storm ? kStorm : 1) * kTick;
    for (const bool onTheWay : {true, false}) {
        if (chance_.happens(each)) fall(onTheWay, minute > 0);
    }
}

void FireRain::fall(bool onTheWay, bool mayBeBomb) {
    // `&&` skips the increment during the first minute. After that, every fourth strike is a bomb,
    // counted over both kinds of aim.
    const bool bomb = mayBeBomb && ++fallen_ % kBombEach == 0;
    const double after = bomb ? kFuse : kFalls;
    const Vec2 way = towards(chance_.between(-kPi, kPi));
    // The square root spreads the strikes evenly over the area: a quarter of them fall within half
    // the radius, which is a quarter of the field.
    const Vec2 at = onTheWay ? player().ahead(after) + way * chance_.between(0, kAside)
                             : way * (std::sqrt(chance_.unit()) * world().radius());
    world().strike(at, bomb ? kBomb : kRing, after, bomb);
}

void FireRain::dropGift() {
    giftDue_ = kGiftEach;
    const int64_t now = world().ticks();
    Vec2 at = player().head + towards(chance_.between(-kPi, kPi)) * kGiftNear;
    // Pulls a gift back towards the centre without changing its direction: with a radius of 1700,
    // it lands at most 1530 points out.
    if (const double most = world().radius() * 0.9; at.length() > most) at = at * (most / at.length());
    gifts.push_back({at, now, now + int64_t(kGiftFloats * kTicksPerSecond)});
}

void FireRain::takeGifts() {
    // `std::erase_if` calls this exactly once for each gift, so it may change the player. A gift
    // is used up even if the player already has two helmets.
    std::erase_if(gifts, [&](const Gift& gift) {
        const bool taken =
            player().alive && gift.lands <= world().ticks() && (gift.at - player().head).length() < player().reach();
        if (taken) {
            player().armour = std::min(kMostHelmets, player().armour + 1);
            say(texts::kHelmet);
        }
        return taken;
    });
}

// What the player has brought along works by itself, against whoever comes hunting.
void FireRain::answer() {
    // The countdown runs on below zero while nobody hunts, so the next hunter in range is answered
    // at once.
    if ((answerDue_ -= kTick) > 0 || fire_ + bombs_ <= 0 || !player().alive) return;
    for (const Snake& snake : world().snakes()) {
        if (!snake.alive || !crowd().hunts(snake.id, player().id)) continue;
        if ((snake.head - player().head).length() > kHunted) continue;
        // Rings are spent before bombs. The first hunter in the list is struck, not the nearest,
        // and the `return` keeps it to one strike for each pause.
        const bool bomb = fire_ <= 0;
        --(bomb ? bombs_ : fire_);
        answerDue_ = kAnswerPause;
        return world().strike(snake.ahead(kAnswers), bomb ? kBomb : kRing, kAnswers, bomb, player().id);
    }
}

// Reads the head's present position, so the snake must already be back in its place.
void FireRain::back() { world().clearStrikes(player().head, kClearAfterRevival); }
}  // namespace arena
