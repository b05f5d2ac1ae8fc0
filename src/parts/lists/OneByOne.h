#pragma once
// Cells that appear one a tick, so that a long list never stalls a frame. Showing others ends what is still to come,
// and so does the end of the host.
//
//     cells_.show(node("list"), int(goods.size()), [this](int index) { addCell(index); });

#include <functional>

#include "engine/scene/Node.h"

class OneByOne {
public:
    // Empties the host first.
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
