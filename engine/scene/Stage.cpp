#include "engine/scene/Stage.h"

#include "engine/draw/Canvas.h"
#include "engine/scene/Loop.h"

namespace {
Ref<Node> current;
bool firstScenePending = false;  // there is a scene, but it hasn't entered yet
}  // namespace

Node* Stage::scene() { return current; }

void Stage::run(Ref<Node> scene) {
    bool first = !current;
    if (current && current != scene) {
        if (scene) Loop::freeLater(current);  // a callback of the old scene may be running now
        current->markRemoved(true);
        current->exitTree();
        current->cleanTree();
    }
    current = std::move(scene);
    if (!current) return;
    current->markRemoved(false);
    if (first) firstScenePending = true;
    if (!firstScenePending) current->enterTree();
}

void Stage::enterFirstScene() {
    if (!firstScenePending) return;
    firstScenePending = false;
    if (current) current->enterTree();
}

void Stage::draw(Canvas& canvas) {
    canvas.clear(size());
    if (!current) return;
    DrawState state;
    state.clip = {0, 0, size().width, size().height};
    current->visit(canvas, state);
}

void Stage::clear() {
    firstScenePending = false;
    run(nullptr);
}
