#pragma once
// The arena's world: snakes, food and a round border. It moves on in ticks of a fixed length and knows nothing of
// modes, of drawing, or of who steers. The same seed and the same steering give the same world.

#include <deque>
#include <optional>
#include <string>
#include <vector>

#include "match/Chance.h"
#include "match/DeterministicMath.h"
#include "match/Grid.h"

namespace arena {
inline constexpr int kTicksPerSecond = 60;
inline constexpr int kNobody = -1;

// What a snake has gained by its dress and its revivals.
struct Bonus {
    double reach = 0;          // percent more of the distance from which food is drawn in
    double absorb = 0;         // the share of a killed snake's length that it gets at once
    double speedPercent = 0;   // percent
    double growth = 0;         // the share that food is worth more
    double boostSaving = 0;    // the share of a boost's cost that it keeps
    double shieldSeconds = 0;  // seconds more that it is safe after a blow or a revival
};

class Snake {
public:
    int id = kNobody;
    std::string name;
    int skin = 1;
    int team = 0;  // 0: on its own

    bool alive = false;
    double length = 100;  // as players count it: it grows with what is eaten
    int kills = 0;
    int safeTicks = 0;            // it can neither die nor kill
    int armour = 0;               // so many deaths it survives
    bool deathless = false;       // nothing harms it
    int furyTicks = 0;            // as long as they last, too
    double keepClearSeconds = 0;  // seconds before its head that computer snakes keep free, unless they hunt it
    Bonus bonus;

    // How it is steered.
    double targetHeading = 0;  // the heading it turns to
    bool wantsBoost = false;

    Vec2 head;
    double heading = 0;
    double speed = 0;  // points a second
    bool boosting = false;

    bool isTeammateOf(const Snake& other) const { return team && team == other.team; }  // they pass through each other
    double radius() const;
    double bodyLength() const;              // points from the head to the end
    double turnSpeed() const;               // radians a second
    double reach() const;                   // how near food must be to be drawn in
    bool canBoost() const;                  // it is long enough to pay for it
    Vec2 bodyPoint(double distance) const;  // the middle of its body, so far behind the head
    Vec2 headAfter(double seconds) const { return head + towards(heading) * (speed * seconds); }

private:
    friend class World;
    std::deque<Vec2> trail_;  // where the head has been, at even steps; the body follows it
    int crumbTicks_ = 0;      // until it leaves a crumb behind while it boosts
};

struct Food {
    Vec2 at, from;     // it jumps from there as it appears
    double value = 0;  // 0: a free place in the list
    int variant = 0;
    bool fromDeadSnake = false;  // left by a dead snake
    int skin = 0;                // of that snake; the look is which part of its body it was
    int64_t born = 0;
    int eater = kNobody;  // it is on its way into a mouth
    int flyingTicks = 0;
};

struct Bite {
    int snake;
    Food food;
};
struct Death {
    int snake, killer;  // kNobody: it ran into the border or a wall, or something fell on it
    Vec2 at;
    double length, absorbed;  // what the killer got of it at once
};

// What falls from the sky. Its place can be seen before: whoever has the head there as it lands, dies.
struct Strike {
    Vec2 at;
    double radius;
    int64_t born, landingTick;  // ticks
    bool bomb;
    int owner;  // whose it is: it does not harm that snake, which gets the kill; kNobody: nobody's
};

// In the middle of the world. Whoever has the head in it dies, and it pulls at those who come near.
struct Hole {
    double radius = 0;                  // 0: there is none
    double reach = 0, pull = 0;         // from its rim; points a second there
    double foodShare = 0;               // the share of all new food that appears within its reach, and is worth double
    int64_t lastMealTick = -1'000'000;  // the tick of its last meal
};

struct WorldRules {
    double radius = 2300;
    double turning = 1;                        // how fast snakes turn, against the usual
    double foodFactor = 1;                     // how much lies about, too
    double absorbed = 0, droppedShare = 0.45;  // of a dead snake's length: what its killer has at once, what lies about
};

class World {
public:
    World(const WorldRules& rules, uint64_t seed);

    void tick();
    void tickWithoutDeaths();  // a tick of a look ahead: all go on and eat, and nobody dies
    int64_t ticks() const { return ticks_; }
    double radius() const { return radius_; }
    void setFood(double share, double worth = 1);  // how much lies about, and the worth of a piece, against the usual

    void strike(Vec2 at, double radius, double seconds, bool bomb = false, int by = kNobody);
    void clearStrikes(Vec2 around, double distance);
    const std::vector<Strike>& strikes() const { return strikes_; }
    Hole hole;
    void buildWall(
        const std::vector<Vec2>& wall);  // points along it, near enough to each other that no head fits between

    // A snake is never taken out of the list: its place is used again.
    Snake& add(std::string name, int skin);
    // Alive, with its whole body. The head lies no further than `room` from the middle, however long the snake is.
    void place(Snake& snake, Vec2 middle, double heading, double room = 1e9);
    void kill(Snake& snake, int killer = kNobody);  // it dies in the next tick
    const std::deque<Snake>& snakes() const { return snakes_; }
    std::deque<Snake>& snakes() { return snakes_; }
    const std::vector<Food>& food() const { return food_; }

    // Free of snakes as far around as possible, and `away` from `from`, if the field is large enough.
    Vec2 freeSpot(std::optional<Vec2> from = {}, double away = 0);

    struct Part {
        Vec2 at;
        int snake;
        bool operator==(const Part&) const = default;
    };
    template <class F>
    void bodiesNear(Vec2 at, double distance, F&& see) const {
        bodyGrid_.near(at, distance, see);
    }
    template <class F>
    void foodNear(Vec2 at, double distance, F&& see) const {
        foodGrid_.near(at, distance, [&](int index) { see(food_[size_t(index)]); });
    }

    // What happened in the last tick.
    std::vector<Bite> bites;
    std::vector<Death> deaths;
    std::vector<int> spared;  // snakes that their armour has saved
    std::vector<Strike> landed;

private:
    void move(Snake& snake);
    void keepOffWall(Snake& snake) const;
    void updateTrail(Snake& snake);
    void dropTrail(Snake& snake);
    void eat(Snake& snake);
    void swallow();
    void landStrikes();
    void collide(Snake& snake);
    std::optional<int> hitBy(const Snake& snake, double room = 0) const;  // or as near as that
    void die(const Death& death);
    void scatterFood(const Snake& snake);
    Food& addFood(Vec2 at, Vec2 from, double value, bool rich);
    bool lacksFood() const;
    void growFood();
    void removeFoodInHole();

    WorldRules rules_;
    double radius_, foodWorth_ = 1;
    int wallSnake_ = kNobody;  // the place in the list of a snake that never moves: its body is the wall
    std::vector<Strike> strikes_;
    Chance chance_;
    int64_t ticks_ = 0;
    std::deque<Snake> snakes_;
    std::vector<Food> food_;
    std::vector<int> freeFood_, flyingFood_;
    int groundFoodCount_ = 0;
    Grid<Part> bodyGrid_;
    Grid<int> foodGrid_;
    std::vector<std::pair<int, int>> dying_;  // snake and killer
};
}  // namespace arena
