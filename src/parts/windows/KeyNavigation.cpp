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
uint64_t keysIgnoredUntil = 0;  // the first tick at which keys count again

bool isExitButton(const Node& node) {
    if (node.tag() == KeyNavigation::dismissButton) return true;
    if (node.tag() == KeyNavigation::clickOnlyButton) return false;
    const auto* button = dynamic_cast<const Button*>(&node);
    return button && (button->picture().ends_with("/close") || button->picture().ends_with("/back"));
}
bool isContinueButton(const Node& node) { return node.tag() == KeyNavigation::continueButton; }

bool isReachable(const Node& node) {
    const Vec2 middle = node.worldPoint({node.width() / 2, node.height() / 2});
    const Rect screen{0, 0, Stage::size().width, Stage::size().height};
    return screen.contains(middle) && Input::nodeAt(middle) == &node;
}

// Finds the topmost reachable button for which `matches` returns true.
void findTopmost(Node& node, bool (*matches)(const Node&), Node*& found) {
    if (!node.visible()) return;
    if (matches(node) && isReachable(node) && !(found && isDrawnAbove(*found, node))) found = &node;
    for (const Ref<Node>& child : node.children()) findTopmost(*child, matches, found);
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
        findTopmost(*MainScene::root(), key == keyBack ? isExitButton : isContinueButton, found);
    button_ = Weak<Node>(found);
    const auto* hall = dynamic_cast<BaseGame*>(MainScene::panel());
    hallIsFree_ = !found && hall && !hall->isCovered();
}

bool KeyNavigation::tapFoundButton() {
    // The same key press may have made a screen ask whether to leave the game. Take this question back, unless the key
    // taps a button in it.
    if (const auto question = MainScene::root()->child(exitQuestion);
        question && !(isValid(button_) && button_->isPartOf(question))) {
        question->remove();
        keysIgnoredUntil = savedIgnoredUntil_;             // otherwise, the next press would be ignored
        Events::dispatch(TM::UPDATE_HIDEFEEDAD, "false");  // shows the ad again that the question has hidden
    }
    if (!isValid(button_)) return !hallIsFree_;
    // Ignore a button that was covered meanwhile. In the hall, the overlay of the request to the phone always covers
    // it.
    if (!inHall() && !isReachable(*button_.get())) return true;
    Input::click(*button_.get());
    ignoreKeysBriefly();
    return true;
}

void KeyNavigation::resetKeys() {
    *this = {};
    ignoreKeysBriefly();
}

void KeyNavigation::ignoreKeysBriefly() { keysIgnoredUntil = Clock::ticks() + kIgnoreTicks; }
