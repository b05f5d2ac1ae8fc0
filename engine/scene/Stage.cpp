#include "engine/scene/Stage.h"

#include "engine/draw/Canvas.h"
#include "engine/scene/Loop.h"

namespace {
Ref<Node> current;
bool waiting = false;  // shown, but not entered yet
}  // namespace

Node* Stage::scene() { return current; }

void Stage::run(Ref<Node> scene) {
    bool first = !current;
    if (current && current != scene) {
        if (scene) Loop::freeLater(current);  // one of its own callbacks may be asking for the next scene
        current->markRemoved(true);
        current->exitTree();
        current->cleanTree();
    }
    current = std::move(scene);
    if (!current) return;
    current->markRemoved(false);
    if (first) waiting = true;
    if (!waiting) current->enterTree();
}

void Stage::enterWaiting() {
    if (!std::exchange(waiting, false) || !current) return;
    current->enterTree();
}

void Stage::draw(Canvas& canvas) {
    canvas.clear(size());
    if (!current) return;
    DrawState state;
    state.clip = {0, 0, size().width, size().height};
    current->visit(canvas, state);
}

void Stage::clear() {
    waiting = false;
    run(nullptr);
}
