// What comes from the devices, the driver and tests: queued for the next tick, then handed on.

#include <algorithm>
#include <set>

#include "engine/input/TouchDispatcher.h"
#include "engine/scene/Loop.h"
#include "engine/text/TextField.h"

namespace {
std::set<int> heldKeys;  // but for those that went into a text field
std::optional<Vec2> mouse;
int cancellations = 0;  // touches queued before one never begin

// While a field is being edited the keys are its own, repeats too; only the back key goes past it.
void pressKey(int key, bool down) {
    TextField* field = TextField::active();
    if (down && field && key != keyBack) return field->keyPressed(key);
    if (down ? !heldKeys.insert(key).second : heldKeys.erase(key) == 0) return;
    if (Loop::inBackground()) {  // the phone's page is open, and the game hears nothing
        if (!down && key == keyBack) Loop::pageBack();
        return;
    }
    for (const Ref<Node>& node : TouchDispatcher::only().topmostFirst()) {
        if (node->running() && node->touchPart()) node->touchPart()->key.call("key", key, down);
    }
}
}  // namespace

namespace Input {
void touch(int finger, TouchPhase phase, Vec2 point) {
    Loop::input([=, queued = cancellations] {
        if (queued == cancellations) TouchDispatcher::only().touch(finger, phase, point);
    });
}

void click(Node& widget) {
    Loop::input([widget = Ref<Node>(&widget)] { TouchDispatcher::only().click(widget); });
}

void hover(std::optional<Vec2> point) { mouse = point; }
std::optional<Vec2> hovering() { return mouse; }

void wheel(Vec2 notches) {
    if (!mouse) return;
    Loop::input([=, point = *mouse, queued = cancellations] {
        if (queued == cancellations) TouchDispatcher::only().wheel(point, notches);
    });
}

void key(int key, bool down) {
    Loop::input([=] { pressKey(key, down); });
}

bool held(int key) { return heldKeys.contains(key); }

void text(std::string committed) {
    Loop::input([text = std::move(committed)] {
        if (TextField* field = TextField::active()) field->typed(text);
    });
}

void composing(std::string unfinished) {
    Loop::input([text = std::move(unfinished)] {
        if (TextField* field = TextField::active()) field->composing(text);
    });
}

void setMultiTouch(bool on) { TouchDispatcher::only().setMultiTouch(on); }

void cancelAll() {
    ++cancellations;
    TouchDispatcher::only().cancelAll();
}

std::optional<Touch> takeUp(Node& widget) { return TouchDispatcher::only().takeUp(widget); }

std::vector<Node*> widgetsAt(Vec2 point) { return TouchDispatcher::only().widgetsAt(point); }

Node* nodeAt(Vec2 point) {
    std::vector<Node*> widgets = widgetsAt(point);
    return widgets.empty() ? nullptr : widgets.front();
}

void swapped() { TouchDispatcher::only().taps().swapped(); }
bool tooSoon(Vec2 point) {
    const std::vector<Node*> widgets = widgetsAt(point);
    return std::ranges::any_of(widgets,
                               [&](const Node* node) { return TouchDispatcher::only().taps().tooSoon(*node, point); });
}

void reset() {
    heldKeys.clear();
    mouse.reset();
    TouchDispatcher::only().reset();
}
}  // namespace Input
