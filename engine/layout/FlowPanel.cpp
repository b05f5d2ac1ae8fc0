#include "engine/layout/FlowPanel.h"

#include <functional>

#include "engine/layout/LayoutData.h"

// Children that stand side by side. A row is one line; each line of a column has one child.
struct FlowPanel::Line {
    std::vector<Node*> nodes;
    Size size;
};

namespace {
// The room of a child counts the scale that its layout gives it, not what an animation makes of it.
Vec2 lastingScale(const Node& node) {
    const LayoutData* made = LayoutData::of(node);
    return made ? made->scale : Vec2{node.scaleX(), node.scaleY()};
}
Size roomOf(const Node& node) {
    Vec2 scale = lastingScale(node);
    return {node.width() * std::abs(scale.x), node.height() * std::abs(scale.y)};
}
void putInto(Node& node, Vec2 corner) {
    Vec2 scale = lastingScale(node), anchor = node.anchor();
    Size room = roomOf(node);
    double right = scale.x < 0 ? 1 - anchor.x : anchor.x, up = scale.y < 0 ? 1 - anchor.y : anchor.y;
    node.setPosition(corner + Vec2{right * room.width, up * room.height});
}
}  // namespace

std::vector<FlowPanel::Line> FlowPanel::lines() const {
    std::vector<Line> lines;
    for (const Ref<Node>& child : children()) {
        if (!child->visible()) continue;
        Size room = roomOf(*child);
        bool full = lines.empty() || flow_ == Flow::column;
        if (!full && flow_ == Flow::grid) {
            const Line& last = lines.back();
            full = columns_ > 0 ? int(last.nodes.size()) >= columns_ : last.size.width + gap_.x + room.width > width();
        }
        if (full) lines.emplace_back();
        Line& line = lines.back();
        line.size.width += room.width + (line.nodes.empty() ? 0 : gap_.x);
        line.size.height = std::max(line.size.height, room.height);
        line.nodes.push_back(child);
    }
    return lines;
}

void FlowPanel::arrange() {
    std::vector<Line> all = lines();
    Size content;
    for (const Line& line : all) {
        content.width = std::max(content.width, line.size.width);
        content.height += line.size.height + (&line == &all.front() ? 0 : gap_.y);
    }
    if (fitsContent_) setSize(content);

    double top = height() - (height() - content.height) * alignment_.y;
    for (const Line& line : all) {
        double lineWidth =
            flow_ == Flow::grid ? content.width : line.size.width;  // the last line of a grid begins at the left
        double x = (width() - lineWidth) * alignment_.x;
        for (Node* node : line.nodes) {
            Size room = roomOf(*node);
            Vec2 corner{x, top - room.height - (line.size.height - room.height) * alignment_.y};
            putInto(*node, corner);
            x += room.width + gap_.x;
        }
        top -= line.size.height + gap_.y;
    }
    arrangedSignature_ = signature();
}

size_t FlowPanel::signature() const {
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

void FlowPanel::layoutTick() {
    if (signature() != arrangedSignature_) arrange();
    requestLayout();
}

void FlowPanel::copyLook(const Node& from, bool handlers) {
    Panel::copyLook(from, handlers);
    const auto& other = static_cast<const FlowPanel&>(from);
    flow_ = other.flow_, fitsContent_ = other.fitsContent_, columns_ = other.columns_, gap_ = other.gap_,
    alignment_ = other.alignment_;
}
