#pragma once
// The pet snake's measures, and the snake that circles in a window.

#include <optional>
#include <string>

#include "engine/base/Geometry.h"

class Node;

namespace AM {
std::string getSoulSnakeShowLen(double length, int returnType = 0);
int getSoulSnakeNodesBylv(int lv);
struct SoulScale {
    double window = 1, snake = 1;
};
SoulScale getSoulSnakeScale(int level);
double getSoulSnakeMoveSpeed(int lv);

struct CirclePara {
    Node* parent = nullptr;
    int64_t skinID = 0;
    std::optional<Vec2> pos;  // default: the parent's middle
    int len = 100;            // nodes
    Size contentSize;
    double speed = 6;
};
void showCircleSnake(CirclePara para);
}  // namespace AM
