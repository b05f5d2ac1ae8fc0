#pragma once
// Runs the matches of rooms. The server simulates each match as the players' games do (match/Field.h). It sends the
// players each other's orders, and its own result counts. Matches are kept in memory only. A match pauses while all
// players are away and nobody has played enough to be paid. It catches up when a player returns.

#include <deque>

#include "match/Field.h"
#include "server/LocalServer.h"

// The scheduled link that settles a match for one player (Rooms.cpp). Its parameters are the player's result
// (Field::logRecord) and `roomId`.
inline constexpr const char* kSettleMatchLink = "match.over";

class Matches {
public:
    explicit Matches(LocalServer& server) : server_(server) {}
    static Matches& of(LocalServer& server) { return server.runtimeState<Matches>(); }

    // `players`: the ids of the room's players. Residents hold the other seats.
    void open(const Json& room, const std::vector<std::string>& players);

    // Returns the room whose match the player is in; absent if there is none, or if the player has left it. If
    // `runningOnly` is false, also returns a room whose match has ended, as long as the results can be seen.
    Json roomOf(const std::string& accid, bool runningOnly = true) const;
    bool hasBegun(const Json& room) const;
    // Returns what the player's game needs to join the match: {seed, began, players, key}.
    Json joinInfo(const Json& room, const std::string& accid) const;

    void join(Call& call);
    void steer(Call& call);
    void leave(const std::string& accid);

    // Returns true if the player's snake is dead in a running match, and no revival has been ordered.
    bool isDead(const std::string& accid) const;
    // `free`: the player doesn't pay for the revival.
    void revive(const std::string& accid, bool free);
    // For play scripts and tests. "die" kills the player's snake. "finish" ends the match as if everybody had played it
    // to its end.
    bool runTestCommand(const std::string& accid, const std::string& command);

private:
    struct Seat {
        std::string accid, key;     // `key`: the player's game joins with it
        int connection = 0;         // the newest connection that joined with the key; 0: none
        int64_t lastMessageAt = 0;  // in steady time, as all times of a seat
        // The join limit is used up to this time. Each join moves it on by kJoinMillis. 0: the player has never joined.
        int64_t joinLimitTime = 0;
        int64_t sentUpTo = 0;  // the player has received all ticks up to this one
        arena::Order lastOrder = {.value = arena::Order::kStraightOn};  // the last steering received
        bool steeredByPlayer = false;                                   // false: the computer steers the snake
        bool hasLeft = false;                                           // the player can't return
        int deadTicks = 0;                                              // since the snake died; 0: it is alive
    };
    struct TimedOrder {
        int64_t tick;  // when the order is or was obeyed
        arena::Order order;
        int ticksEarly;  // by how many ticks the order came before its tick
    };
    struct Match {
        Json room;
        // The start in the server's steady time (milliseconds), and as a date (seconds since 1970)
        int64_t startsAt = 0, startDate = 0;
        int64_t seed = 0;
        std::unique_ptr<arena::Field> field = {};
        std::vector<Seat> seats = {};
        std::vector<TimedOrder> pendingOrders = {}, obeyedOrders = {};
        std::string checksum = {};   // JSON with the field's hash, made once a second and sent with the next update
        bool paused = false;         // all players are away, or the match is still catching up
        bool finished = false;       // played to its end
        bool settled = false;        // the results are scheduled
        bool endedByScript = false;  // by a play script or a test
    };
    void stepAfter(double seconds, int64_t id);
    void planTurn();
    void step(int64_t id);
    void skipStall(Match& match);
    void advance(int64_t id, Match& match);
    void cancel(int64_t id);
    bool shouldRun(const Match& match) const;
    void run(Match& match, int64_t to);
    void sendUpdates(Match& match);
    static std::string updateSince(const Match& match, int64_t from);
    void handleAbsentPlayers(Match& match, int64_t ticks);
    void settle(int64_t id, Match& match);
    int64_t dueTick(const Match& match) const;  // the tick that the match should have reached by now
    static void queueOrder(Match& match, size_t seat, arena::Order::Kind kind, int value = 0);
    static void steerByComputer(Match& match, size_t seat);
    std::pair<Match*, size_t> seatOf(const std::string& accid) const;  // in a match that isn't settled; null: none
    void later(double seconds, std::function<void()> fn);

    LocalServer& server_;
    mutable std::map<int64_t, Match> matches_;  // by the room's id
    std::deque<int64_t> due_;                   // ids of the matches whose next step is due
    bool turnPlanned_ = false;                  // a turn: the steps that run before the server does other work
    int ticksThisTurn_ = 0;
    // expires with this object, and with it all scheduled callbacks
    std::shared_ptr<int> life_ = std::make_shared<int>(0);
};
