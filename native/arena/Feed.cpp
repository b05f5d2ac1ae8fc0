#include "native/arena/Feed.h"

#include "native/Messages.h"

namespace arena {
namespace {
constexpr int kEach = 3;  // ticks between two turns of the hand that are told, and between two words of the server
constexpr int kHere = 2 * kTicksPerSecond;     // who does not turn says so often that they are there
constexpr int kAnswers = 3 * kTicksPerSecond;  // then the match is asked for again
constexpr int kLongestWay = 20;                // ticks that it looks ahead at first, at most
constexpr int kMostAhead = 45;                 // ticks; then the picture stands
constexpr int kAtOnce = 2;                     // ticks by which it looks further ahead, or less far
constexpr int kJudges = 8;                     // orders that all came early, before it is less
constexpr int kMends = 2;                      // times a match; then there is no help

int stepsOf(double heading) { return int(std::floor(heading / (2 * kPi) * Order::kTurn + 0.5)) & (Order::kTurn - 1); }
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
    to_ = now();
    orders_.clear();
    letGo();
    waited_ = 0;
    refused_ = false;
    send_(Messages::MatchJoin, Json{{"key", room_["match"]["key"]}, {"rules", int64_t(kRules)}, {"from", to_}}.dump());
}

// The snake steers itself until the hand turns it anew.
void Feed::letGo() {
    led_ = false;
    hand_ = {};
    told_.clear();
    std::ranges::fill(ahead_, Hand{});
}

void Feed::hear(const Json& ticks) {
    if (silence() > kTicksPerSecond) send_(Messages::HeartBeat2, "");  // how good is the line now?
    silence_ = 0;
    if (ticks["from"].integer() > to_) return;  // a gap: what was asked for is still on its way
    if (waited_ >= 0) {                         // the way there and back
        ahead_.clear();
        more_ = std::min(waited_, kLongestWay) + kEach;
        waited_ = -1;
    }
    for (const Json& row : ticks["orders"]) {
        const int64_t tick = row[0].integer();
        if (tick < to_) continue;  // known
        const Order order = Order::read(row);
        orders_.emplace_back(tick, order);
        if (order.player == self_) judge(order, tick, int(row[5].integer()));
    }
    to_ = std::max(to_, ticks["to"].integer());
    over_ |= ticks["over"].flag();
    if (ticks.has("check")) checks_[ticks["check"][0].integer()] = ticks["check"][1].integer();
}

// The own orders come back, and show whether the picture runs far enough ahead: the server should have each just before
// its tick.
void Feed::judge(const Order& order, int64_t tick, int early) {
    if (order.kind == Order::comes) led_ = true;
    if (order.kind == Order::goes) {
        letGo();
        tell(tick);
    }
    if (order.kind != Order::steer || told_.empty()) return;
    int64_t meant = tick;
    for (; !told_.empty() && told_.front() <= tick; told_.pop_front()) meant = told_.front();
    early_ = judged_ == 0 ? early : std::min(early_, early);
    if (tick > meant) more_ += int(std::min<int64_t>(tick - meant, kAtOnce)), judged_ = 0;
    else if (++judged_ == kJudges) more_ -= std::clamp(early_ - 1, 0, kAtOnce), judged_ = 0;
}

bool Feed::next() {
    if (due() <= 0) return false;
    for (; !orders_.empty() && orders_.front().first <= now(); orders_.pop_front())
        field_->obey(orders_.front().second);
    field_->tick();
    if (!ahead_.empty()) ahead_.pop_front();
    checks_.erase(checks_.begin(), checks_.lower_bound(now()));
    const auto check = checks_.find(now());
    if (check != checks_.end() && check->second != int64_t(field_->hash()) && ++differed_ <= kMends) {
        begin();  // from its beginning, with all that was done
        join();
    }
    return true;
}

void Feed::steer(std::optional<double> heading, bool boost) {
    ++silence_, ++sinceTold_;
    if (waited_ >= 0 && ++waited_ > kAnswers) join();
    if (to_ == 0) return;  // it has not begun
    led_ |= heading || boost;
    const bool lies = !field_->snakeOf(self()).alive;  // it comes back elsewhere, on a way of its own
    const Hand hand{heading ? stepsOf(*heading) : lies ? Order::kStraightOn : hand_.heading, boost};
    // One tick more, as the match goes on by one; two or none, now and then, until it runs as far ahead as it should.
    int ticks = 1;
    if (more_ != 0 && sinceTold_ % kEach == 0) ticks += more_ > 0 ? 1 : -1, more_ += more_ > 0 ? -1 : 1;
    const int64_t shown = now() + int64_t(ahead_.size());
    const bool turns = hand != hand_ && (sinceTold_ >= kEach || hand.boost != hand_.boost);
    if (turns) hand_ = hand;
    if (turns || sinceTold_ >= kHere) tell(shown);
    for (; ticks > 0 && ahead_.size() < kMostAhead; --ticks) ahead_.push_back(hand_);
}

void Feed::tell(int64_t tick) {
    sinceTold_ = 0;
    if (led_) told_.push_back(tick);
    send_(Messages::MatchSteer, Json{{"tick", tick}, {"heading", hand_.heading}, {"boost", hand_.boost}}.dump());
}

void Feed::lookAhead(World& shown) const {
    shown = field_->world();
    Snake& own = shown.snakes()[size_t(self().snake)];
    own.deathless = true;  // so it glides along the border, and is never seen beyond
    for (const Hand& hand : ahead_) {
        if (led_ && hand.heading >= 0) own.wanted = wrapped(hand.heading * (2 * kPi / Order::kTurn));
        if (led_) own.wantsBoost = hand.boost;
        shown.glide();
    }
}
}  // namespace arena
