#include "src/parts/windows/KeyNavigation.h"

#include "engine/base/Clock.h"
#include "engine/input/Touch.h"
#include "engine/scene/Stage.h"
#include "engine/widgets/Widgets.h"
#include "src/base/hub/MainScene.h"
#include "src/base/hub/TagMg.h"
#include "src/parts/windows/BaseGame.h"

namespace {
constexpr int kIgnoreTicks = Clock::kTicksPerSecond / 2;
uint64_t keysIgnoredUntil = 0;  // the tick from which keys count

bool isExitButton(const Node& node) {
    if (node.tag() == KeyNavigation::dismissButton) return true;
    const auto* button = dynamic_cast<const Button*>(&node);
    return button && (button->picture().ends_with("/close") || button->picture().ends_with("/back"));
}
bool isContinueButton(const Node& node) { return node.tag() == KeyNavigation::continueButton; }

bool reachable(const Node& node) {
    const Vec2 middle = node.worldPoint({node.width() / 2, node.height() / 2});
    const Rect screen{0, 0, Stage::size().width, Stage::size().height};
    return screen.contains(middle) && Input::nodeAt(middle) == &node;
}

// The topmost.
void find(Node& node, bool (*leads)(const Node&), Node*& found) {
    if (!node.visible()) return;
    if (leads(node) && reachable(node) && !(found && isDrawnAbove(*found, node))) found = &node;
    for (const Ref<Node>& child : node.children()) find(*child, leads, found);
}

bool inHall() { return MainScene::status == MainScene::hall; }
}  // namespace

void KeyNavigation::handleKey(int key, bool down) {
    if (key != keyBack && (inHall() || (key != keySpace && key != keyReturn))) return;
    if (down) findButton(key);
    else if (!inHall() && key == key_) tapFoundButton();
}

void KeyNavigation::findButton(int key) {
    key_ = key;
    savedIgnoredUntil_ = keysIgnoredUntil;
    Node* found = nullptr;
    if (inHall() || Clock::ticks() >= keysIgnoredUntil)
        find(*MainScene::root(), key == keyBack ? isExitButton : isContinueButton, found);
    button_ = Weak<Node>(found);
    const auto* hall = dynamic_cast<BaseGame*>(MainScene::panel());
    free_ = !found && hall && !hall->isCovered();
}

bool KeyNavigation::tapFoundButton() {
    // Whoever closes a window is not asked by the same press whether to leave the game: no frame has shown the question.
    if (const auto asked = MainScene::root()->child(exitQuestion);
        asked && !(isValid(button_) && button_->isPartOf(asked))) {
        asked->remove();
        keysIgnoredUntil = savedIgnoredUntil_;             // else who goes on pressing would never get out
        Events::dispatch(TM::UPDATE_HIDEFEEDAD, "false");  // the advert that it covered
    }
    if (!isValid(button_)) return !free_;
    // What has come up while the key was held is not passed by. In the hall that is the phone's overlay, too.
    if (!inHall() && !reachable(*button_.get())) return true;
    Input::click(*button_.get());
    ignoreKeysBriefly();
    return true;
}

void KeyNavigation::resetKeys() {
    *this = {};
    ignoreKeysBriefly();
}

void KeyNavigation::ignoreKeysBriefly() { keysIgnoredUntil = Clock::ticks() + kIgnoreTicks; }
