#pragma once
// Measures of the pet snake by its level, and a snake that wanders in an area.

#include <optional>
#include <string>

#include "engine/base/Geometry.h"
#include "engine/scene/CheckedPtr.h"

class Node;

namespace AM {
enum class LengthUnit { words, codes };  // "米", as on the pet's own screens, or "M", as on its rank board
// Formats a length with the unit that fits.
std::string getSoulSnakeShowLen(double centimetres, LengthUnit unit = LengthUnit::words);

int getSoulSnakeNodesBylv(int lv);  // length in nodes; see CirclePara::len
// Scales of the planet on which the pet lives, and of the pet itself.
struct SoulScale {
    double planet = 1, snake = 1;
};
SoulScale getSoulSnakeScale(int lv);
double getSoulSnakeMoveSpeed(int lv);

struct CirclePara {
    Node* parent = nullptr;
    int64_t skinID = 0;       // an unknown skin is shown as the default skin
    std::optional<Vec2> pos;  // default: the parent's middle
    int len = 100;            // in nodes, which are one or more segments, depending on the skin
    Size contentSize;         // the area in which it wanders
    double speed = 6;         // in points per 1/50 s
};
// If a snake wanders on `parent` already, it takes over the new skin, length and area.
void showCircleSnake(const CirclePara& para);
Node* circleSnakeHead(CheckedPtr<Node> parent);  // null before the snake has a head
}  // namespace AM
