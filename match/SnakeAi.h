#pragma once
// Steers a computer snake. It sees what a player would see around the head and decides a few times a second. How it
// plays depends on its temper.

#include "match/World.h"

namespace arena {
// Timid snakes keep their distance and flee. Greedy ones follow food into danger. Hunters cut in front of other snakes.
enum class Temper : uint8_t { timid, greedy, hunter };

class SnakeAi {
public:
    SnakeAi(Temper temper, uint64_t seed);

    void steer(const World& world, Snake& self);
    void hunt(int prey, double seconds);
    void startCircle(const Snake& self, bool left);  // a little more than a full turn, so that it touches its own body
    int prey() const { return prey_; }               // the snake that it hunts, or kNobody
    Temper temper() const { return temper_; }

private:
    struct Obstacle {
        Vec2 at;
        double radius;
    };
    struct FallingObstacle {
        Vec2 at;
        double radius, secondsLeft;
    };
    // Returns true while the snake is still on its circle.
    bool continueCircle(const World& world, Snake& self);
    void findObstacles(const World& world, const Snake& self);
    double danger(const Snake& self, double heading) const;
    Vec2 chooseGoal(const World& world, const Snake& self);
    std::optional<Vec2> bestFood(const World& world, const Snake& self) const;
    Vec2 interceptPoint(const Snake& self, const Snake& prey) const;

    Temper temper_;
    Chance chance_;
    int ticksToDecision_;
    double wanderHeading_;  // its heading when it has no goal
    int prey_ = kNobody;
    int huntTicks_ = 0;
    bool goalWorthBoost_ = false;
    int circleTicks_ = 0;
    double circleTurn_ = 0;  // radians a tick
    std::vector<Obstacle> obstacles_;
    std::vector<FallingObstacle> fallingObstacles_;
    double borderRadius_ = 0, holeRadius_ = 0;  // distances from the centre between which it stays
};
}  // namespace arena
