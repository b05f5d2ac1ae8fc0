#include "src/parts/windows/WayOut.h"

#include "engine/base/Clock.h"
#include "engine/input/Touch.h"
#include "engine/scene/Stage.h"
#include "engine/widgets/Widgets.h"
#include "src/base/hub/MainScene.h"
#include "src/base/hub/TagMg.h"
#include "src/parts/windows/BaseGame.h"

namespace {
constexpr int kSettles = Clock::kTicksPerSecond / 2;
uint64_t settled = 0;  // the tick from which keys count

bool leadsOut(const Node& node) {
    if (node.tag() == WayOut::plainButton) return true;
    const auto* button = dynamic_cast<const Button*>(&node);
    return button && (button->picture().ends_with("/close") || button->picture().ends_with("/back"));
}
bool leadsOn(const Node& node) { return node.tag() == WayOut::goesOn; }

bool reachable(const Node& node) {
    const Vec2 middle = node.worldPoint({node.width() / 2, node.height() / 2});
    const Rect screen{0, 0, Stage::size().width, Stage::size().height};
    return screen.contains(middle) && Input::nodeAt(middle) == &node;
}

// The topmost.
void find(Node& node, bool (*leads)(const Node&), Node*& found) {
    if (!node.visible()) return;
    if (leads(node) && reachable(node) && !(found && drawnAbove(*found, node))) found = &node;
    for (const Ref<Node>& child : node.children()) find(*child, leads, found);
}

bool inHall() { return MainScene::status == MainScene::hall; }
}  // namespace

void WayOut::hear(int key, bool down) {
    if (key != keyBack && (inHall() || (key != keySpace && key != keyReturn))) return;
    if (down) look(key);
    else if (!inHall() && key == key_) take();
}

void WayOut::look(int key) {
    key_ = key;
    settled_ = settled;
    Node* found = nullptr;
    if (inHall() || Clock::ticks() >= settled) find(*MainScene::root(), key == keyBack ? leadsOut : leadsOn, found);
    button_ = Weak<Node>(found);
    const auto* hall = dynamic_cast<BaseGame*>(MainScene::panel());
    free_ = !found && hall && !hall->covered();
}

bool WayOut::take() {
    // Whoever closes a window is not asked by the same press whether to leave the game: no frame has shown the question.
    if (const auto asked = MainScene::root()->child(exitQuestion);
        asked && !(there(button_) && button_->isBelow(asked))) {
        asked->remove();
        settled = settled_;                                // else who goes on pressing would never get out
        Events::dispatch(TM::UPDATE_HIDEFEEDAD, "false");  // the advert that it covered
    }
    if (!there(button_)) return !free_;
    // What has come up while the key was held is not passed by. In the hall that is the phone's overlay, too.
    if (!inHall() && !reachable(*button_.get())) return true;
    Input::click(*button_.get());
    swapped();
    return true;
}

void WayOut::back() {
    *this = {};
    swapped();
}

void WayOut::swapped() { settled = Clock::ticks() + kSettles; }
