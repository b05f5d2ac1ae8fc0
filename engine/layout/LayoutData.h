#pragma once
// Data that a layout stores with a node: the position and size that depend on its parent, and its original scale.

#include <optional>

#include "engine/layout/Measure.h"
#include "engine/scene/Node.h"

struct LayoutData : RefCounted {
    std::optional<Place> at, size;  // only set if they depend on the parent
    Vec2 scale{1, 1};

    static const LayoutData* of(const Node& node) { return static_cast<const LayoutData*>(node.layoutData().get()); }
};

// Sets the size of a node. For a text, this is the box in which its lines break. A picture with only a width or a
// height keeps its proportions.
void resize(Node& node, Size size);
