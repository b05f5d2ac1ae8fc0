#pragma once
// Functions that find nodes, fit layouts to the screen and line up children, and some geometry.

#include <map>
#include <optional>
#include <set>
#include <string>

#include "engine/scene/Node.h"

namespace AM {
// As `Node::find`, but accepts null. Panels and cells have `node("...")`, which also reports missing nodes.
CheckedPtr<Node> getNode(Node* node, std::string_view name);
template <class T>
CheckedPtr<T> getNode(Node* node, std::string_view name) {
    return dynamic_cast<T*>(getNode(node, name).get());
}
// Returns `node` and all nodes below it by name. If several have the same name, the first one counts.
std::map<std::string, Node*> getNodeDic(Node* node);

void setScreen(Node* csb);  // centres the root of a loaded layout, and fits its background to the screen
// Resizes a node. 0: to the size of the screen. 1: to its width, plus `offset.x`. 2: to its height. 3: by `offset`
// times the gap (getGapSize). 4, 5: in proportion, to the screen's height (4) or width (5), but at least to the size of
// the screen. Returns the factors.
Vec2 setSize(Node* node, int ptype = 0, Vec2 offset = {});
void setSizeRefresh(Node* node, int ptype = 0, Vec2 offset = {});  // also arranges its children
// Moves a node by `gaps` times the gap, and by `offset`. On a large screen, (1, 1) keeps it at the upper right corner,
// (-1, -1) at the lower left.
void setPos(Node* node, Vec2 gaps, Vec2 offset = {});
void setCorner(Node* node, Vec2 at);         // moves its lower left corner there
void fitBg(Node* node);                      // scales it to cover the screen
void setGlobalOrder(Node* node, int order);  // also for all nodes below it
Size getDisplaySize();
Vec2 getDisplayCenter();
Size getGapSize();  // how much larger than the design the screen is, on each side

struct RowPara {
    double gap = 0, offset = 0;
    int anchor = 1;  // 0: left, 1: centre, 2: right, where the first child is the rightmost
    // If the row and so much space don't fit into the node, the node grows.
    std::optional<double> padding;
    std::set<std::string> exceptNodes;  // names of children to leave out
};
// Lines up the visible children of a node.
void sortChildren(Node* node, RowPara para = {});

// Lines up nodes, `offset` apart, centred on `relValue` or beginning at `origin`. With `fitParent`, the parent becomes
// 20 points wider than the row, which is centred in it.
struct LabelPara {
    double relValue = 0, offset = 2;
    std::optional<double> origin;
    bool fitParent = false;
};
void adaptiveLabel(const std::vector<Node*>& nodes, LabelPara para = {});
// Lines up nodes so that the last one ends at `relValue`. They must be anchored at their right edge.
void adaptiveLabel2(const std::vector<Node*>& nodes, double relValue = 0, double offset = 2);

// Makes a card higher if its text needs more than the `room` for it.
void growCard(Node* card, double needed, double room);

// Makes a window lower if the rows of its list need only `filled` points. What is above the lower end of the list moves
// down. Call it again when the number of rows changes.
void fitWindow(Node* window, const Node* list, double filled);

// Angles are clockwise, in degrees. 0 is to the right, -90 is up.
double getLineSize(Vec2 from, Vec2 to);
double getPointAngle(Vec2 from, Vec2 to);  // -180 to 180; 0 if the points are equal
double getRAngle(double angle);            // the same angle, from 0 to below 360
// Returns the point at the distance `r` from `from`.
Vec2 getPointMove(Vec2 from, double angle, double r, bool bRoundOff = false);
bool coll_p_r(Vec2 pos, Vec2 centre, Size size);  // in the rectangle, edges included
}  // namespace AM
