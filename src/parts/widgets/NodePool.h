#pragma once
// Nodes that are used again. A pool is a hidden node that holds them; a node's actions and its tick end when it goes in
// or out.

#include "engine/scene/Node.h"

namespace NodePool {
Node* create(Node* parent = nullptr);  // default: the root view
void put(Node* np, Node* node);        // from wherever it is
Node* get(Node* np, Node* parent);     // the one that came first; null when the pool is empty
inline size_t size(const Node* np) { return np ? np->children().size() : 0; }
void clear(Node* np);  // the pool goes, and all in it
}  // namespace NodePool
