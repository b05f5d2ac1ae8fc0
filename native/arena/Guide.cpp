#include "native/arena/Guide.h"

namespace arena {
namespace {
constexpr double kTurnsToLearn = 2.5 * kPi;  // all that the snake has to turn, in radians
constexpr double kBoostToLearn = 0.8;        // seconds
constexpr double kBitesToLearn = 8;
constexpr int kKillTicks = 14 * kTicksPerSecond;  // if nobody falls to the player
constexpr int kEndTicks = 3 * kTicksPerSecond;    // to enjoy the kill
constexpr double kTurnsBack = 0.85;               // of the way to the border
constexpr int kBackTicks = kTicksPerSecond;

constexpr int kCaughtTicks = 7 * kTicksPerSecond;                                     // nobody gets away for longer
constexpr double kHunterLength = 800, kRing = 230, kTightest = 70, kTightening = 32;  // points, and points a second
constexpr double kVictimLength = 160;
constexpr double kHunterComes = 480, kVictimComes = 420;  // from so far away
}  // namespace

void Guide::begin() { notifyStep(intro); }

void Guide::notifyStep(int step, bool over) {
    Json value = {{"step", step}};
    if (over) value.set("over", true);
    else if (step == boost) value.set("x", match_.boostButton.x).set("y", match_.boostButton.y);
    match_.game_.notify(playerGuide, value);
}

void Guide::startStep(int step) {
    step_ = step;
    ticks_ = 0;
    taskDone_ = nextStepAsked_ = false;
    progress_ = step == kill ? match_.player().kills : 0;
    lastHeading_ = match_.player().heading;
    notifyStep(step);
}

// The word to go on comes also twice, or early: only what is over has a next step.
void Guide::handleCommand(const std::string& word) {
    if (word == "-1") skipAsked_ = true;
    if (word == "-2") skipAsked_ = false;
    if (word == "5" && step_ != theEnd) startStep(theEnd);
    if (word.empty() && step_ == intro) startStep(direction);
    else if (word.empty()) nextStepAsked_ = taskDone_;
}

void Guide::completeTask() {
    if (taskDone_ || step_ == intro || step_ == theEnd) return;
    taskDone_ = true;
    ticks_ = 0;
    notifyStep(step_, true);
}

void Guide::tick() {
    ++ticks_;
    if (reviveTicks_ > 0 && --reviveTicks_ == 0) match_.revivePlayer(1);
    if (firstDeath_ == FirstDeath::dead) return;
    Snake& player = match_.ownSnake();  // who has not learnt to steer yet is led away from the border
    if (player.head.length() > match_.world().radius() * kTurnsBack) player.targetHeading = headingOf(-player.head);
    if (nextStepAsked_ && (step_ < eat || firstDeath_ == FirstDeath::revived)) startStep(step_ + 1);
    Snake* snake = actor();
    if (nextStepAsked_) snake ? encircle(*snake) : sendActor(kHunterLength, kHunterComes);
    if (step_ == kill && !taskDone_) snake ? runInto(*snake) : sendActor(kVictimLength, kVictimComes);
    if (!taskDone_ && taskFulfilled()) completeTask();
    if (step_ == kill && ticks_ > (taskDone_ ? kEndTicks : kKillTicks)) startStep(theEnd);
}

bool Guide::taskFulfilled() {
    const Snake& player = match_.player();
    const double turned = std::abs(wrapped(player.heading - std::exchange(lastHeading_, player.heading)));
    switch (step_) {
        case direction:
            return (progress_ += turned) > kTurnsToLearn;
        case boost:
            return (progress_ += player.boosting ? 1.0 / kTicksPerSecond : 0) > kBoostToLearn;
        case eat:
            for (const Bite& bite : match_.world().bites) progress_ += bite.snake == player.id;
            return progress_ > kBitesToLearn;
        case kill:
            return player.kills > progress_;
        default:
            return false;
    }
}

// --- Computer snakes with a part to play

Snake* Guide::actor() const {
    Snake* snake = actor_ == kNobody ? nullptr : &match_.localField_->world().snakes()[size_t(actor_)];
    return snake && snake->alive ? snake : nullptr;
}

void Guide::sendActor(double length, double aside) {
    const Snake& player = match_.player();
    if (!player.alive) return;
    const Vec2 side = towards(player.heading + kPi / 2) * aside;
    const Vec2 from =
        (player.head + side).length() < match_.world().radius() * 0.9 ? player.head + side : player.head - side;
    Snake& snake = match_.localField_->crowd().addSnake(Temper::greedy, length, from, headingOf(player.head - from));
    snake.safeTicks = 0;
    snake.deathless = step_ == eat;
    actor_ = snake.id;
    if (step_ == eat) ticks_ = 0;
}

// Eyes shut, against the middle of the player's body. The first is the one that has killed the player.
void Guide::runInto(Snake& victim) {
    const Snake& player = match_.player();
    const Vec2 way = player.bodyPoint(player.bodyLength() * 0.6) - victim.head;
    victim.deathless = false;
    victim.targetHeading = headingOf(way);
    victim.wantsBoost = way.length() > kVictimComes;
}

// Round the player, closer and closer, until there is no way out.
void Guide::encircle(Snake& hunter) {
    const Snake& player = match_.player();
    if (!player.alive) return;
    match_.ownSnake().armour = 0;  // this is how one learns what a crash does
    const Vec2 away = hunter.head - player.head;
    const double ring = std::max(kTightest, kRing - kTightening * ticks_ / kTicksPerSecond);
    const double inwards = std::clamp((away.length() - ring) / ring, -1.0, 1.0) * kPi / 2;
    hunter.targetHeading = wrapped(headingOf(away) + kPi / 2 + inwards);
    hunter.wantsBoost = true;
    if (ticks_ > kCaughtTicks) match_.localField_->world().kill(match_.ownSnake(), hunter.id);
}

void Guide::playerDied(const Death& death) {
    if (firstDeath_ != FirstDeath::pending) {
        reviveTicks_ = kBackTicks;
        return;
    }
    firstDeath_ = FirstDeath::dead;
    const bool isSelf = death.killer == kNobody;
    match_.game_.notify(
        guideFuhuo,
        {{"name", isSelf ? "" : match_.nameOf(death.killer)}, {"isSelf", isSelf}, {"length", int64_t(death.length)}});
}

void Guide::revive() {
    if (firstDeath_ != FirstDeath::dead) return;
    firstDeath_ = FirstDeath::revived;
    match_.revivePlayer(1);
}
}  // namespace arena
