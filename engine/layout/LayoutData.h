#pragma once
// What a layout keeps with the nodes it made: measures that follow the parent, and the scale it was given.

#include <optional>

#include "engine/layout/Measure.h"
#include "engine/scene/Node.h"

struct LayoutData : RefCounted {
    std::optional<Place> at, size;  // only where they follow the parent
    Vec2 scale{1, 1};

    static const LayoutData* of(const Node& node) { return static_cast<const LayoutData*>(node.layoutData().get()); }
};

// A text writes into a box, everything else simply has its size.
void resize(Node& node, Size size);
