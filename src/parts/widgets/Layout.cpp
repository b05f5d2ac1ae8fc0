/*
 * Fits layouts made for a fixed design size to the real screen, lines up nodes, and calculates
 * angles and points. `Stage` supplies the screen's size and the margin beyond the design, from
 * which sizes and positions are derived. The functions work directly on the nodes they get and
 * keep nothing between calls, except `fitWindow`, which remembers the original height of a window
 * and which children are below its list.
 */
#include "src/parts/widgets/Layout.h"

#include <algorithm>

#include "engine/layout/Layouts.h"
#include "engine/scene/Stage.h"
#include "src/base/texts/Text.h"
#include "src/parts/widgets/PerNode.h"

namespace {
const Vec2 kDesignCentre{Stage::kDesignSize.width / 2, Stage::kDesignSize.height / 2};

void collect(Node* node, std::map<std::string, Node*>& found) {
    // `emplace` keeps an existing entry, and a node is entered before its children. So among equal
    // names, the first in depth-first order stays.
    found.emplace(node->name(), node);
    for (const Ref<Node>& child : node->children()) collect(child, found);
}

void centre(Node* node) {
    if (!node) return;
    node->setAnchor({0.5, 0.5});
    // The position is in the layout's own coordinates, so it is the design's centre, not the
    // screen's. `setScreen` places the layout itself at the screen's centre.
    node->setPosition(kDesignCentre);
}
}  // namespace

namespace AM {
CheckedPtr<Node> getNode(Node* node, std::string_view name) { return node ? node->find(name) : nullptr; }

std::map<std::string, Node*> getNodeDic(Node* node) {
    std::map<std::string, Node*> found;
    if (node) collect(node, found);
    return found;
}

Size getDisplaySize() { return Stage::size(); }
Vec2 getDisplayCenter() { return Stage::centre(); }
Size getGapSize() { return Stage::marginBeyondDesign(); }

void setScreen(Node* csb) {
    if (!csb) return;
    csb->setAnchor({0.5, 0.5});
    csb->setPosition(Stage::centre());
    for (const char* name : {"touch", "basebg"}) {
        auto background = csb->child(name);
        centre(background);
        if (background) background->setSize(Stage::size());
    }
    if (Node* background = csb->child("commonbg")) {
        centre(background);
        // Unlike the backgrounds above, this one is scaled and keeps its proportions: a height of
        // 640 on a screen of 720 gives the scale 1.125.
        if (background->height() > 0) background->setScale(Stage::size().height / background->height());
    }
}

Vec2 setSize(Node* node, int ptype, Vec2 offset) {
    if (!node) return {1, 1};
    const Size screen = Stage::size(), gap = Stage::marginBeyondDesign(), old = node->size();
    Size size = old;
    switch (ptype) {
        case 0:
            size = screen;
            break;
        case 1:
            size.width = screen.width + offset.x;
            break;
        case 2:
            size.height = screen.height;
            break;
        case 3:
            // The gap is that of one side, so a factor of 2 fills both: a width of 600 with a gap
            // of 50 becomes 700.
            size = {old.width + offset.x * gap.width, old.height + offset.y * gap.height};
            break;
        case 4:
            if (old.height > 0) size = {old.width * screen.height / old.height, screen.height};
            // The minimum can break the proportion: 200 x 200 on a screen of 1000 x 600 first
            // becomes 600 x 600, then 1000 x 600.
            size.width = std::max(size.width, screen.width);
            break;
        case 5:
            if (old.width > 0) size = {screen.width, old.height * screen.width / old.width};
            size.height = std::max(size.height, screen.height);
            break;
        default:
            break;
    }
    node->setSize(size);
    // A side that was 0 has no factor, so 1 is returned for it.
    return {old.width > 0 ? size.width / old.width : 1, old.height > 0 ? size.height / old.height : 1};
}

void setSizeRefresh(Node* node, int ptype, Vec2 offset) {
    if (!node) return;
    setSize(node, ptype, offset);
    Layouts::refresh(*node);
}

void setPos(Node* node, Vec2 gaps, Vec2 offset) {
    if (!node) return;
    const Size gap = Stage::marginBeyondDesign();
    node->setPosition(node->position() + Vec2{gaps.x * gap.width + offset.x, gaps.y * gap.height + offset.y});
}

void setCorner(Node* node, Vec2 at) {
    if (!node) return;
    const Rect box = node->box();
    // Moves by the distance from the present corner, so the node's anchor doesn't matter.
    node->setPosition(node->position() + at - Vec2{box.x, box.y});
}

void fitBg(Node* node) {
    if (!node || node->width() <= 0 || node->height() <= 0) return;
    // The larger factor covers both directions. 500 x 500 on a screen of 1000 x 600 needs 2 and
    // 1.2; with 1.2, strips at the sides would stay empty.
    node->setScale(std::max(Stage::size().width / node->width(), Stage::size().height / node->height()));
}

void setGlobalOrder(Node* node, int order) {
    if (!node) return;
    node->setGlobalOrder(order);
    for (const Ref<Node>& child : node->children()) setGlobalOrder(child, order);
}

// Works in two passes, because the row's whole length must be known before the node can grow and a
// centred row can begin.
void sortChildren(Node* node, RowPara para) {
    if (!node) return;
    std::vector<Node*> row;
    double length = 0;
    for (const Ref<Node>& child : node->children()) {
        if (!child->visible() || para.exceptNodes.contains(child->name())) continue;
        length += child->width() * child->scaleX() + (row.empty() ? 0 : para.gap);
        row.push_back(child);
    }
    // For a node 100 wide, a row of 120 and a padding of 20, the length and the node become 140
    // and the offset grows by 10. A centred row then reaches from 10 to 130.
    if (para.padding && length + *para.padding > node->width()) {
        length += *para.padding;
        para.offset += *para.padding / 2;
        node->setSize({length, node->height()});
    }
    double x = para.offset;
    if (para.anchor == 1) x += node->width() / 2 - length / 2;
    else if (para.anchor != 0) x = node->width() - para.offset;
    for (Node* child : row) {
        double width = child->width() * child->scaleX(), anchor = child->anchor().x;
        if (para.anchor == 2) {
            child->setX(x - width * anchor);
            x -= width + para.gap;
        } else {
            child->setX(x + width * anchor);
            x += width + para.gap;
        }
    }
}

void adaptiveLabel(const std::vector<Node*>& nodes, LabelPara para) {
    if (nodes.empty() || std::ranges::find(nodes, nullptr) != nodes.end()) return;  // the layout may lack a node
    double width = para.offset * double(nodes.size() - 1);
    for (Node* node : nodes) width += node->width();
    double edge = para.origin.value_or(-width / 2);
    if (para.fitParent) {
        constexpr double kMargins = 20;
        Node* parent = nodes.front()->parent();
        if (parent) parent->setSize({width + kMargins, parent->height()});
        // Without an `origin`, the edge was at -width / 2, so this makes it 10, half of the
        // margins. `relValue` isn't used in this case.
        edge += (width + kMargins) / 2;
    } else {
        edge += para.relValue;
    }
    for (Node* node : nodes) {
        node->setX(edge + node->anchor().x * node->width());
        edge += node->width() + para.offset;
    }
}

void adaptiveLabel2(const std::vector<Node*>& nodes, double relValue, double offset) {
    // Goes from the last node to the first. With widths of 30 and 50, an offset of 2 and
    // `relValue` 0, the last is placed at 0 and the first at -52.
    for (size_t i = nodes.size(); i-- > 0;) {
        nodes[i]->setX(relValue);
        relValue -= nodes[i]->width() + offset;
    }
}

double getLineSize(Vec2 from, Vec2 to) { return (to - from).length(); }

double getPointAngle(Vec2 from, Vec2 to) {
    double distance = getLineSize(from, to);
    if (distance == 0) return 0;
    // Rounding could push the quotient slightly beyond 1, where `acos` gives no number. The result
    // is 0 to 180, without the direction up or down.
    double angle = std::acos(std::clamp((to.x - from.x) / distance, -1.0, 1.0)) * 180 / kPi;
    // Y grows upwards, so a target above gets the negative angle: from (0, 0) to (0, 10) is -90.
    return from.y - to.y < 0 ? -angle : angle;
}

double getRAngle(double angle) {
    double rest = std::fmod(angle, 360);
    // `fmod` keeps the sign of the angle: -90 stays -90 and becomes 270 here, while 450 gives 90.
    return rest < 0 ? rest + 360 : rest;
}

void growCard(Node* card, double needed, double room) {
    if (!card || needed <= room) return;
    // Adds to the present height, so a second call with the same numbers makes the card grow
    // again.
    card->setSize({card->width(), card->height() + needed - room});
    Layouts::refresh(*card);
}

void fitWindow(Node* window, const Node* list, double filled) {
    constexpr double kLowest = 340;
    static PerNode<double> heights;  // of the windows, as in their layouts
    // Whether a child is below the list. It stays there, although the end of the list comes down to it.
    static PerNode<bool> below;
    if (!window || !list) return;
    double& fullHeight = heights.of(window);
    // 0 means that the window hasn't been measured. The first call must therefore come while the
    // window still has its layout's height.
    if (fullHeight == 0) {
        fullHeight = window->height();
        const double listBottom = window->localPoint(list->worldPoint({0, 0})).y;
        // The tolerance of 1 point keeps a child that ends level with the list from counting as
        // below it.
        for (const Ref<Node>& child : window->children()) below.of(child) = child->box().y < listBottom - 1;
    }
    // With a full height of 600 and a list of 300, 200 filled points leave 100 to spare. The upper
    // bound keeps the window at 340 or more, and a window that began lower isn't changed.
    const double spare = std::clamp(list->height() - filled, 0.0, std::max(0.0, fullHeight - kLowest));
    // Measured against the present height, so calls don't add up: at 500, if 250 points are now
    // filled, the target is 550 and the change +50.
    const double change = fullHeight - spare - window->height();
    if (change == 0) return;
    window->setSize({window->width(), window->height() + change});
    // Positions count from the lower edge. Children above must move by the change to keep their
    // distance from the top.
    for (const Ref<Node>& child : window->children())
        if (!below.of(child)) child->setY(child->y() + change);
}

Vec2 getPointMove(Vec2 from, double angle, double r, bool bRoundOff) {
    double radians = angle * kPi / 180;
    // Y is subtracted because -90 is up: from (0, 0) with r = 10, that angle gives (0, 10). This
    // matches `getPointAngle`.
    Vec2 to{from.x + r * std::cos(radians), from.y - r * std::sin(radians)};
    return bRoundOff ? Vec2{roundOff(to.x), roundOff(to.y)} : to;
}

bool coll_p_r(Vec2 pos, Vec2 centre, Size size) {
    return std::abs(pos.x - centre.x) <= size.width / 2 && std::abs(pos.y - centre.y) <= size.height / 2;
}
}  // namespace AM
