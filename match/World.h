#pragma once
// The world of a match: snakes, food and a round border. It advances in ticks of a fixed length. It doesn't know the
// game modes, how it is drawn, or who steers the snakes. The same seed and steering always give the same world.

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

// Advantages of a snake, from its skin or a revival for example. Some modes change `growth` in each tick.
struct Bonus {
    double reach = 0;   // percent added to the distance from which it draws in food
    double absorb = 0;  // share of a killed snake's length that it gains at once
    double speedPercent = 0;
    double growth = 0;         // share added to the value of its food
    double boostSaving = 0;    // share of a boost's cost that it doesn't pay
    double shieldSeconds = 0;  // added to its protection after a revival, or when its armour has saved it
};

class Snake {
public:
    int id = kNobody;
    std::string name;
    int skin = 1;
    int team = 0;  // 0: none

    bool alive = false;
    double length = 100;  // as players see it; food adds to it
    int kills = 0;
    int safeTicks = 0;       // while above 0, it can neither die nor kill
    int armour = 0;          // number of deaths that it survives
    bool deathless = false;  // it can't die
    int furyTicks = 0;       // while above 0, it can't die
    // Computer snakes avoid the way that its head will cover in this time, unless they hunt it.
    double keepClearSeconds = 0;
    Bonus bonus;

    // Steering
    double targetHeading = 0;
    bool wantsBoost = false;

    Vec2 head;
    double heading = 0;
    double speed = 0;  // points per second
    bool boosting = false;

    // Teammates pass through each other.
    bool isTeammateOf(const Snake& other) const { return team && team == other.team; }
    double radius() const;
    double bodyLength() const;              // points from head to tail
    double turnSpeed() const;               // radians a second
    double reach() const;                   // distance from which it draws in food
    bool canBoost() const;                  // false if it is too short to pay for a boost
    Vec2 bodyPoint(double distance) const;  // the middle of its body, this far behind the head
    Vec2 headAfter(double seconds) const { return head + unitVector(heading) * (speed * seconds); }

private:
    friend class World;
    std::deque<Vec2> trail_;  // past positions of the head at even distances, newest first; the body follows them
    int crumbTicks_ = 0;      // ticks of boosting since it last left food behind
};

struct Food {
    Vec2 at, from;     // it appears at `from` and jumps to `at`
    double value = 0;  // added to the length of its eater; 0: a free slot of the list
    int variant = 0;   // of its look; of a dead snake's food: its number, from the head on
    bool fromDeadSnake = false;
    int skin = 0;         // of that snake
    int64_t born = 0;     // the tick in which it appeared
    int eater = kNobody;  // the snake into whose mouth it flies; kNobody: it lies on the ground
    int flyingTicks = 0;
};

struct Bite {
    int snake;
    Food food;
};
struct Death {
    int snake, killer;  // kNobody: no snake caused the death
    Vec2 at;
    double length, absorbed;  // the length that the killer gained at once
};

// A fireball or bomb that falls from the sky. A mark shows where. It kills the snakes whose heads are within its radius
// when it lands.
struct Strike {
    Vec2 at;
    double radius;
    int64_t born, landingTick;
    bool bomb;  // else a fireball
    int owner;  // this snake isn't harmed and gets the kills; kNobody: no owner
};

// The black hole in the centre. It pulls at snakes that come near, and kills those whose heads touch it. A snake with
// armour survives this once, but loses all of it.
struct Hole {
    double radius = 0;                  // 0: there is no hole
    double reach = 0, pull = 0;         // points from its rim; points per second at the rim
    double foodShare = 0;               // share of new food that appears within its reach, with double value
    int64_t lastMealTick = -1'000'000;  // when it last swallowed a snake
};

struct WorldRules {
    double radius = 2300;
    double turnFactor = 1;  // how fast snakes turn, compared with the usual
    double foodFactor = 1;  // amount of food, compared with the usual
    // Shares of a dead snake's length: added to its killer, left behind as food.
    double absorbedShare = 0, droppedShare = 0.45;
};

class World {
public:
    World(const WorldRules& rules, uint64_t seed);

    void tick();
    void tickWithoutDeaths();  // predicts a room's match, and plays the ending
    int64_t ticks() const { return ticks_; }
    double radius() const { return radius_; }
    void setFood(double amount, double worth = 1);  // amount of food and value of each piece, compared with the usual

    // Announces a fireball or a bomb that lands after this time.
    void addStrike(Vec2 at, double radius, double seconds, bool bomb = false, int owner = kNobody);
    void clearStrikes(Vec2 around, double distance);
    const std::vector<Strike>& strikes() const { return strikes_; }
    Hole hole;
    // The points must be so close to each other that no head fits between them.
    void buildWall(const std::vector<Vec2>& points);

    // Adds a snake, which is not on the field yet. Snakes are never removed from the list.
    Snake& add(std::string name, int skin);
    // Puts the snake onto the field, alive and with its whole body. Its head is at most `room` points away from
    // `middle`, however long it is.
    void place(Snake& snake, Vec2 middle, double heading, double room = 1e9);
    void kill(Snake& snake, int killer = kNobody);  // in the next tick, unless its armour saves it
    const std::deque<Snake>& snakes() const { return snakes_; }
    std::deque<Snake>& snakes() { return snakes_; }
    const std::vector<Food>& food() const { return food_; }

    // Returns a point with as much free room around it as possible. If `from` is given, the point is also at least
    // `distance` away from there, if the field is large enough.
    Vec2 freeSpot(std::optional<Vec2> from = {}, double distance = 0);

    // A point of a snake's body.
    struct Part {
        Vec2 at;
        int snake;
        bool operator==(const Part&) const = default;
    };
    // Both functions call `visit` for everything within `distance`, and for some things that are a little further away.
    template <class F>
    void bodiesNear(Vec2 at, double distance, F&& visit) const {
        bodyGrid_.forEachNear(at, distance, visit);
    }
    template <class F>
    void foodNear(Vec2 at, double distance, F&& visit) const {
        foodGrid_.forEachNear(at, distance, [&](int index) { visit(food_[size_t(index)]); });
    }

    // Events of the last tick
    std::vector<Bite> bites;
    std::vector<Death> deaths;
    std::vector<int> sparedSnakes;  // snakes that their armour has saved
    std::vector<Strike> landedStrikes;

private:
    void move(Snake& snake);
    void keepOffWall(Snake& snake) const;
    void updateTrail(Snake& snake);
    void clearTrail(Snake& snake);
    void eat(Snake& snake);
    void swallow();
    void landStrikes();
    void collide(Snake& snake);
    // Returns the snake that the head touches or comes nearer to than `margin`.
    std::optional<int> touchedSnake(const Snake& snake, double margin = 0) const;
    void applyDeath(const Death& death);
    void scatterFood(const Snake& snake);
    Food& addFood(Vec2 at, Vec2 from, double value, bool fromDeadSnake);
    bool lacksFood() const;
    void growFood();
    void removeFoodInHole();

    WorldRules rules_;
    double radius_, foodWorth_ = 1;
    int wallSnake_ = kNobody;  // a snake that never moves; its body is the wall
    std::vector<Strike> strikes_;
    Chance chance_;
    int64_t ticks_ = 0;
    std::deque<Snake> snakes_;
    std::vector<Food> food_;
    std::vector<int> freeFood_, flyingFood_;  // indices in `food_`
    int groundFoodCount_ = 0;
    Grid<Part> bodyGrid_;
    Grid<int> foodGrid_;
    std::vector<std::pair<int, int>> dying_;  // snake and killer
};
}  // namespace arena
