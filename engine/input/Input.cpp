// Queues input from the devices, the driver and tests until the next tick, and then passes it on.

#include <algorithm>
#include <set>

#include "engine/input/TouchDispatcher.h"
#include "engine/scene/Loop.h"
#include "engine/text/TextField.h"

namespace {
std::set<int> heldKeys;  // without keys that were pressed in a text field
std::optional<Vec2> mouse;
int cancellationCount = 0;  // calls of `cancelAll`; touches that were queued before such a call are dropped

// While a text field is edited, it gets all keys, also repeated ones, except the back key.
void pressKey(int key, bool down) {
    TextField* field = TextField::focused();
    if (down && field && key != keyBack) return field->keyPressed(key);
    const bool isChange = down ? heldKeys.insert(key).second : heldKeys.erase(key) > 0;
    if (!isChange) return;
    if (Loop::isInBackground()) {  // a page of the phone covers the game
        if (!down && key == keyBack) Loop::pageBack();
        return;
    }
    for (const Ref<Node>& node : TouchDispatcher::instance().nodesTopmostFirst()) {
        if (node->isInScene() && node->touchPart()) node->touchPart()->key.call("key", key, down);
    }
}
}  // namespace

namespace Input {
void touch(int finger, TouchPhase phase, Vec2 point) {
    Loop::postInput([=, cancellationsBefore = cancellationCount] {
        if (cancellationsBefore == cancellationCount) TouchDispatcher::instance().touch(finger, phase, point);
    });
}

void click(Node& widget) {
    Loop::postInput([widget = Ref<Node>(&widget)] { TouchDispatcher::instance().click(widget); });
}

void hover(std::optional<Vec2> point) { mouse = point; }
std::optional<Vec2> mousePoint() { return mouse; }

void wheel(Vec2 notches) {
    if (!mouse) return;
    Loop::postInput([=, point = *mouse, cancellationsBefore = cancellationCount] {
        if (cancellationsBefore == cancellationCount) TouchDispatcher::instance().wheel(point, notches);
    });
}

void key(int key, bool down) {
    Loop::postInput([=] { pressKey(key, down); });
}

bool isKeyDown(int key) { return heldKeys.contains(key); }

void text(std::string committed) {
    Loop::postInput([text = std::move(committed)] {
        if (TextField* field = TextField::focused()) field->enterText(text);
    });
}

void setComposition(std::string unfinished) {
    Loop::postInput([text = std::move(unfinished)] {
        if (TextField* field = TextField::focused()) field->setComposition(text);
    });
}

void setMultiTouch(bool on) { TouchDispatcher::instance().setMultiTouch(on); }

void cancelAll() {
    ++cancellationCount;
    TouchDispatcher::instance().cancelAll();
}

std::optional<Touch> adoptTouch(Node& widget) { return TouchDispatcher::instance().adoptTouch(widget); }

std::vector<Node*> widgetsAt(Vec2 point) { return TouchDispatcher::instance().widgetsAt(point); }

Node* nodeAt(Vec2 point) {
    std::vector<Node*> widgets = widgetsAt(point);
    return widgets.empty() ? nullptr : widgets.front();
}

void blockCostlyClicks() { TouchDispatcher::instance().taps().blockCostly(); }
bool isClickBlocked(Vec2 point) {
    const std::vector<Node*> widgets = widgetsAt(point);
    return std::ranges::any_of(
        widgets, [&](const Node* node) { return TouchDispatcher::instance().taps().isBlocked(*node, point); });
}

void reset() {
    heldKeys.clear();
    mouse.reset();
    TouchDispatcher::instance().reset();
}
}  // namespace Input
