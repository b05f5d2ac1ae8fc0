#include "engine/scene/Stage.h"

#include "engine/draw/Canvas.h"
#include "engine/scene/Loop.h"

namespace {
constexpr double kDesignAspect = Stage::kDesign.width / Stage::kDesign.height;

Size frameSize{1334, 750}, visibleSize{1334, 750};
double scale = 1;  // pixels a point
Rect safe{0, 0, 1334, 750};
Ref<Node> current;
bool waiting = false;  // shown, but not entered yet
}  // namespace

void Stage::setFrame(int wide, int high) {
    frameSize = {double(std::max(1, wide)), double(std::max(1, high))};
    double aspect = frameSize.width / frameSize.height;
    visibleSize = aspect >= kDesignAspect ? Size{kDesign.height * aspect, kDesign.height}
                                          : Size{kDesign.width, kDesign.width / aspect};
    scale = frameSize.width / visibleSize.width;
    safe = {0, 0, visibleSize.width, visibleSize.height};
}

void Stage::fit(int wide, int high) {
    scale = std::min(std::max(1, wide) / visibleSize.width, std::max(1, high) / visibleSize.height);
    frameSize = {std::max(1.0, std::round(visibleSize.width * scale)),
                 std::max(1.0, std::round(visibleSize.height * scale))};
}

Size Stage::frame() { return frameSize; }
Size Stage::size() { return visibleSize; }
Size Stage::gap() {
    return {std::abs(visibleSize.width - kDesign.width) / 2, std::abs(visibleSize.height - kDesign.height) / 2};
}
double Stage::pixelsPerPoint() { return scale; }
Rect Stage::safeArea() { return safe; }
void Stage::setSafeArea(Rect area) { safe = area; }

Node* Stage::scene() { return current; }

void Stage::run(Ref<Node> scene) {
    bool first = !current;
    if (current && current != scene) {
        if (scene) Loop::keep(current);  // one of its own callbacks may be asking for the next scene
        current->markGone(true);
        current->exitTree();
        current->cleanTree();
    }
    current = std::move(scene);
    if (!current) return;
    current->markGone(false);
    if (first) waiting = true;
    if (!waiting) current->enterTree();
}

void Stage::enterWaiting() {
    if (!std::exchange(waiting, false) || !current) return;
    current->enterTree();
}

void Stage::draw(Canvas& canvas) {
    canvas.clear(visibleSize);
    if (!current) return;
    DrawState state;
    state.clip = {0, 0, visibleSize.width, visibleSize.height};
    current->visit(canvas, state);
}

void Stage::clear() {
    waiting = false;
    run(nullptr);
}
