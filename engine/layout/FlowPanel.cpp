#include "engine/layout/FlowPanel.h"

#include <functional>

#include "engine/layout/LayoutData.h"

// Children that are side by side. A row has only one line. Each line of a column has one child.
struct FlowPanel::Line {
    std::vector<Node*> nodes;
    Size size;
};

namespace {
// A child takes the space that it has at the scale from its layout. An animation may change its current scale.
Vec2 layoutScale(const Node& node) {
    const LayoutData* data = LayoutData::of(node);
    return data ? data->scale : Vec2{node.scaleX(), node.scaleY()};
}
Size spaceFor(const Node& node) {
    Vec2 scale = layoutScale(node);
    return {node.width() * std::abs(scale.x), node.height() * std::abs(scale.y)};
}
void placeAt(Node& node, Vec2 corner) {
    Vec2 scale = layoutScale(node), anchor = node.anchor();
    Size space = spaceFor(node);
    double anchorX = scale.x < 0 ? 1 - anchor.x : anchor.x, anchorY = scale.y < 0 ? 1 - anchor.y : anchor.y;
    node.setPosition(corner + Vec2{anchorX * space.width, anchorY * space.height});
}
}  // namespace

std::vector<FlowPanel::Line> FlowPanel::lines() const {
    std::vector<Line> lines;
    for (const Ref<Node>& child : children()) {
        if (!child->visible()) continue;
        Size space = spaceFor(*child);
        bool full = lines.empty() || flow_ == Flow::column;
        if (!full && flow_ == Flow::grid) {
            const Line& last = lines.back();
            full = columns_ > 0 ? int(last.nodes.size()) >= columns_ : last.size.width + gap_.x + space.width > width();
        }
        if (full) lines.emplace_back();
        Line& line = lines.back();
        line.size.width += space.width + (line.nodes.empty() ? 0 : gap_.x);
        line.size.height = std::max(line.size.height, space.height);
        line.nodes.push_back(child);
    }
    return lines;
}

void FlowPanel::arrange() {
    std::vector<Line> allLines = lines();
    Size content;
    for (const Line& line : allLines) {
        content.width = std::max(content.width, line.size.width);
        content.height += line.size.height + (&line == &allLines.front() ? 0 : gap_.y);
    }
    if (fitsContent_) setSize(content);

    double top = height() - (height() - content.height) * alignment_.y;
    for (const Line& line : allLines) {
        // All lines of a grid have the same width, so its last one begins at the left.
        double lineWidth = flow_ == Flow::grid ? content.width : line.size.width;
        double x = (width() - lineWidth) * alignment_.x;
        for (Node* node : line.nodes) {
            Size space = spaceFor(*node);
            Vec2 corner{x, top - space.height - (line.size.height - space.height) * alignment_.y};
            placeAt(*node, corner);
            x += space.width + gap_.x;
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
    flow_ = other.flow_;
    fitsContent_ = other.fitsContent_;
    columns_ = other.columns_;
    gap_ = other.gap_;
    alignment_ = other.alignment_;
}
