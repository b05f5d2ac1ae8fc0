#pragma once
// Functions that find nodes, fit layouts to the screen and line up children, and some geometry.

#include <map>
#include <optional>
#include <set>
#include <string>

#include "engine/scene/Node.h"

namespace AM {
// As `Node::find`, but accepts a null node. Panels and cells have `node("...")`, which also reports a missing node.
CheckedPtr<Node> getNode(Node* node, std::string_view name);
template <class T>
CheckedPtr<T> getNode(Node* node, std::string_view name) {
    return dynamic_cast<T*>(getNode(node, name).get());
}
// The node and all below it, by name; of several with the same name, the first.
std::map<std::string, Node*> getNodeDic(Node* node);

void setScreen(Node* csb);  // centres the root of a loaded layout, and fits its background to the screen
// Resizes a node. 0: to the size of the screen. 1: to the screen's width and `offset.x` more. 2: to the screen's
// height. 3: larger by `offset` times the gap (getGapSize). 4 and 5: keeps its shape and grows to the height (4) or
// width (5) of the screen, but always covers the screen. Returns the factors by which it has grown.
Vec2 setSize(Node* node, int ptype = 0, Vec2 offset = {});
void setSizeRefresh(Node* node, int ptype = 0, Vec2 offset = {});  // also arranges its children again
// Moves a node by `gaps` times the gap (getGapSize), and by `offset`. On a screen larger than the design, (1, 1) keeps
// it at the upper right corner, (-1, -1) at the lower left.
void setPos(Node* node, Vec2 gaps, Vec2 offset = {});
void setCorner(Node* node, Vec2 at);         // moves the node's lower left corner there, whatever its anchor
void fitBg(Node* node);                      // scales the node to cover the screen
void setGlobalOrder(Node* node, int order);  // also for all nodes below it; see Node::setGlobalOrder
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

// Lines up labels and icons whose widths change, `offset` apart. The row is centred on `relValue`, or begins at
// `origin`. With `fitParent`, it is centred in the parent instead, whose width becomes that of the row plus 20 points.
struct LabelPara {
    double relValue = 0, offset = 2;
    std::optional<double> origin;
    bool fitParent = false;
};
void adaptiveLabel(const std::vector<Node*>& nodes, LabelPara para = {});
// Lines up nodes from right to left, beginning at `relValue`. They must be anchored at their right edge.
void adaptiveLabel2(const std::vector<Node*>& nodes, double relValue = 0, double offset = 2);

// Makes a card higher if its text needs more height than there is `room` for it.
void growCard(Node* card, double needed, double room);

// Makes a window as low as the rows of its list allow, which need `filled` points. Everything above the lower end of
// the list moves down with the upper edge. Call it again when the number of rows changes.
void fitWindow(Node* window, const Node* list, double filled);

// Angles are clockwise, in degrees. 0 is to the right, -90 is up.
double getLineSize(Vec2 from, Vec2 to);
double getPointAngle(Vec2 from, Vec2 to);  // -180 to 180; 0 if the points are equal
double getRAngle(double angle);            // the same angle, from 0 to below 360
// Returns the point at the distance `r` from `from`.
Vec2 getPointMove(Vec2 from, double angle, double r, bool bRoundOff = false);
bool coll_p_r(Vec2 pos, Vec2 centre, Size size);  // whether the point is in the rectangle, edges included
}  // namespace AM
