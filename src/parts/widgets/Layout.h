#pragma once
// Finding nodes, fitting layouts to the screen, lining up children, and small geometry.

#include <map>
#include <optional>
#include <set>
#include <string>

#include "engine/scene/Node.h"

namespace AM {
// As `find` of a node, but asks none of nothing. Panels and cells have `node("...")`, which also
// reports what is missing.
CheckedPtr<Node> getNode(Node* node, std::string_view name);
template <class T>
CheckedPtr<T> getNode(Node* node, std::string_view name) {
    return dynamic_cast<T*>(getNode(node, name).get());
}
std::map<std::string, Node*> getNodeDic(Node* node);

void setScreen(Node* csb);  // the root of a loaded layout, centred on the screen
// 0: as large as the screen. 1: as wide, and `offset.x` more. 2: as high. 3: larger by so many gaps (getGapSize). 4 and
// 5: grows in its own shape until it is as high (4) or as wide (5) as the screen, and covers it. Gives the factors by
// which it grew.
Vec2 setSize(Node* node, int ptype = 0, Vec2 offset = {});
void setSizeRefresh(Node* node, int ptype = 0, Vec2 offset = {});  // and what it holds finds its place again
// Moves it on by so many gaps and by `offset`: (1, 1) keeps it at the right and upper edge of a larger screen, (-1, -1)
// at the left and lower one.
void setPos(Node* node, Vec2 gaps, Vec2 offset = {});
void setCorner(Node* node, Vec2 at);         // its lower left corner stands there, whatever its anchor
void fitBg(Node* node);                      // covers the screen
void setGlobalOrder(Node* node, int order);  // of every node below it, too: above all else on the screen
Size getDisplaySize();
Vec2 getDisplayCenter();
Size getGapSize();  // by how much the screen is larger than the design, on each side

struct RowPara {
    double gap = 0, offset = 0;
    int anchor = 1;  // 0 left, 1 centre, 2 right
    std::optional<double> padding;
    std::set<std::string> exceptNodes;
};
void sortChildren(Node* node, RowPara para = {});

// Labels and icons of changing widths in a row, `offset` apart: centred on `relValue` (or from `origin` on), or, with
// `fitParent`, in their parent, which is made as wide as the row and 20 points more.
struct LabelPara {
    double relValue = 0, offset = 2;
    std::optional<double> origin;
    bool fitParent = false;
};
void adaptiveLabel(const std::vector<Node*>& nodes, LabelPara para = {});
// From right to left, ending at `relValue`; the nodes are anchored at their right edge.
void adaptiveLabel2(const std::vector<Node*>& nodes, double relValue = 0, double offset = 2);

// A card becomes higher when its text needs more than the room it has there.
void growCard(Node* card, double needed, double room);

// A window is as low as its list allows, whose rows take `filled` points: what lies above the list's end moves along.
// May be asked again, when there are more rows or fewer.
void fitWindow(Node* window, const Node* list, double filled);

// Angles count clockwise in degrees; straight up is -90.
double getLineSize(Vec2 from, Vec2 to);
double getPointAngle(Vec2 from, Vec2 to);  // -180 to 180; 0 for equal points
double getRAngle(double angle);            // brought into 0 up to 360
Vec2 getPointMove(Vec2 from, double angle, double r, bool bRoundOff = false);
bool coll_p_r(Vec2 pos, Vec2 centre, Size size);  // edges included
}  // namespace AM
