// Implements the functions of Node for touches and keys.

#include <algorithm>

#include "engine/input/TouchDispatcher.h"

// The settings are always copied, but only the click and touch handlers can follow. Key handlers
// and listeners are never copied.
void TouchPart::copyFrom(const TouchPart& from, bool handlers) {
    touchable = from.touchable;
    enabled = from.enabled;
    swallows = from.swallows;
    final = from.final;
    if (!handlers) return;
    click.copy(from.click);
    phases.copy(from.phases);
}

// Nodes without a part count as enabled, swallowing and not final, so the getters below never need
// to create one.
TouchPart& Node::needTouch() {
    if (!touch_) touch_ = std::make_unique<TouchPart>();
    return *touch_;
}

void Node::onClick(std::function<void()> fn) { needTouch().click.set(std::move(fn)); }
void Node::onTouch(std::function<void(TouchPhase, const Touch&)> fn) { needTouch().phases.set(std::move(fn)); }
void Node::onKey(std::function<void(int, bool)> fn) { needTouch().key.set(std::move(fn)); }

// An explicit value overrides what the handlers imply. Turning it off also ends touches in
// progress: a pressed widget is released without a `cancelled` phase, while listeners keep theirs.
void Node::setTouchEnabled(bool on) {
    needTouch().touchable = on;
    if (!on) TouchDispatcher::instance().releaseTouches(*this, false);
}
bool Node::touchEnabled() const { return TouchDispatcher::instance().isTouchable(*this); }

void Node::setEnabled(bool on) {
    if (on == enabled()) return;
    needTouch().enabled = on;
    enabledChanged();
}
bool Node::enabled() const { return !touch_ || touch_->enabled; }

void Node::setSwallowTouches(bool on) { needTouch().swallows = on; }
bool Node::swallowsTouches() const { return !touch_ || touch_->swallows; }

void Node::setFinal(bool on) { needTouch().final = on; }
bool Node::isFinal() const { return touch_ && touch_->final; }

// The touches in progress share the listener, so it outlives its removal from the list.
// `endTouches` clears the leading `true` to silence it.
void Node::listenTouch(TouchListener listener) {
    needTouch().listeners.push_back(
        std::make_shared<TouchPart::Listener>(TouchPart::Listener{true, std::move(listener)}));
}
