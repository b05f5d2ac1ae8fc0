/*
 * Places the visible children in lines from the top down, and can take the panel's own size from
 * them. `lines` groups the children, and `arrange` measures those lines and moves each child to
 * its place. `layoutTick` compares `signature` with the value that the last `arrange` stored, and
 * arranges again only if they differ.
 */
#include "engine/layout/Arranged.h"

#include <functional>

// Children that stand side by side. A row is one line; each line of a column has one child.
struct Arranged::Line {
    std::vector<Node*> nodes;
    Size size;
};

std::vector<Arranged::Line> Arranged::lines() const {
    std::vector<Line> lines;
    for (const Ref<Node>& child : children()) {
        if (!child->visible()) continue;
        Rect box = child->box();
        bool full = lines.empty() || flow_ == Flow::column;
        if (!full && flow_ == Flow::grid) {
            const Line& last = lines.back();
            // Without a fixed number of columns the width decides. With width 300 and gap 10, two
            // children of 100 take 210; a third would need 320, so it begins a new line. A child
            // wider than the panel still gets a line.
            full = columns_ > 0 ? int(last.nodes.size()) >= columns_ : last.size.width + gap_.x + box.width > width();
        }
        if (full) lines.emplace_back();
        Line& line = lines.back();
        line.size.width += box.width + (line.nodes.empty() ? 0 : gap_.x);
        line.size.height = std::max(line.size.height, box.height);
        line.nodes.push_back(child);
    }
    return lines;
}

void Arranged::arrange() {
    std::vector<Line> all = lines();
    Size content;
    for (const Line& line : all) {
        content.width = std::max(content.width, line.size.width);
        content.height += line.size.height + (&line == &all.front() ? 0 : gap_.y);
    }
    if (fitted_) setSize(content);

    // The y axis points up. With height 200, content 120 and a lean of 0.5, the first line begins
    // at 200 - 80 * 0.5 = 160, which leaves 40 above and below.
    double top = height() - (height() - content.height) * lean_.y;
    for (const Line& line : all) {
        double lineWidth =
            flow_ == Flow::grid ? content.width : line.size.width;  // the last line of a grid begins at the left
        double x = (width() - lineWidth) * lean_.x;
        for (Node* node : line.nodes) {
            Rect box = node->box();
            Vec2 corner{x, top - box.height - (line.size.height - box.height) * lean_.y};
            // Moves the node by the distance between its box's present corner and the wanted one,
            // so the anchor needn't be known here.
            node->setPosition(node->position() + corner - Vec2{box.x, box.y});
            x += box.width + gap_.x;
        }
        top -= line.size.height + gap_.y;
    }
    // Taken after `setSize`, because the signature includes the panel's own size.
    arranged_ = signature();
}

// The order of the children counts, but not their positions: a child that only moves causes no new
// arrangement.
size_t Arranged::signature() const {
    constexpr size_t kPrime = 1099511628211u;
    std::hash<double> number;
    size_t sum = number(width()) * kPrime + number(height());
    for (const Ref<Node>& child : children()) {
        if (!child->visible()) continue;
        sum = sum * kPrime + std::hash<const Node*>()(child);
        sum = (sum * kPrime + number(child->width())) * kPrime + number(child->height());
    }
    return sum;
}

void Arranged::layoutTick() {
    if (signature() != arranged_) arrange();
    wantsLayout();
}

void Arranged::copyLook(const Node& from, bool handlers) {
    Panel::copyLook(from, handlers);
    // The cast is unchecked, so `from` must be an Arranged.
    const auto& other = static_cast<const Arranged&>(from);
    flow_ = other.flow_, fitted_ = other.fitted_, columns_ = other.columns_, gap_ = other.gap_, lean_ = other.lean_;
}
