#pragma once
// Functions that the simple widgets share.

#include "engine/widgets/Widgets.h"

namespace WidgetParts {
inline FrameRef findFrame(const std::string& picture) { return picture.empty() ? nullptr : Pictures::find(picture); }

// Gives a widget the picture's size if it has no size yet.
inline void setDefaultSize(Node& node, const FrameRef& frame) {
    if (frame && node.size() == Size{}) node.setSize(frame->size);
}

// Returns the child of `copy` that corresponds to the child `part` of `original`.
inline Node* counterpart(const Node& original, const Node* part, const Node& copy) {
    for (size_t i = 0; i < original.children().size() && i < copy.children().size(); ++i) {
        if (original.children()[i] == part) return copy.children()[i];
    }
    return nullptr;
}

// Makes a widget draw in grey until the end of its `draw`. Its children are not affected. Used for disabled widgets.
void setGrey(Canvas& canvas);
}  // namespace WidgetParts
