/*
 * Turns the events of a match tick into sparks, crashed heads, bulges and sounds, and keeps the
 * visible ones for others to read through the getters. Each tick first ages and removes what is
 * there, then adds new things from the world's lists of bites, deaths and spared snakes. During a
 * pause only the first half runs, so the same lists aren't shown again; for the same reason calls
 * should follow the match's ticks one to one. Sounds for being hunted, boosting and reviving come
 * from comparing the player with flags kept from the tick before.
 */
#include "native/arena/Effects.h"

#include "engine/sound/Sound.h"

namespace arena {
namespace {
constexpr double kTick = 1.0 / kTicksPerSecond;
constexpr double kPulseFade = 0.86, kSparkDrag = 0.93;  // factors for each tick
constexpr double kBulgeSpeed = 620, kBulgeWidth = 34;   // points per second; points
constexpr double kBulgeHeight = 0.22;                   // a share of the body's thickness
constexpr size_t kMaxSparks = 500;
constexpr double kLotusSeconds = 1.4;
constexpr double kHearingDistance = 900;

// While the player eats without a pause, the notes climb a scale and then repeat its top.
constexpr int kTune[] = {1, 2, 3, 4, 5, 6, 7, 8, 6, 7, 5, 6, 8, 7};
// An index into kTune, not a note: after the fourteenth entry the tune goes on at index 5, which
// is note 6, so the climb from note 1 is heard once in a streak.
constexpr int kTuneRepeat = 5;
constexpr int kMaxPauseTicks = 45, kMinNoteTicks = 5, kMinFeastTicks = 12;

constexpr int kSweetsPerColor = 12;
constexpr double kSweetSpeed = 2200, kSweetSize = 110;
constexpr Color kTriumph = Color::hex(0xFFC93C);
constexpr Color kFoam{0xD6, 0xEE, 0xFF, 150};
constexpr double kFoamDistance = 900;    // from the player
constexpr double kFoamBodyLength = 420;  // behind a snake's head
constexpr uint32_t kStarColors[] = {0xFFFFFF, 0xFFE28A, 0xFF9DBD, 0x8FE3FF};
}  // namespace

double Effects::pulse(int snake) const { return size_t(snake) < pulses_.size() ? pulses_[size_t(snake)] : 0; }

// Takes the highest bulge rather than the sum, so neighbours never swell the body by more than
// 0.22. At 34 points from a bulge's centre 0.22 / e = 0.08 is left; beyond three widths, 102
// points, the rest is too small to see and is skipped.
double Effects::bulge(double distance) const {
    double bulge = 0;
    for (const double at : bulges_) {
        const double offset = (distance - at) / kBulgeWidth;
        if (std::abs(offset) < 3) bulge = std::max(bulge, kBulgeHeight * std::exp(-offset * offset));
    }
    return bulge;
}

void Effects::tick() {
    const double seconds = kTick * match_.effectSpeed();
    moveSparks(seconds);
    for (CrashedHead& head : crashedHeads_) head.age += seconds;
    std::erase_if(crashedHeads_, [](const CrashedHead& head) { return head.age >= kCrashedHeadSeconds; });
    lotusProgress_ = std::min(1.0, lotusProgress_ + seconds / kLotusSeconds);
    moveBites();
    if (match_.isPaused()) return;
    showWorldEvents();
    showPlayerEvents();
    // Without ended_, the celebration would start anew in each tick of the ending phase.
    if (match_.phase() != Match::Phase::ending || ended_) return;
    ended_ = true;
    celebrate();
}

void Effects::moveSparks(double seconds) {
    // Raised to the effect speed so that one tick at speed 2 brakes sparks by 0.93 * 0.93 = 0.865,
    // as two ticks at speed 1 would.
    const double drag = std::pow(kSparkDrag, match_.effectSpeed());
    for (Spark& spark : sparks_) {
        spark.age += seconds;
        spark.at += spark.speed * seconds;
        spark.speed = spark.speed * drag;
        spark.size += spark.growth * seconds;
    }
    std::erase_if(sparks_, [](const Spark& spark) { return spark.age >= spark.life; });
}

// Moves the bulges down the player's body, and lets the heads that have bitten shrink again.
void Effects::moveBites() {
    for (double& pulse : pulses_) pulse *= kPulseFade;
    for (double& at : bulges_) at += kBulgeSpeed * kTick;
    std::erase_if(bulges_, [this](double at) { return at > match_.player().bodyLength(); });
}

void Effects::showWorldEvents() {
    const World& world = match_.world();
    // Has to come before the bites, because onBite writes to pulses_ by snake id. Existing pulses
    // are kept, and new entries start at 0.
    pulses_.resize(world.snakes().size());
    for (const Bite& bite : world.bites) onBite(bite);
    for (const Death& death : world.deaths) onDeath(death);
    for (const int snake : world.sparedSnakes) onSpared(world.snakes()[size_t(snake)]);
    for (const Snake& snake : world.snakes()) {
        if (snake.alive && snake.boosting && (snake.head - match_.player().head).length() < kFoamDistance)
            addFoam(snake);
    }
}

// Reacts when the player starts to boost, is hunted, or revives.
void Effects::showPlayerEvents() {
    const Snake& player = match_.player();
    bool hunted = false;
    for (const Snake& snake : match_.world().snakes()) hunted |= snake.alive && match_.isHuntingPlayer(snake);
    if (hunted && !hunted_ && player.alive) Sound::playEffect("sound/arena/hunted.mp3");
    hunted_ = hunted;
    if (player.boosting && !boosted_ && player.alive) Sound::playEffect("sound/arena/boost.mp3");
    boosted_ = player.boosting;
    // wasAlive_ starts as true, so a player who is alive at the beginning doesn't count as
    // revived. The killer that onDeath noted is kept until this point.
    if (player.alive && !wasAlive_) {
        playerKiller_ = kNobody;
        lotusProgress_ = 0;
        onSpared(player);
    }
    wasAlive_ = player.alive;
}

// Adds a bubble of foam at a random place beside the snake.
void Effects::addFoam(const Snake& snake) {
    if (sparks_.size() >= kMaxSparks) return;
    const double side = chance_.happens(0.5) ? 1 : -1,
                 behind = chance_.unit() * std::min(kFoamBodyLength, snake.bodyLength());
    // The second point lies up to 8 points nearer to the head, which gives the body's direction at
    // this place; side then picks the left or the right of it.
    const Vec2 at = snake.bodyPoint(behind), direction = snake.bodyPoint(std::max(0.0, behind - 8)) - at;
    const Vec2 outwards = unitVector(headingOf(direction) + side * kPi / 2);
    sparks_.push_back({Spark::Kind::foam, at + outwards * (snake.radius() * chance_.between(1, 1.5)), outwards * 70,
                       kFoam, chance_.between(4, 13), -4, chance_.between(0.5, 1)});
}

void Effects::addBurst(Vec2 at, Color color, int count, double speed, double size, Spark::Kind kind, int foodVariant) {
    for (int i = 0; i < count && sparks_.size() < kMaxSparks; ++i) {
        const Vec2 speedVector = unitVector(chance_.between(-kPi, kPi)) * (speed * chance_.between(0.4, 1));
        sparks_.push_back({kind, at, speedVector, color, size * chance_.between(0.6, 1.2), -size,
                           chance_.between(0.3, 0.6), 0, foodVariant});
    }
}

void Effects::onBite(const Bite& bite) {
    pulses_[size_t(bite.snake)] = 1;
    const Snake& player = match_.player();
    if (bite.snake != player.id) return;
    const Color color = Art::foodColor(art_.foodVariant(bite.food));
    sparks_.push_back({Spark::Kind::ring, player.head, unitVector(player.heading) * player.speed, color,
                       player.radius() * 2.6, 260, 0.22});
    addBurst(player.head + unitVector(player.heading) * player.radius(), color, bite.food.fromDeadSnake ? 5 : 3, 240,
             15, Spark::Kind::crumb);
    // All bulges move at one speed and join at the back, so the last is the nearest to the head. A
    // bite adds none until that one is more than 54.4 points away; otherwise quick bites would
    // merge into one long swelling.
    if (bulges_.empty() || bulges_.back() > kBulgeWidth * 1.6) bulges_.push_back(0);
    playBiteSound(bite);
}

// A streak is measured from bite to bite, even where the note is held back: after a long pause,
// bites at ticks 100, 102 and 106 play note 1, nothing, and note 2. The feast sound can only
// accompany a bite that played a note.
void Effects::playBiteSound(const Bite& bite) {
    const int64_t now = match_.world().ticks();
    if (now - lastBite_ > kMaxPauseTicks) note_ = 0;
    lastBite_ = now;
    if (now - lastSound_ < kMinNoteTicks) return;
    lastSound_ = now;
    Sound::playEffect("sound/arena/eat" + std::to_string(kTune[note_]) + ".mp3");
    if (++note_ == int(std::size(kTune))) note_ = kTuneRepeat;
    if (!bite.food.fromDeadSnake || now - lastFeast_ < kMinFeastTicks) return;
    lastFeast_ = now;
    Sound::playEffect("sound/arena/feast.mp3");
}

void Effects::onSpared(const Snake& snake) {
    sparks_.push_back({Spark::Kind::ring, snake.head, {}, Color::hex(0xBFF3FF), snake.radius() * 4, 420, 0.4});
    addBurst(snake.head, Color::hex(0xBFF3FF), 16, 420, 18);
    // Compares addresses, so the snake passed in must be the world's own object and not a copy.
    if (&snake == &match_.player()) Sound::playEffect("sound/arena/spared.mp3");
}

void Effects::onDeath(const Death& death) {
    const Snake& snake = match_.world().snakes()[size_t(death.snake)];
    const Snake& player = match_.player();
    const bool own = death.snake == player.id, byPlayer = death.killer == player.id;
    const double size = snake.radius();
    crashedHeads_.push_back({snake.skin, death.at, size});
    sparks_.push_back({Spark::Kind::glow, death.at, {}, Color::hex(0xFFD27A), size * 8, size * 6, 0.5});
    sparks_.push_back({Spark::Kind::ring, death.at, {}, Color::hex(0xFFE28A), size * 4, size * 14, 0.5});
    for (const uint32_t color : kStarColors) addBurst(death.at, Color::hex(color), 4, 420, 34);
    if (own) playerKiller_ = death.killer;
    if (byPlayer) triumph(death.at, size);
    // Only the sounds depend on the distance; the sparks, and the triumph over a far kill, have
    // been added by now.
    if ((death.at - player.head).length() > kHearingDistance) return;
    if (own) Sound::playEffect("sound/arena/death.mp3");
    else Sound::playEffect(byPlayer ? "sound/arena/kill.mp3" : "sound/arena/burst.mp3");
}

void Effects::triumph(Vec2 at, double size) {
    sparks_.push_back({Spark::Kind::ring, at, {}, kTriumph, size * 3, size * 30, 0.6});
    addBurst(at, kTriumph, 18, 620, 30);
}

// Shows fireworks if the player has won a race or reached the heart of the pipe.
void Effects::celebrate() {
    const Challenge* challenge = match_.challenge();
    if (!challenge) return;
    // Being behind only withholds the triumph: in a spiral challenge the sweets burst from the
    // origin either way.
    if ((challenge->race || challenge->spiral) && !match_.isBehind())
        triumph(match_.player().head, match_.player().radius());
    // The heart is full of sweets.
    for (int variant = 0; challenge->spiral && variant < int(art_.food.size()); ++variant)
        addBurst({}, {}, kSweetsPerColor, kSweetSpeed, kSweetSize, Spark::Kind::sweet, variant);
}
}  // namespace arena
