#pragma once
// The AI of one computer snake. It sees what a player would see around its head, decides a few times a second,
// and has a temper: the timid keeps its distance and runs, the greedy follows food into danger, the hunter
// crosses in front of others.

#include "match/World.h"

namespace arena {
enum class Temper : uint8_t { timid, greedy, hunter };

class SnakeAi {
public:
    SnakeAi(Temper temper, uint64_t seed);

    void steer(const World& world, Snake& self);
    void hunt(int prey, double seconds);
    void startCircle(const Snake& self, bool left);  // once, so that it touches its own end
    int prey() const { return prey_; }               // whom it hunts; kNobody: nobody
    Temper temper() const { return temper_; }

private:
    struct Obstacle {
        Vec2 at;
        double radius;
    };
    struct Falling {
        Vec2 at;
        double radius, secondsLeft;  // seconds
    };
    bool continueCircle(const World& world, Snake& self);
    void look(const World& world, const Snake& self);
    double danger(const Snake& self, double heading) const;
    Vec2 goal(const World& world, const Snake& self);
    std::optional<Vec2> bestFood(const World& world, const Snake& self) const;
    Vec2 interceptPoint(const Snake& self, const Snake& prey) const;

    Temper temper_;
    Chance chance_;
    int pause_;      // ticks until it decides again
    double stroll_;  // where it goes when nothing calls
    int prey_ = kNobody;
    int huntTicks_ = 0;
    bool hurry_ = false;  // the goal is worth a boost
    int circleTicks_ = 0;
    double bend_ = 0;  // of the circle, each tick
    std::vector<Obstacle> obstacles_;
    std::vector<Falling> falling_;
    double border_ = 0, hole_ = 0;
};
}  // namespace arena
