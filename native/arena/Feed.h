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

    void join();  // or come back: the server tells all from here on
    void onRejoinRefused() {
        ticksSinceJoin_ = -1, refused_ = true;
    }                                                       // there is no match to come back into: asks no more
    void receiveTicks(const Json& ticks);                   // its word
    void steer(std::optional<double> heading, bool boost);  // once a tick of the picture

    int pendingTicks() const { return int(serverTick_ - now()); }  // ticks that have come and are not played yet
    bool playTick();                                               // plays one of them; false: there is none
    bool finished() const { return finished_ && pendingTicks() == 0; }
    bool steeredByPlayer() const {
        return steeredByPlayer_;
    }  // by the own hand; else the snake steers itself until it turns
    // Ticks of the picture since the running match was heard of.
    int silentMatchTicks() const { return serverTick_ > 0 ? silentTicks() : 0; }
    int silentTicks() const { return refused_ ? 0 : silentTicks_; }  // ... since anything was, also before it runs
    int mismatchCount() const { return mismatchCount_; }  // how often it had come out otherwise than the server's

    // The world as it will be when the server has heard of what the hand does now.
    void lookAhead(World& shown) const;

private:
    struct Steering {
        int heading = Order::kStraightOn;  // in steps of a turn
        bool boost = false;
        bool operator==(const Steering&) const = default;
    };
    int64_t now() const { return field_->world().ticks(); }
    void begin();
    void resetSteering();
    void sendSteering(int64_t tick);
    void correctLookAhead(const Order& order, int64_t tick, int early);

    const Mode& mode_;
    const Json room_;
    const Send send_;
    size_t self_ = 0;  // the own place among the players
    std::unique_ptr<Field> field_;

    int64_t serverTick_ = 0;  // so far it may be played
    std::deque<std::pair<int64_t, Order>> orders_;
    std::map<int64_t, int64_t> checksums_;  // the server's hashes, by tick
    bool finished_ = false;
    int mismatchCount_ = 0;

    Steering sentSteering_;  // as the server was told last
    bool steeredByPlayer_ = false;
    std::deque<Steering> upcomingSteering_;  // what the hand does in the ticks to come, one each
    int correctionTicks_ = 0;                // ticks by which the picture should run further ahead; negative: less far
    int ticksSinceJoin_ = -1;  // ticks of the picture since the match was asked for; -1: its answer is here
    bool refused_ = false;
    int silentTicks_ = 0, ticksSinceSent_ = 0;
    std::deque<int64_t> unconfirmedTicks_;  // for which ticks the orders are that have not come back
    int leastEarlyTicks_ = 0,
        judgedOrders_ = 0;  // by how much the last ones came too soon, at least; how many those were
};
}  // namespace arena
