#pragma once
// The player's snake dashes along a line of prizes and swallows them: each is a glass segment of its body then. With
// several lines it leaves at the right and comes in at the left again.

#include "engine/scene/Node.h"

class SnakeLine;

struct PrizeLine {
    Vec2 first;  // of the prizes, in points of the parent
    int prizes = 1;
    double pitch = 200;
    double left = 0, right = 0;  // the screen's edges
    bool entersFromLeft = false, exitsRight = false;
};

class RewardSnake : public Node {
public:
    explicit RewardSnake(const PrizeLine& line);
    void swallow(int prize, double seconds);  // counted from 0; it comes past it in so long

private:
    PrizeLine line_;
    double begin_, end_;  // of its way, across
    SnakeLine* snake_;
};

// One or two prizes have a stage to themselves: they stand there so large, and so far apart, and the snake brings them.
struct PrizeStage {
    static constexpr double size = 1.7, pitch = 300;
    static bool fits(size_t prizes) { return prizes <= 2; }
    static void addSnake(Node* stage, Vec2 middle, int prizes);  // behind what stands there
};
