#pragma once
// What an extension keeps for a node that cannot know of it, as long as the node lives.

#include <unordered_map>

#include "engine/scene/Node.h"

template <class T>
class PerNode {
public:
    T* find(const Node* node) {
        auto found = all_.find(node);
        return found != all_.end() && found->second.node ? &found->second.value : nullptr;
    }
    T& of(Node* node) {  // made when first asked for
        if (T* known = find(node)) return *known;
        if (all_.size() >= cleanupSize_) {
            std::erase_if(all_, [](const auto& entry) { return !entry.second.node; });
            cleanupSize_ = 2 * all_.size() + kMinCleanupSize;
        }
        return (all_[node] = {Weak<Node>(node), T()}).value;
    }
    void forget(const Node* node) { all_.erase(node); }

private:
    static constexpr size_t kMinCleanupSize = 64;
    struct Entry {
        Weak<Node> node;
        T value;
    };
    std::unordered_map<const Node*, Entry> all_;
    size_t cleanupSize_ = kMinCleanupSize;  // so many, and those that have gone are swept out
};
