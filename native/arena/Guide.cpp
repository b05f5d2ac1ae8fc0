#include "native/arena/Guide.h"

namespace arena {
namespace {
constexpr double kRadiansToTurn = 2.5 * kPi, kSecondsToBoost = 0.8, kBitesToEat = 8;
constexpr int kKillTicks = 14 * kTicksPerSecond;  // then the guide ends without a kill
constexpr int kEndTicks = 3 * kTicksPerSecond;    // after the kill
constexpr double kTurnBackAt = 0.85;              // a share of the field's radius
constexpr int kRevivalTicks = kTicksPerSecond;

constexpr int kMaxEncircledTicks = 7 * kTicksPerSecond;  // then the player dies in any case
constexpr double kHunterLength = 800, kVictimLength = 160;
constexpr double kHunterDistance = 480, kVictimDistance = 420;             // from the player, where they appear
constexpr double kWidestRing = 230, kTightestRing = 70, kTightening = 32;  // radii; points per second
}  // namespace

void Guide::begin() { notifyStep(intro); }

void Guide::notifyStep(int step, bool taskDone) {
    Json value = {{"step", step}};
    if (taskDone) value.set("over", true);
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

// Handles the game's commands. An empty one continues. It may come twice or too early, so it counts only once the task
// is done. "-1" and "-2" tell that the dialog about skipping the guide has opened and closed, and "5" skips it.
void Guide::handleCommand(const std::string& command) {
    if (command == "-1") skipDialogOpen_ = true;
    if (command == "-2") skipDialogOpen_ = false;
    if (command == "5" && step_ != theEnd) startStep(theEnd);
    if (command.empty() && step_ == intro) startStep(direction);
    else if (command.empty()) nextStepAsked_ = taskDone_;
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
    // The player perhaps doesn't steer yet, so the guide keeps the snake away from the border.
    Snake& player = match_.ownSnake();
    if (player.head.length() > match_.world().radius() * kTurnBackAt) player.targetHeading = headingOf(-player.head);
    if (nextStepAsked_ && (step_ < eat || firstDeath_ == FirstDeath::revived)) startStep(step_ + 1);
    Snake* snake = actor();
    if (nextStepAsked_) {
        if (snake) encircle(*snake);
        else sendActor(kHunterLength, kHunterDistance);
    }
    if (step_ == kill && !taskDone_) {
        if (snake) runInto(*snake);
        else sendActor(kVictimLength, kVictimDistance);
    }
    if (!taskDone_ && taskFulfilled()) completeTask();
    if (step_ == kill && ticks_ > (taskDone_ ? kEndTicks : kKillTicks)) startStep(theEnd);
}

bool Guide::taskFulfilled() {
    const Snake& player = match_.player();
    const double turned = std::abs(wrapAngle(player.heading - lastHeading_));
    lastHeading_ = player.heading;
    switch (step_) {
        case direction:
            progress_ += turned;
            return progress_ > kRadiansToTurn;
        case boost:
            if (player.boosting) progress_ += 1.0 / kTicksPerSecond;
            return progress_ > kSecondsToBoost;
        case eat:
            for (const Bite& bite : match_.world().bites) progress_ += bite.snake == player.id;
            return progress_ > kBitesToEat;
        case kill:
            return player.kills > progress_;
        default:
            return false;
    }
}

// --- Computer snakes with a task

Snake* Guide::actor() const {
    Snake* snake = actor_ == kNobody ? nullptr : &match_.localField_->world().snakes()[size_t(actor_)];
    return snake && snake->alive ? snake : nullptr;
}

void Guide::sendActor(double length, double distance) {
    const Snake& player = match_.player();
    if (!player.alive) return;
    const Vec2 side = unitVector(player.heading + kPi / 2) * distance;
    const Vec2 from =
        (player.head + side).length() < match_.world().radius() * 0.9 ? player.head + side : player.head - side;
    Snake& snake = match_.localField_->crowd().addSnake(Temper::greedy, length, from, headingOf(player.head - from));
    snake.safeTicks = 0;
    snake.deathless = step_ == eat;
    actor_ = snake.id;
    if (step_ == eat) ticks_ = 0;
}

// The first victim is the snake that has killed the player.
void Guide::runInto(Snake& victim) {
    const Snake& player = match_.player();
    const Vec2 toBody = player.bodyPoint(player.bodyLength() * 0.6) - victim.head;
    victim.deathless = false;
    victim.targetHeading = headingOf(toBody);
    victim.wantsBoost = toBody.length() > kVictimDistance;
}

// The hunter circles around the player, closer and closer, until there is no way out.
void Guide::encircle(Snake& hunter) {
    const Snake& player = match_.player();
    if (!player.alive) return;
    match_.ownSnake().armour = 0;  // the player must see what a crash does
    const Vec2 away = hunter.head - player.head;
    const double ring = std::max(kTightestRing, kWidestRing - kTightening * ticks_ / kTicksPerSecond);
    const double inwards = std::clamp((away.length() - ring) / ring, -1.0, 1.0) * kPi / 2;
    hunter.targetHeading = wrapAngle(headingOf(away) + kPi / 2 + inwards);
    hunter.wantsBoost = true;
    if (ticks_ > kMaxEncircledTicks) match_.localField_->world().kill(match_.ownSnake(), hunter.id);
}

void Guide::playerDied(const Death& death) {
    if (firstDeath_ != FirstDeath::pending) {
        reviveTicks_ = kRevivalTicks;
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
