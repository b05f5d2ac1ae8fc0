#pragma once
// What a layout keeps with the nodes it made: measures that follow the parent, the scale it was given, and the sprite
// sheets, which stay loaded while any of these nodes lives.

#include <optional>

#include "engine/layout/Measure.h"
#include "engine/scene/Node.h"

struct Made : Counted {
    std::optional<Place> at, size;  // only where they follow the parent
    Vec2 scale{1, 1};
    Ref<Counted> sheets;

    static const Made* of(const Node& node) { return static_cast<const Made*>(node.made().get()); }
};

// A text writes into a box, everything else simply has its size.
void resize(Node& node, Size size);
