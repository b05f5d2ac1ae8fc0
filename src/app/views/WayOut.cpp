/*
 * Answers the back key in two steps. look() runs at key down and remembers the topmost reachable X
 * and whether the hall lay uncovered; take() runs later and acts on that memory, not on what the
 * screen shows by then.
 */
#include "src/app/views/WayOut.h"

#include "engine/input/Touch.h"
#include "engine/scene/Stage.h"
#include "engine/widgets/Widgets.h"
#include "src/app/PanelTools/BaseGame.h"
#include "src/app/views/MainScene.h"

namespace {
bool isX(const Node& node) {
    const auto* button = dynamic_cast<const Button*>(&node);
    return button && (button->picture().ends_with("/close") || button->picture().ends_with("/back"));
}

// The one that a finger could reach; of several, the topmost.
void findX(Node& node, Node*& found) {
    if (!node.visible()) return;
    if (isX(node)) {
        const Vec2 middle = node.worldPoint({node.width() / 2, node.height() / 2});
        const Rect screen{0, 0, Stage::size().width, Stage::size().height};
        if (screen.contains(middle) && Input::nodeAt(middle) == &node && !(found && drawnAbove(*found, node)))
            found = &node;
    }
    for (const Ref<Node>& child : node.children()) findX(*child, found);
}

bool isExitQuestion(const Node* node) {
    while (node && node->tag() != WayOut::exitQuestion) node = node->parent();
    // The climb ends at null when no ancestor carries the tag, which converts to false.
    return node;
}
}  // namespace

void WayOut::look() {
    Node* found = nullptr;
    findX(*MainScene::root(), found);
    // Held weakly, as the X may be destroyed between the two steps.
    x_ = Weak<Node>(found);
    const auto* hall = dynamic_cast<BaseGame*>(MainScene::panel());
    free_ = !found && hall && !hall->covered();
}

bool WayOut::take() {
    // With the X gone, the press still counts as used, unless the hall was free at key down.
    if (!there(x_)) return !free_;
    Input::click(*x_.get());
    // Whoever closes a window is not asked by the same press whether to leave the game.
    for (const Ref<Node>& window : MainScene::root()->children())
        if (auto x = window->find("btn_close"); isExitQuestion(window) && x.get() != x_.get()) Input::click(*x);
    return true;
}
