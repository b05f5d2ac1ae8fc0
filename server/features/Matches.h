#pragma once
// The matches of rooms, as they run. The server plays each of them, too: it tells all who are there how far it has come and
// who steers how, and its result is the one that counts. They live as long as the server does. One in which nobody is there
// and nobody can be paid stands still, and catches up with its time when somebody comes.

#include <deque>

#include "match/Field.h"
#include "server/LocalServer.h"

// How a match has ended for a player: what the field says of it, and `roomId`. Rooms.cpp books it.
inline constexpr const char* kMatchOver = "match.over";

class Matches {
public:
    explicit Matches(LocalServer& server) : server_(server) {}
    static Matches& of(LocalServer& server) { return server.runtimeState<Matches>(); }

    // `players`: those of the room's seats whom nobody but themselves steers.
    void open(const Json& room, const std::vector<std::string>& players);

    // The room whose match the player is in, or whose end they can still see; absent: none. Who has left is in none.
    Json roomOf(const std::string& accid, bool running = true) const;
    bool hasBegun(const Json& room) const;
    Json joinInfo(const Json& room, const std::string& accid) const;  // what only this player is told of it

    void join(Call& call);
    void steer(Call& call);
    void leave(const std::string& accid);

    bool isDead(const std::string& accid) const;  // fallen in a running match, and nothing brings it back yet
    void revive(const std::string& accid, bool free);
    // A play script's or a test's: "die" (the player's snake), "finish" (the match, as if all had played to its end).
    bool runTestCommand(const std::string& accid, const std::string& word);

private:
    struct Seat {  // of a player
        std::string accid, key;
        int connection = 0;                                             // the newest connection that has shown the key
        int64_t lastMessageAt = 0;                                      // its last word
        int64_t joinedAt = 0;                                           // until then it has asked often enough for all
        int64_t sentUpTo = 0;                                           // the tick up to which it has been told all
        arena::Order lastOrder = {.value = arena::Order::kStraightOn};  // as it last said
        bool steeredByPlayer = false;                                   // by its player; else the snake steers itself
        bool hasLeft = false;                                           // for good
        int deadTicks = 0;                                              // ticks
    };
    struct TimedOrder {
        int64_t tick;
        arena::Order order;
        int ticksEarly;  // by how many ticks it has come too soon
    };
    struct Match {
        Json room;
        int64_t startsAt = 0, startDate = 0, seed = 0;  // in the server's steady time; in seconds since 1970
        std::unique_ptr<arena::Field> field = {};
        std::vector<Seat> seats = {};
        std::vector<TimedOrder> pendingOrders = {},
                                obeyedOrders = {};  // what is still to be obeyed; what was, with its tick
        std::string checksum = {};                  // of a full second, until it is told
        bool paused = false;                        // nobody is there; or it has not caught up since
        bool finished = false, settled = false;     // to its end; its time has passed, and it is booked
        bool endedByScript = false;                 // it was ended by a play script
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
    int64_t dueTick(const Match& match) const;  // the tick that it should have reached
    static void queueOrder(Match& match, size_t seat, arena::Order::Kind kind, int value = 0);
    static void steerByComputer(Match& match, size_t seat);
    std::pair<Match*, size_t> seatOf(const std::string& accid) const;  // in a running match; null: none
    void later(double seconds, std::function<void()> fn);

    LocalServer& server_;
    mutable std::map<int64_t, Match> matches_;  // by room
    std::deque<int64_t> due_;                   // matches that are to go on now
    bool turnPlanned_ = false;
    int ticksThisTurn_ = 0;  // ticks, in this turn
    std::shared_ptr<int> life_ = std::make_shared<int>(0);
};
