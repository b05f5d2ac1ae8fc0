#pragma once
// Stores a value for each node that has one, until the node is gone.

#include <unordered_map>

#include "engine/scene/Node.h"

template <class T>
class PerNode {
public:
    T* find(const Node* node) {
        auto found = entries_.find(node);
        return found != entries_.end() && found->second.node ? &found->second.value : nullptr;
    }
    T& of(Node* node) {  // created at the first call
        if (T* value = find(node)) return *value;
        if (entries_.size() >= cleanupSize_) {
            std::erase_if(entries_, [](const auto& entry) { return !entry.second.node; });
            cleanupSize_ = 2 * entries_.size() + kMinCleanupSize;
        }
        return (entries_[node] = {Weak<Node>(node), T()}).value;
    }
    void forget(const Node* node) { entries_.erase(node); }

private:
    static constexpr size_t kMinCleanupSize = 64;
    struct Entry {
        Weak<Node> node;
        T value;
    };
    std::unordered_map<const Node*, Entry> entries_;
    size_t cleanupSize_ = kMinCleanupSize;  // at this number of entries, those of nodes that are gone are removed
};
