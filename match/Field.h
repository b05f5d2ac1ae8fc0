#pragma once
// The match itself, the same for all who play in it: the world, the computer's snakes, what the mode asks for, and how
// the players' own snakes fare. It moves on in ticks and hears orders. The same seed, players and orders give the same
// field on every machine, so it asks no clock, reads no file, and knows nothing of screens or of the game around it.
//
// In a room every program plays the whole match in lockstep, and so does the server, whose result is paid; only orders travel
// (native/arena/Feed.h). One digit that differs becomes another match after seconds. So, for all in match/:
//
// - Nothing in the order of addresses or hashes, and no lists that differ from one device to the next.
// - Angles and powers come from DeterministicMath.h; square roots are the library's.
// - One draw of chance a statement (Chance.h).
// - In a room only the server's orders may touch the field; views and scripts have it as `const`.
//
// The server's hash of each second shows where two fields part; the program then begins the match anew by itself.

#include <map>
#include <memory>

#include "engine/io/Json.h"
#include "match/Challenge.h"
#include "match/Crowd.h"
#include "match/Mode.h"
#include "match/Order.h"

namespace arena {
// What a fixed match comes to by the rules of this program (tests/fixed_match.h). Programs of other rules meet in no room:
// whoever changes a rule writes down the new number, which tests/rules_test.cpp tells.
inline constexpr uint32_t kRulesHash = 0x245F7CF5;
inline constexpr double kFirstLength = 100;
inline constexpr double kSafeAfterRevival = 3;  // seconds

struct Roster {  // who may appear
    std::vector<int> skins;
    std::vector<std::string> names;
    Json roomPlayers;  // the players of a room match, as the server has named them; absent: unknown
};

// Somebody who plays.
struct Player {
    Player() = default;
    explicit Player(const Json& start);  // as the game starts a match that is played alone

    // What they bring
    std::string accid, name;
    int skin = 1, armour = 1;
    double length = kFirstLength;
    double notDead = 0, extraSafeSeconds = 0;  // seconds that nothing harms them at first: at least; more
    double revivalGrowth = 0;                  // the share of the length that a revival adds
    Bonus bonus;

    // How they fare
    int snake = kNobody;
    bool hasFirstHelmet = true;        // the one that everybody begins with
    std::optional<SnakeAi> autopilot;  // steers while nobody does
    int64_t steeredTicks = 0;          // ticks in which somebody did
};

class Field {
public:
    Field(const Mode& mode, const Json& start, const Roster& cast, std::vector<Player> players, uint64_t seed);

    // Of a room: its seats, and which of them play, in the server's order. Nobody brings anything.
    static std::unique_ptr<Field> ofRoom(const Mode& mode, const Json& battle, const Json& accounts, uint64_t seed);

    void obey(const Order& order);
    void tick() { think(), move(); }
    // Its two halves: who is steered by nobody decides, then all move.
    void think(bool timeCounts = true);
    void move();

    void revive(Player& player, double kept);  // with this share of the length
    void steerByComputer(Player& player, Temper temper);

    uint32_t hash() const;  // of what has happened: two fields that differ have another one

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

    double playedSeconds() const { return double(playedTicks) / kTicksPerSecond; }  // seconds
    double secondsLeft() const { return std::max(0.0, mode_.matchSeconds - playedSeconds()); }
    // How high those who play in ranked teams stand, 0 to 1: the higher, the better all others play. Else 0.
    double rankDifficulty() const;
    int killsToWin() const;  // kills that win
    bool won() const { return challenge_ && challenge_->won(); }
    bool hasPlayedEnough(const Player& player) const {
        return 2 * player.steeredTicks >= playedTicks;
    }  // enough to be paid
    bool decided() const { return won() || (mode_.matchSeconds > 0 && secondsLeft() <= 0); }

    // --- What it comes to
    double scoreOf(const Snake& snake) const;
    // In whole points: those of a team add up to what it has.
    int64_t lengthOf(const Snake& snake) const;
    std::vector<const Snake*> ranking(const World& shown) const;  // best first, of those alive, and the players'
    std::vector<const Snake*> ranking() const { return ranking(*world_); }
    const Json& seatOf(int snake) const;  // what the server has told of a room's player; absent: nothing

    struct Stars {
        int place = 0, dress = 0, mvp = 0;
        int sum() const { return place + dress + mvp; }
    };
    Stars starsOf(const Snake& snake, int place) const;  // of the black hole; the place from 1
    // What a revival leaves of a length, in thousandths. `shares`: of the weight, by the weight, as the game's table has them.
    int keptPerMille(const Json& shares, const Snake& snake, bool free) const;
    // What goes into a player's books. `status`: "1" played to its end, "2" left before.
    Json logRecord(const Player& player, const char* status) const;

    struct News {
        std::string words;
        int snake;  // whom it is for; kNobody: all
    };
    std::vector<News> news;  // of the last tick
    int64_t playedTicks = 0;

private:
    void addPlayer(Player& player, bool inTheMiddle);
    void addComputerSnakes(const Roster& cast, bool few);
    void addTempers(CrowdRules& crowd) const;
    void seatPlayers(CrowdRules& crowd, const Json& room);
    void spawn(Snake& snake, std::optional<Vec2> middle = {});  // none: where the mode wants it, or anywhere
    void updateProtection(Player& player);
    Json bestOfSides(const Snake& player) const;

    const Mode& mode_;
    const Json startParams_;
    Chance chance_;
    std::vector<Player> players_;
    std::unique_ptr<World> world_;
    std::unique_ptr<Challenge> challenge_;
    std::unique_ptr<Crowd> crowd_;
    std::map<int, Json> seats_;  // of a room, by their snakes
};
}  // namespace arena
