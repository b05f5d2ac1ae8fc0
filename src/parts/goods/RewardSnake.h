#pragma once
// The player's snake dashes along a row of prizes and swallows them. Each prize is then a glass segment of its body. If
// there are several rows, it leaves the screen at the right and comes back from the left.

#include "engine/scene/Node.h"

class SnakeLine;

struct PrizeLine {
    Vec2 first;  // position of the first prize, in points of the parent
    int prizes = 1;
    // Distance between two prizes.
    double spacing = 200;
    double left = 0, right = 0;  // edges of the screen
    bool entersFromLeft = false, exitsRight = false;
};

class RewardSnake : public Node {
public:
    explicit RewardSnake(const PrizeLine& line);
    void swallow(int prize, double seconds);  // moves past a prize (counted from 0) within `seconds`

private:
    PrizeLine line_;
    double begin_, end_;  // x of both ends of the snake's line
    SnakeLine* snake_;
};

// The arrangement for one or two prizes: larger, further apart, and with the snake that brings them.
struct PrizeStage {
    static constexpr double size = 1.7, spacing = 300;
    static bool fits(size_t prizes) { return prizes <= 2; }
    static void addSnake(Node* stage, Vec2 middle, int prizes);  // behind the nodes of `stage`
};
