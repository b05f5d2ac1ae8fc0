#pragma once
// The players' pictures on a screen: each comes by its own link.

#include "engine/widgets/Widgets.h"

struct Faces {
    int there = 0, missing = 0;  // a missing one is a grey head

    explicit Faces(const Node* top) {
        if (top) count(*top);
    }

private:
    void count(const Node& node) {
        if (!node.visible()) return;
        const auto* image = node.name() == "head_image_add" ? dynamic_cast<const Image*>(&node) : nullptr;
        if (image) ++(image->picture() == "hall/head_yuan" ? missing : there);
        for (const auto& child : node.children()) count(*child);
    }
};
