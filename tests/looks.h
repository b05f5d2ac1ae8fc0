#pragma once
// What a player sees where there are no words.

#include <string>

#include "engine/widgets/Widgets.h"

// The pictures on show at and below a node, in their order; "grey" before one that is.
inline std::string looks(const Node* node, bool grey = false) {
    if (!node) return "nothing";
    if (!node->visible()) return "";
    grey |= node->grey();
    std::string all;
    if (auto* image = dynamic_cast<const Image*>(node); image && !image->picture().empty())
        all = (grey ? "grey " : "") + image->picture() + " ";
    for (const Ref<Node>& child : node->children()) all += looks(child.get(), grey);
    return all;
}
