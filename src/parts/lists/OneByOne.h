#pragma once
// Adds one cell per tick to a node, so that a long list never delays a frame. It stops when other cells are shown, or
// when the node is removed.
//
//     cells_.show(node("list"), int(goods.size()), [this](int index) { addCell(index); });

#include <functional>

#include "engine/scene/Node.h"

class OneByOne {
public:
    // Removes the host's children first.
    void show(Node* host, int count, std::function<void(int index)> add) {
        if (isValid(host_)) host_->cancel(timer_);
        host_ = host;
        if (!host) return;
        host->removeChildren();
        if (count <= 0) return;
        timer_ = host->every(0, [this, host, count, add = std::move(add), next = 0](double) mutable {
            const int index = next++;
            if (next >= count) host->cancel(timer_);
            add(index);
        });
    }

private:
    Weak<Node> host_;
    int timer_ = 0;
};
