#pragma once
// Where a room's match comes from. The server says how far it has come and what everybody does in it; here it is played
// after the server, tick by tick, and nothing else on this machine may touch it. What is shown runs ahead of that: as many
// ticks as an order needs to reach the server, with all that the own hand has done meanwhile.

#include <deque>
#include <functional>
#include <map>

#include "match/Field.h"

namespace arena {
class Feed {
public:
    using Send = std::function<void(int messageId, const std::string& body)>;

    // `room`: as the server has made it, with {seed, players, key} in its `match`; `accid`: who plays here.
    Feed(const Mode& mode, const Json& room, const std::string& accid, Send send);

    const Field& field() const { return *field_; }
    const Player& self() const { return field_->players()[self_]; }

    void join();                                            // or come back: the server tells all from here on
    void refused() { waited_ = -1, refused_ = true; }       // there is no match to come back into: asks no more
    void hear(const Json& ticks);                           // its word
    void steer(std::optional<double> heading, bool boost);  // once a tick of the picture

    int due() const { return int(to_ - now()); }  // ticks that have come and are not played yet
    bool next();                                  // plays one of them; false: there is none
    bool over() const { return over_ && due() == 0; }
    bool led() const { return led_; }  // by the own hand; else the snake steers itself until it turns
    // Ticks of the picture since the running match was heard of.
    int silence() const { return to_ > 0 ? lonely() : 0; }
    int lonely() const { return refused_ ? 0 : silence_; }  // ... since anything was, also before it runs
    int differed() const { return differed_; }              // how often it had come out otherwise than the server's

    // The world as it will be when the server has heard of what the hand does now.
    void lookAhead(World& shown) const;

private:
    struct Hand {
        int heading = Order::kStraightOn;  // in steps of a turn
        bool boost = false;
        bool operator==(const Hand&) const = default;
    };
    int64_t now() const { return field_->world().ticks(); }
    void begin();
    void letGo();
    void tell(int64_t tick);
    void judge(const Order& order, int64_t tick, int early);

    const Mode& mode_;
    const Json room_;
    const Send send_;
    size_t self_ = 0;  // the own place among the players
    std::unique_ptr<Field> field_;

    int64_t to_ = 0;  // so far it may be played
    std::deque<std::pair<int64_t, Order>> orders_;
    std::map<int64_t, int64_t> checks_;  // the server's hashes, by tick
    bool over_ = false;
    int differed_ = 0;

    Hand hand_;  // as the server was told last
    bool led_ = false;
    std::deque<Hand> ahead_;  // what the hand does in the ticks to come, one each
    int more_ = 0;            // ticks by which the picture should run further ahead; negative: less far
    int waited_ = -1;         // ticks of the picture since the match was asked for; -1: its answer is here
    bool refused_ = false;
    int silence_ = 0, sinceTold_ = 0;
    std::deque<int64_t> told_;    // for which ticks the orders are that have not come back
    int early_ = 0, judged_ = 0;  // by how much the last ones came too soon, at least; how many those were
};
}  // namespace arena
