#pragma once
// Skins outside the arena: a short live snake whose body sways, with the player's pendant at its head.
//
//     AM::showSnake({.parent = node("skin"), .skinID = id, .scale = 1.6, .pendantID = PD::user.pendantID});

#include <cstdint>
#include <functional>
#include <optional>
#include <string>

#include "engine/base/Geometry.h"
#include "engine/base/Ref.h"

struct SkinClient;
class Node;

namespace FightTool {
// Segment 1 is the head; `bEnd`: it is the last one. An unknown skin looks like skin 1.
int getSkinBody(int64_t id, int index, bool bEnd);  // the number of the picture
// The segment's picture, or its animation ("spine/...") where the skin has one.
std::string getSkinImg(int64_t id, int index, bool bEnd);
}  // namespace FightTool

namespace AM {
struct SnakePara {
    Node* parent = nullptr;  // what it held before goes
    int64_t skinID = 0;      // an unknown one: the default skin
    Vec2 pos;                // of the head
    double scale = 1, countScale = 1.2, headScale = 1;
    int minBodyCount = 3;         // with the head
    bool stop = false;            // a still picture
    bool swingStateLoop = false;  // animated segments change their clip every two seconds
    int64_t pendantID = 0;        // 0: none
    double pendantScale = 1;
};
enum class Preview { none, still, animated };
Preview showSnake(const SnakePara& para);
Vec2 centredHeadOffset(int64_t skinID,
                       double scale);  // its head's `pos` where the whole snake shall stand in the middle

// Its head alone, in the middle of `parent`: where there is no room for more. The face is two thirds of `size`.
void showFace(Node* parent, int64_t skinID, double size);

// Changes the pendant of a preview that stands on `parent`; 0 takes it off. `dir`: where the snake looks, if it wears
// another skin than the player.
void showPendant(Node* parent, int64_t pendantID, std::optional<int> dir = {});
void hangPendant(Node* head, int64_t pendantID);  // on a snake that is laid out otherwise

const SkinClient* skinOrDefault(int64_t skinID);  // the default skin for an unknown one; null only without any
int directionOf(const SkinClient& skin);          // where its previews look: 90 down, 270 up
// The rotation of a head that goes there: a face stays a face, and only leans that way.
double headRotation(const SkinClient& skin, double heading);

// One segment as a picture or a running animation, whatever the skin has; 1 is the head. Never null: where art is
// missing, it is empty.
Ref<Node> skinSegment(int64_t skinID, int index, bool isEnd = false);

// The game's own snake, which has come so far: its body along a line from left to right, fatter from bead to bead, and
// its head where the line ends. Gives the head.
struct CrawlPara {
    Node* parent = nullptr;  // what it held before goes
    std::function<double(double x)> line;
    double from = 0, to = 0;
    double size = 1, head = 1;  // scales
};
Node* showCrawl(const CrawlPara& para);
}  // namespace AM
