#include "src/parts/windows/WayOut.h"

#include "engine/input/Touch.h"
#include "engine/scene/Stage.h"
#include "engine/widgets/Widgets.h"
#include "src/base/hub/MainScene.h"
#include "src/base/hub/TagMg.h"
#include "src/parts/windows/BaseGame.h"

namespace {
bool leadsOut(const Node& node) {
    const auto* button = dynamic_cast<const Button*>(&node);
    return button && (button->tag() == WayOut::plainButton || button->picture().ends_with("/close") ||
                      button->picture().ends_with("/back"));
}

// The one that a finger could reach; of several, the topmost.
void findButton(Node& node, Node*& found) {
    if (!node.visible()) return;
    if (leadsOut(node)) {
        const Vec2 middle = node.worldPoint({node.width() / 2, node.height() / 2});
        const Rect screen{0, 0, Stage::size().width, Stage::size().height};
        if (screen.contains(middle) && Input::nodeAt(middle) == &node && !(found && drawnAbove(*found, node)))
            found = &node;
    }
    for (const Ref<Node>& child : node.children()) findButton(*child, found);
}
}  // namespace

void WayOut::look() {
    Node* found = nullptr;
    findButton(*MainScene::root(), found);
    button_ = Weak<Node>(found);
    const auto* hall = dynamic_cast<BaseGame*>(MainScene::panel());
    free_ = !found && hall && !hall->covered();
}

bool WayOut::take() {
    // Whoever closes a window is not asked by the same press whether to leave the game: no frame has shown the question.
    if (const auto asked = MainScene::root()->child(exitQuestion);
        asked && !(there(button_) && button_->isBelow(asked))) {
        asked->remove();
        Events::dispatch(TM::UPDATE_HIDEFEEDAD, "false");  // the advert that it covered
    }
    if (!there(button_)) return !free_;
    Input::click(*button_.get());
    return true;
}
