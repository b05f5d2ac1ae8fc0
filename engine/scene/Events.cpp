/*
 * Keeps the listeners of nodes and calls them for each event sent. `byKey` owns the listeners and
 * is where `send` looks them up; `byHandle` and the list in the node's runtime find them for
 * removal. `listen` and `removeListener` must keep all three in agreement. `send` works on its own
 * sorted list of receivers, so that handlers can change the listeners meanwhile.
 */
#include "engine/scene/Events.h"

#include <algorithm>
#include <unordered_map>
#include <vector>

#include "engine/base/Guard.h"
#include "engine/scene/Node.h"
#include "engine/scene/NodeRuntime.h"

namespace {
struct Listener : RefCounted {
    int handle = 0;
    Node* node = nullptr;
    std::string key;
    Events::Handler handler;
    bool removed = false;
};
std::unordered_map<std::string, std::vector<Ref<Listener>>> byKey;
std::unordered_map<int, Listener*> byHandle;
int lastHandle = 0;
}  // namespace

namespace Events {
int listen(Node* node, const std::string& key, Handler handler) {
    if (!node || key.empty()) return 0;
    auto listener = make<Listener>();
    listener->handle = ++lastHandle;
    listener->node = node;
    listener->key = key;
    listener->handler = std::move(handler);
    byHandle[listener->handle] = listener;
    byKey[key].push_back(listener);
    node->needRuntime().eventListeners.push_back(listener->handle);
    return listener->handle;
}

void removeListener(int handle) {
    auto found = byHandle.find(handle);
    if (found == byHandle.end()) return;
    // `byHandle` doesn't own the listener, and erasing it from `byKey` below may release the last
    // other reference.
    Ref<Listener> listener(found->second);
    listener->removed = true;
    byHandle.erase(found);
    std::erase(listener->node->runtime()->eventListeners, handle);
    auto list = byKey.find(listener->key);
    std::erase(list->second, listener);
    if (list->second.empty()) byKey.erase(list);
}

void removeListeners(Node& node) {
    while (!node.runtime()->eventListeners.empty()) removeListener(node.runtime()->eventListeners.back());
}

void send(Event event) {
    auto found = byKey.find(event.key);
    if (found == byKey.end()) return;
    std::vector<Ref<Listener>> receivers;
    for (const Ref<Listener>& listener : found->second) {
        if (listener->node->isInScene()) receivers.push_back(listener);
    }
    // The stable sort keeps listeners of the same node in the order in which they were added.
    std::stable_sort(receivers.begin(), receivers.end(),
                     [](const Ref<Listener>& a, const Ref<Listener>& b) { return isDrawnAbove(*a->node, *b->node); });
    for (const Ref<Listener>& listener : receivers) {
        // An earlier handler may have changed things since the list was made. `removed` is tested
        // first, because the node of a removed listener may be gone.
        if (listener->removed || !listener->node->isInScene() || !listener->handler) continue;
        Ref<Node> keepAlive(listener->node);
        guarded("event", [&] { listener->handler(event); });
    }
}

void reset() {
    while (!byHandle.empty()) removeListener(byHandle.begin()->first);
}
}  // namespace Events
