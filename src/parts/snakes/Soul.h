#pragma once
// The pet snake's measures by its level, and the snake that wanders in a window.

#include <optional>
#include <string>

#include "engine/base/Geometry.h"

class Node;

namespace AM {
enum class LengthUnit { words, codes };  // "米", as the pet's own screens say, or "M", as its rank board does
std::string getSoulSnakeShowLen(double centimetres, LengthUnit unit = LengthUnit::words);

int getSoulSnakeNodesBylv(int lv);
struct SoulScale {
    double window = 1, snake = 1;
};
SoulScale getSoulSnakeScale(int lv);
double getSoulSnakeMoveSpeed(int lv);

struct CirclePara {
    Node* parent = nullptr;
    int64_t skinID = 0;       // an unknown one: the default skin
    std::optional<Vec2> pos;  // default: the parent's middle
    int len = 100;            // nodes
    Size contentSize;         // the area in which it wanders
    double speed = 6;         // points in each fiftieth of a second
};
// Called again on the same parent, the snake changes its skin, length and area, and wanders on from where it is.
void showCircleSnake(const CirclePara& para);
Node* circleSnakeHead(Node* parent);  // of the one that wanders there; null while it has none
}  // namespace AM
