#pragma once
// Keeps nodes that are not in use, to use them again. A pool is a hidden node. A node's actions and its `onTick`
// function end when it is put into a pool or taken out.

#include "engine/scene/Node.h"

namespace NodePool {
Node* create(Node* parent = nullptr);  // default parent: the root view
void put(Node* np, Node* node);        // moves a node into the pool `np`
Node* get(Node* np, Node* parent);     // moves the node that was put in first to `parent`; null if the pool is empty
inline size_t size(const Node* np) { return np ? np->children().size() : 0; }
void clear(Node* np);  // removes the pool and all nodes in it
}  // namespace NodePool
