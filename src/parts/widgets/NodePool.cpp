/*
 * Uses the children of a hidden node as a queue: `put` moves nodes in, and `get` takes the one at
 * the front.
 */
#include "src/parts/widgets/NodePool.h"

#include "src/base/hub/MainScene.h"

namespace {
void transfer(Node* node, Node* to) {
    // Cleared before the move, so the function of the previous use doesn't run on under the new
    // parent.
    node->onTick({});
    node->reparent(to);
}
}  // namespace

namespace NodePool {
Node* create(Node* parent) {
    static int made = 0;
    if (!parent) parent = MainScene::root();
    if (!parent) return nullptr;
    Node* pool = parent->add<Node>();
    pool->setName("NodePool_" + std::to_string(++made));
    pool->setVisible(false);
    return pool;
}

void put(Node* np, Node* node) {
    if (np && node) transfer(node, np);
}

Node* get(Node* np, Node* parent) {
    // `size` is also 0 for a null pool.
    if (size(np) == 0 || !parent) return nullptr;
    Node* node = np->children().front();
    transfer(node, parent);
    return node;
}

void clear(Node* np) {
    if (np) np->remove();
}
}  // namespace NodePool
