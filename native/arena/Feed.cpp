#include "native/arena/Feed.h"

#include "native/Messages.h"

namespace arena {
namespace {
constexpr int kSendTicks = 3;  // between two messages with new steering, and between two updates from the server
constexpr int kKeepAliveTicks = 2 * kTicksPerSecond;  // a player who doesn't turn still sends a message so often
constexpr int kJoinRetryTicks = 3 * kTicksPerSecond;  // then the match is requested again
constexpr int kMaxFirstLookAhead = 20;                // in ticks
constexpr int kMaxLookAhead = 45;                     // in ticks; then the picture stops
constexpr int kMaxCorrection = 2;                     // in ticks, after one order or several early ones
constexpr int kOrdersToJudge = 8;  // this many orders must be early before the picture runs less far ahead
constexpr int kMaxRestarts = 2;    // of one match, if it differs from the server's

int stepsOf(double heading) {
    return int(std::floor(heading / (2 * kPi) * Order::kStepsPerTurn + 0.5)) & (Order::kStepsPerTurn - 1);
}
}  // namespace

Feed::Feed(const Mode& mode, const Json& room, const std::string& accid, Send send)
    : mode_(mode), room_(room), send_(std::move(send)) {
    const Json& players = room_["match"]["players"];
    for (int i = 0; i < int(players.size()); ++i) {
        if (players[i].text() == accid) self_ = size_t(i);
    }
    begin();
}

void Feed::begin() {
    const Json& match = room_["match"];
    field_ = Field::ofRoom(mode_, room_["battle"], match["players"], uint64_t(match["seed"].integer()));
}

void Feed::join() {
    serverTick_ = now();
    orders_.clear();
    resetSteering();
    ticksSinceJoin_ = 0;
    refused_ = false;
    send_(Messages::MatchJoin,
          Json{{"key", room_["match"]["key"]}, {"rules", int64_t(kRulesHash)}, {"from", serverTick_}}.dump());
}

// The computer steers until the player does again.
void Feed::resetSteering() {
    steeredByPlayer_ = false;
    sentSteering_ = {};
    unconfirmedTicks_.clear();
    std::ranges::fill(upcomingSteering_, Steering{});
}

void Feed::receiveTicks(const Json& ticks) {
    // The reply to the heartbeat tells the game the current delay.
    if (silentMatchTicks() > kTicksPerSecond) send_(Messages::HeartBeat2, "");
    silentTicks_ = 0;
    if (ticks["from"].integer() > serverTick_) return;  // a gap: the requested ticks are still on their way
    // An order will need as long as the answer to `join`, so the picture starts that far ahead.
    if (ticksSinceJoin_ >= 0) {
        upcomingSteering_.clear();
        correctionTicks_ = std::min(ticksSinceJoin_, kMaxFirstLookAhead) + kSendTicks;
        ticksSinceJoin_ = -1;
    }
    for (const Json& row : ticks["orders"]) {
        const int64_t tick = row[0].integer();
        if (tick < serverTick_) continue;  // already received
        const Order order = Order::read(row);
        orders_.emplace_back(tick, order);
        if (order.player == self_) correctLookAhead(order, tick, int(row[5].integer()));
    }
    serverTick_ = std::max(serverTick_, ticks["to"].integer());
    finished_ |= ticks["over"].flag();
    if (ticks.has("check")) checksums_[ticks["check"][0].integer()] = ticks["check"][1].integer();
}

// Handles the player's own orders when the server sends them back. They show whether the picture runs far enough ahead:
// each order should reach the server just before its tick.
void Feed::correctLookAhead(const Order& order, int64_t tick, int early) {
    if (order.kind == Order::steerByPlayer) steeredByPlayer_ = true;
    if (order.kind == Order::steerByComputer) {
        resetSteering();
        sendSteering(tick);
    }
    if (order.kind != Order::steer || unconfirmedTicks_.empty()) return;
    int64_t intendedTick = tick;
    while (!unconfirmedTicks_.empty() && unconfirmedTicks_.front() <= tick) {
        intendedTick = unconfirmedTicks_.front();
        unconfirmedTicks_.pop_front();
    }
    leastEarlyTicks_ = judgedOrders_ == 0 ? early : std::min(leastEarlyTicks_, early);
    if (tick > intendedTick) {
        correctionTicks_ += int(std::min<int64_t>(tick - intendedTick, kMaxCorrection));
        judgedOrders_ = 0;
    } else if (++judgedOrders_ == kOrdersToJudge) {
        correctionTicks_ -= std::clamp(leastEarlyTicks_ - 1, 0, kMaxCorrection);
        judgedOrders_ = 0;
    }
}

bool Feed::playTick() {
    if (pendingTicks() <= 0) return false;
    while (!orders_.empty() && orders_.front().first <= now()) {
        field_->obey(orders_.front().second);
        orders_.pop_front();
    }
    field_->tick();
    if (!upcomingSteering_.empty()) upcomingSteering_.pop_front();
    checksums_.erase(checksums_.begin(), checksums_.lower_bound(now()));
    const auto check = checksums_.find(now());
    if (check != checksums_.end() && check->second != int64_t(field_->hash()) && ++mismatchCount_ <= kMaxRestarts) {
        begin();  // plays the match again from its start
        join();
    }
    return true;
}

void Feed::steer(std::optional<double> heading, bool boost) {
    ++silentTicks_;
    ++ticksSinceSent_;
    if (ticksSinceJoin_ >= 0 && ++ticksSinceJoin_ > kJoinRetryTicks) join();
    if (serverTick_ == 0) return;  // the match has not begun
    steeredByPlayer_ |= heading || boost;
    Steering steering{sentSteering_.heading, boost};
    if (heading) steering.heading = stepsOf(*heading);
    else if (!field_->snakeOf(self()).alive) steering.heading = Order::kStraightOn;  // it revives with a new heading
    // The picture usually moves on by one tick, like the match. Sometimes it moves by two or none, until it is as far
    // ahead as it should be.
    int newTicks = 1;
    if (correctionTicks_ != 0 && ticksSinceSent_ % kSendTicks == 0) {
        const int change = correctionTicks_ > 0 ? 1 : -1;
        newTicks += change;
        correctionTicks_ -= change;
    }
    const int64_t shownTick = now() + int64_t(upcomingSteering_.size());
    const bool hasChanged =
        steering != sentSteering_ && (ticksSinceSent_ >= kSendTicks || steering.boost != sentSteering_.boost);
    if (hasChanged) sentSteering_ = steering;
    if (hasChanged || ticksSinceSent_ >= kKeepAliveTicks) sendSteering(shownTick);
    for (; newTicks > 0 && upcomingSteering_.size() < kMaxLookAhead; --newTicks)
        upcomingSteering_.push_back(sentSteering_);
}

void Feed::sendSteering(int64_t tick) {
    ticksSinceSent_ = 0;
    if (steeredByPlayer_) unconfirmedTicks_.push_back(tick);
    send_(Messages::MatchSteer,
          Json{{"tick", tick}, {"heading", sentSteering_.heading}, {"boost", sentSteering_.boost}}.dump());
}

void Feed::lookAhead(World& shown) const {
    shown = field_->world();
    Snake& own = shown.snakes()[size_t(self().snake)];
    own.deathless = true;  // slides along the border instead of crossing it
    for (const Steering& steering : upcomingSteering_) {
        if (steeredByPlayer_ && steering.heading >= 0)
            own.targetHeading = wrapAngle(steering.heading * (2 * kPi / Order::kStepsPerTurn));
        if (steeredByPlayer_) own.wantsBoost = steering.boost;
        shown.tickWithoutDeaths();
    }
}
}  // namespace arena
