#pragma once
// What the simple widgets share.

#include "engine/widgets/Widgets.h"

namespace WidgetParts {
inline FrameRef frame(const std::string& picture) { return picture.empty() ? nullptr : Pictures::find(picture); }

// A widget that has no size yet takes its picture's.
inline void takeSize(Node& node, const FrameRef& frame) {
    if (frame && node.size() == Size{}) node.setSize(frame->size);
}

// In a copy, the child that stands where `part` stands in the original.
inline Node* twin(const Node& original, const Node* part, const Node& copy) {
    for (size_t i = 0; i < original.children().size() && i < copy.children().size(); ++i) {
        if (original.children()[i] == part) return copy.children()[i];
    }
    return nullptr;
}

// Disabled widgets are drawn grey. It does not reach their children.
void drawGrey(Canvas& canvas);
}  // namespace WidgetParts
