#pragma once
// Shows skins outside the arena: as a short snake whose body sways, with a pendant at its head.
//
//     AM::showSnake({.parent = node("skin"), .skinID = id, .scale = 1.6, .pendantID = PD::user.pendantID});

#include <cstdint>
#include <functional>
#include <optional>
#include <string>

#include "engine/base/Geometry.h"
#include "engine/base/Ref.h"
#include "engine/scene/CheckedPtr.h"

struct SkinClient;
class Node;

namespace FightTool {
// Segment 1 is the head; `bEnd` means the last one. An unknown skin looks like skin 1.
int getSkinBody(int64_t id, int index, bool bEnd);  // number of the segment's picture
// Returns the segment's picture, or "spine/..." if the skin has an animation for it.
std::string getSkinImg(int64_t id, int index, bool bEnd);
}  // namespace FightTool

namespace AM {
struct SnakePara {
    Node* parent = nullptr;  // its children are replaced
    int64_t skinID = 0;      // an unknown skin is shown as the default skin
    Vec2 pos;                // of the head
    // `countScale` only makes the snake longer.
    double scale = 1, countScale = 1.2, headScale = 1;
    int minBodyCount = 3;         // including the head
    bool stop = false;            // shows a still picture
    bool swingStateLoop = false;  // animated segments play another clip every two seconds
    int64_t pendantID = 0;        // 0: none
    double pendantScale = 1;
};
enum class Preview { none, still, animated };
Preview showSnake(const SnakePara& para);
// Returns the `pos` for `showSnake` with which the whole snake is centred.
Vec2 centredHeadOffset(int64_t skinID, double scale);

// Shows only the face, in the middle of `parent`, for small places. It takes up two thirds of `size`.
void showFace(Node* parent, int64_t skinID, double size);

// Changes the pendant of a snake that `showSnake` has added to `parent`; 0 removes it. `dir` is the direction in which
// the snake looks (directionOf), by default that of the player's own skin.
void showPendant(Node* parent, int64_t pendantID, std::optional<int> dir = {});
void hangPendant(Node* head, int64_t pendantID);  // adds a pendant to another snake's head, such as SnakeLine::head

const SkinClient* skinOrDefault(int64_t skinID);  // for an unknown id the default skin; null only if there is none
int directionOf(const SkinClient& skin);          // direction in which previews look: 90 down, 270 up
// Returns the rotation of a head that moves in the direction `heading`. Faces stay upright and only lean to that side.
double headRotation(const SkinClient& skin, double heading);

// Returns a segment as a picture or a running animation, depending on the skin. 1 is the head. If its picture is
// missing, the node is empty, never null.
Ref<Node> skinSegment(int64_t skinID, int index, bool isEnd = false);

// Shows progress as the game's own snake: its body follows a line from left to right, each bead larger than the one
// before, and its head is at the end. Returns the head.
struct ProgressSnakePara {
    CheckedPtr<Node> parent;               // its children are replaced
    std::function<double(double x)> line;  // returns the y for an x
    // X of the tail and of the head.
    double from = 0, to = 0;
    double bodyScale = 1, headScale = 1;  // scale of the body and of the head
};
Node* showProgressSnake(const ProgressSnakePara& para);
}  // namespace AM
