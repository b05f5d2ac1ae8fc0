#include "native/arena/Feed.h"

#include "native/Messages.h"

namespace arena {
namespace {
constexpr int kSendTicks = 3;  // ticks between two turns of the hand that are told, and between two words of the server
constexpr int kKeepAliveTicks = 2 * kTicksPerSecond;  // who does not turn says so often that they are there
constexpr int kJoinRetryTicks = 3 * kTicksPerSecond;  // then the match is asked for again
constexpr int kMaxFirstLookAhead = 20;                // ticks that it looks ahead at first, at most
constexpr int kMaxLookAhead = 45;                     // ticks; then the picture stands
constexpr int kMaxCorrection = 2;                     // ticks by which it looks further ahead, or less far
constexpr int kOrdersToJudge = 8;                     // orders that all came early, before it is less
constexpr int kMaxRestarts = 2;                       // times a match; then there is no help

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

// The snake steers itself until the hand turns it anew.
void Feed::resetSteering() {
    steeredByPlayer_ = false;
    sentSteering_ = {};
    unconfirmedTicks_.clear();
    std::ranges::fill(upcomingSteering_, Steering{});
}

void Feed::receiveTicks(const Json& ticks) {
    if (silentMatchTicks() > kTicksPerSecond) send_(Messages::HeartBeat2, "");  // how good is the line now?
    silentTicks_ = 0;
    if (ticks["from"].integer() > serverTick_) return;  // a gap: what was asked for is still on its way
    if (ticksSinceJoin_ >= 0) {                         // the way there and back
        upcomingSteering_.clear();
        correctionTicks_ = std::min(ticksSinceJoin_, kMaxFirstLookAhead) + kSendTicks;
        ticksSinceJoin_ = -1;
    }
    for (const Json& row : ticks["orders"]) {
        const int64_t tick = row[0].integer();
        if (tick < serverTick_) continue;  // known
        const Order order = Order::read(row);
        orders_.emplace_back(tick, order);
        if (order.player == self_) correctLookAhead(order, tick, int(row[5].integer()));
    }
    serverTick_ = std::max(serverTick_, ticks["to"].integer());
    finished_ |= ticks["over"].flag();
    if (ticks.has("check")) checksums_[ticks["check"][0].integer()] = ticks["check"][1].integer();
}

// The own orders come back, and show whether the picture runs far enough ahead: the server should have each just before
// its tick.
void Feed::correctLookAhead(const Order& order, int64_t tick, int early) {
    if (order.kind == Order::steerByPlayer) steeredByPlayer_ = true;
    if (order.kind == Order::steerByComputer) {
        resetSteering();
        sendSteering(tick);
    }
    if (order.kind != Order::steer || unconfirmedTicks_.empty()) return;
    int64_t meant = tick;
    for (; !unconfirmedTicks_.empty() && unconfirmedTicks_.front() <= tick; unconfirmedTicks_.pop_front())
        meant = unconfirmedTicks_.front();
    leastEarlyTicks_ = judgedOrders_ == 0 ? early : std::min(leastEarlyTicks_, early);
    if (tick > meant) correctionTicks_ += int(std::min<int64_t>(tick - meant, kMaxCorrection)), judgedOrders_ = 0;
    else if (++judgedOrders_ == kOrdersToJudge)
        correctionTicks_ -= std::clamp(leastEarlyTicks_ - 1, 0, kMaxCorrection), judgedOrders_ = 0;
}

bool Feed::playTick() {
    if (pendingTicks() <= 0) return false;
    for (; !orders_.empty() && orders_.front().first <= now(); orders_.pop_front())
        field_->obey(orders_.front().second);
    field_->tick();
    if (!upcomingSteering_.empty()) upcomingSteering_.pop_front();
    checksums_.erase(checksums_.begin(), checksums_.lower_bound(now()));
    const auto check = checksums_.find(now());
    if (check != checksums_.end() && check->second != int64_t(field_->hash()) && ++mismatchCount_ <= kMaxRestarts) {
        begin();  // from its beginning, with all that was done
        join();
    }
    return true;
}

void Feed::steer(std::optional<double> heading, bool boost) {
    ++silentTicks_, ++ticksSinceSent_;
    if (ticksSinceJoin_ >= 0 && ++ticksSinceJoin_ > kJoinRetryTicks) join();
    if (serverTick_ == 0) return;  // it has not begun
    steeredByPlayer_ |= heading || boost;
    const bool lies = !field_->snakeOf(self()).alive;  // it comes back elsewhere, on a way of its own
    const Steering hand{heading ? stepsOf(*heading) : lies ? Order::kStraightOn : sentSteering_.heading, boost};
    // One tick more, as the match goes on by one; two or none, now and then, until it runs as far ahead as it should.
    int ticks = 1;
    if (correctionTicks_ != 0 && ticksSinceSent_ % kSendTicks == 0)
        ticks += correctionTicks_ > 0 ? 1 : -1, correctionTicks_ += correctionTicks_ > 0 ? -1 : 1;
    const int64_t shown = now() + int64_t(upcomingSteering_.size());
    const bool turns = hand != sentSteering_ && (ticksSinceSent_ >= kSendTicks || hand.boost != sentSteering_.boost);
    if (turns) sentSteering_ = hand;
    if (turns || ticksSinceSent_ >= kKeepAliveTicks) sendSteering(shown);
    for (; ticks > 0 && upcomingSteering_.size() < kMaxLookAhead; --ticks) upcomingSteering_.push_back(sentSteering_);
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
    own.deathless = true;  // so it glides along the border, and is never seen beyond
    for (const Steering& hand : upcomingSteering_) {
        if (steeredByPlayer_ && hand.heading >= 0)
            own.targetHeading = wrapped(hand.heading * (2 * kPi / Order::kStepsPerTurn));
        if (steeredByPlayer_) own.wantsBoost = hand.boost;
        shown.tickWithoutDeaths();
    }
}
}  // namespace arena
