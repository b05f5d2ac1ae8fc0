#pragma once
// A whole match, the same for all players in it: the world, the computer snakes, the task of the mode and the players'
// snakes. It advances in ticks and follows orders.
//
// Matches are deterministic: the same seed, players and orders give the same match on every computer. In a room, each
// player's game and the server simulate the whole match, and the server pays the rewards for its own result. Only
// orders are sent (native/arena/Feed.h). If one digit differs, the matches are quite different some seconds later. So
// these rules apply to all files in match/:
//
// - Use no clock, no files and nothing of the game around the match.
// - Nothing depends on the order of addresses or hashes, or on lists that differ between devices.
// - Angles and powers come from DeterministicMath.h. Only square roots come from the standard library.
// - Draw one random number in a statement (Chance.h).
// - In a room, only the server's orders may change the field. Views and scripts get it as `const`.
//
// The server sends a hash of its field every second. If a game's field differs, the game simulates the match again from
// the beginning.

#include <map>
#include <memory>

#include "engine/io/Json.h"
#include "match/Challenge.h"
#include "match/Crowd.h"
#include "match/Mode.h"
#include "match/Order.h"

namespace arena {
// The hash of a fixed match, played by the rules of this program (tests/fixed_match.h). The server admits only games
// with the same number to a room's match. If you change a rule, tests/rules_test.cpp fails and prints the new number.
inline constexpr uint32_t kRulesHash = 0x74a7dfa9;
inline constexpr double kFirstLength = 100;            // of a player's snake
inline constexpr double kSafeSecondsAfterRevival = 3;  // seconds

struct Roster {  // names and skins for the computer snakes
    std::vector<int> skins;
    std::vector<std::string> names;
    Json roomPlayers;  // the seats of a room, as the server has described them; absent: the player is alone
};

// A player: what their snake starts with, and their state during the match.
struct Player {
    Player() = default;
    explicit Player(const Json& start);  // `start`: the parameters with which the game starts a match for one player

    // At the start
    std::string accid, name;
    int skin = 1, armour = 1;
    double length = kFirstLength;
    double notDead = 0, extraSafeSeconds = 0;  // seconds of protection at the start: a minimum, and an addition
    double revivalGrowth = 0;                  // share added to the length after a revival
    Bonus bonus;

    // During the match
    int snake = kNobody;
    double lengthAtDeath = 0;          // of the last death, before it cost anything
    bool hasFirstHelmet = true;        // a hidden helmet with which everybody begins
    std::optional<SnakeAi> autopilot;  // steers while the player doesn't
    int64_t steeredTicks = 0;          // ticks in which the player steered
};

class Field {
public:
    Field(const Mode& mode, const Json& start, const Roster& roster, std::vector<Player> players, uint64_t seed);

    // For a room. `battle`: the seats. `accounts`: the ids of the players among them, in the server's order. Players of
    // a room have no bonuses.
    static std::unique_ptr<Field> ofRoom(const Mode& mode, const Json& battle, const Json& accounts, uint64_t seed);

    void obey(const Order& order);
    // Both halves of a tick: `think` steers the computer snakes, `move` moves all snakes. If `timeCounts` is false, the
    // match's clock stops.
    void tick() {
        think();
        move();
    }
    void think(bool timeCounts = true);
    void move();

    // Returns the snake to the field with this share of its length, but at least with `minLength`.
    void revive(Player& player, double keptShare, double minLength = kFirstLength);
    void steerByComputer(Player& player, Temper temper);

    uint32_t hash() const;  // used to find out whether two fields differ

    const Mode& mode() const { return mode_; }
    const Json& startParams() const { return startParams_; }
    World& world() { return *world_; }
    const World& world() const { return *world_; }
    Crowd& crowd() { return *crowd_; }
    const Crowd& crowd() const { return *crowd_; }
    const Challenge* challenge() const { return challenge_.get(); }  // null: the mode has none
    std::vector<Player>& players() { return players_; }
    const std::vector<Player>& players() const { return players_; }
    Snake& snakeOf(const Player& player) { return world_->snakes()[size_t(player.snake)]; }
    const Snake& snakeOf(const Player& player) const { return world().snakes()[size_t(player.snake)]; }

    double playedSeconds() const { return double(playedTicks) / kTicksPerSecond; }
    double secondsLeft() const { return std::max(0.0, mode_.matchSeconds - playedSeconds()); }
    // Returns how high the players of a room rank on average, from 0 to 1. The higher it is, the better the computer
    // snakes of ranked teams play, and the less the rules of both room modes help beginners. Returns 0 in other modes.
    double rankDifficulty() const { return rankDifficulty_; }
    int killsToWin() const;
    bool isWon() const { return challenge_ && challenge_->isWon(); }
    // Returns true if the player has steered for long enough to be paid.
    bool hasPlayedEnough(const Player& player) const { return 2 * player.steeredTicks >= playedTicks; }
    bool isDecided() const { return isWon() || (mode_.matchSeconds > 0 && secondsLeft() <= 0); }

    // --- Results
    double scoreOf(const Snake& snake) const;
    // Returns the length as a whole number. The lengths of a team add up to the total that the screen shows.
    int64_t lengthOf(const Snake& snake) const;
    // Returns the snakes of `shown`, best first: those that are alive, and the players'. In a room, it returns all.
    std::vector<const Snake*> ranking(const World& shown) const;
    std::vector<const Snake*> ranking() const { return ranking(*world_); }
    const Json& seatOf(int snake) const;  // as the server has described it; absent if the snake has no seat

    struct Stars {
        int place = 0, dress = 0, mvp = 0;
        int sum() const { return place + dress + mvp; }
    };
    Stars starsOf(const Snake& snake, int place) const;  // of the black hole; `place` begins with 1
    // Returns the share of the length that a revival keeps, in thousandths. `shares`: rows of the table hd_modelChange,
    // with the share of the weight that is kept. `free`: the player doesn't pay for the revival.
    int keptPerMille(const Json& shares, const Snake& snake, bool free) const;
    // Returns the record of the match for the player's history. `status`: "1" if the player played to the end, "2" if
    // they left before.
    Json logRecord(const Player& player, const char* status) const;

    struct News {
        std::string text;
        int snake;  // the reader; kNobody: all players
    };
    std::vector<News> news;  // of the last tick
    int64_t playedTicks = 0;

private:
    void addPlayer(Player& player, bool inCentre);
    void addComputerSnakes(const Roster& roster, bool guided);
    void setTemperShares(CrowdRules& crowd) const;
    void seatPlayers(CrowdRules& crowd, const Json& seats);
    double meanRankDifficulty() const;
    void spawn(Snake& snake, std::optional<Vec2> middle = {});  // by default, at the mode's own place or a free one
    void updateGrowth();
    void updateProtection(Player& player);
    int helmetsAfterRevival(const Player& player) const;
    Json bestOfBothSides(const Snake& player) const;

    const Mode& mode_;
    const Json startParams_;
    Chance chance_;
    std::vector<Player> players_;
    std::unique_ptr<World> world_;
    std::unique_ptr<Challenge> challenge_;
    std::unique_ptr<Crowd> crowd_;
    std::map<int, Json> seats_;  // of a room, by the ids of the snakes
    double rankDifficulty_ = 0;
};
}  // namespace arena
