#pragma once
// Simulates a room's match tick by tick, as far as the server has played it. The server sends the orders of all
// players, and only these may change the field. The picture runs ahead of the field by as many ticks as an order needs
// to reach the server, and already contains the player's own steering.

#include <deque>
#include <functional>
#include <map>

#include "match/Field.h"

namespace arena {
class Feed {
public:
    using Send = std::function<void(int messageId, const std::string& body)>;

    // `room`: as the server has described it, with {seed, players, key} in `match`. `accid`: the player on this device.
    Feed(const Mode& mode, const Json& room, const std::string& accid, Send send);

    const Field& field() const { return *field_; }
    const Player& self() const { return field_->players()[self_]; }

    void join();  // asks the server for all ticks from here on; also after a lost connection
    // The server has no match to return to, so this stops asking.
    void onRejoinRefused() {
        ticksSinceJoin_ = -1;
        refused_ = true;
    }
    void receiveTicks(const Json& ticks);  // from the server
    // Call this in each tick of the game, even if the match makes no progress.
    void steer(std::optional<double> heading, bool boost);

    int pendingTicks() const { return int(serverTick_ - now()); }  // received, and not played yet
    bool playTick();                                               // plays one of them; false if there is none
    bool isFinished() const { return finished_ && pendingTicks() == 0; }
    // False while the computer steers the snake, until the player does.
    bool isSteeredByPlayer() const { return steeredByPlayer_; }
    // Ticks of the game since the last message from the server. The first function returns 0 until the match runs.
    int silentMatchTicks() const { return serverTick_ > 0 ? silentTicks() : 0; }
    int silentTicks() const { return refused_ ? 0 : silentTicks_; }
    int mismatchCount() const { return mismatchCount_; }  // how often the field differed from the server's

    // Sets `shown` to the world as it will be when the player's steering reaches the server.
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
    size_t self_ = 0;  // index among the players
    std::unique_ptr<Field> field_;

    int64_t serverTick_ = 0;  // the server has played up to here
    std::deque<std::pair<int64_t, Order>> orders_;
    std::map<int64_t, int64_t> checksums_;  // the server's hashes, by tick
    bool finished_ = false;
    int mismatchCount_ = 0;

    Steering sentSteering_;  // the last one that was sent
    bool steeredByPlayer_ = false;
    std::deque<Steering> upcomingSteering_;  // for the next ticks, one each
    int correctionTicks_ = 0;                // ticks by which the picture should run further ahead; negative: less far
    int ticksSinceJoin_ = -1;                // ticks of the game; -1: the server has answered
    bool refused_ = false;
    int silentTicks_ = 0, ticksSinceSent_ = 0;
    std::deque<int64_t> unconfirmedTicks_;  // ticks for which steering was sent, but not confirmed by the server
    // Each of the last `judgedOrders_` orders reached the server at least this many ticks early.
    int leastEarlyTicks_ = 0, judgedOrders_ = 0;
};
}  // namespace arena
