#pragma once
// Touches and keys. A touch goes to the topmost node first (global order, then drawing order). A listener that claims it hears
// all that follows, wherever the finger goes; one that swallows it keeps it from those below. One touch can reach several.

#include <functional>
#include <string>

#include "engine/scene/Node.h"

struct Touch {
    int finger = 0;
    Vec2 start, point, previous;  // in the world's points, from the bottom left of the visible area
};

enum class TouchPhase : uint8_t {
    began,
    moved,
    ended,      // released inside, judged where the widget then is
    cancelled,  // released outside, or taken over by a list or the system
};

struct TouchListener {
    std::function<bool(const Touch&)> began;  // true claims the touch
    std::function<void(const Touch&)> moved, ended, cancelled;
    bool swallow = false;  // only a claimed touch is swallowed
};

enum Key { keyBack = 27, keyLeft = 1001, keyRight, keyUp, keyDown, keyReturn = 13, keySpace = 32 };

// How scrolling widgets take part: offered each touch that begins on them or on a widget inside them.
class DragArea {
public:
    virtual ~DragArea() = default;
    virtual Node& dragNode() = 0;
    virtual bool canDrag(const Touch&) = 0;             // asked when the touch begins
    virtual bool takesDrag(Vec2 moved) = 0;             // 10 points along its axis: the drag is its own from now on
    virtual void touchDown(const Touch&) = 0;           // stops a glide
    virtual void dragBegan(const Touch&) = 0;           // swallowing widgets under the finger have been cancelled
    virtual void dragMoved(const Touch&) = 0;
    virtual void dragEnded(const Touch&, bool cancelled) = 0;
    virtual void touchUp(const Touch&) = 0;             // released without having become a drag
};
void enlist(DragArea*);  // while it lives
void delist(DragArea*);

namespace Input {
// What windows, the driver and tests call. They take effect in the next tick's input phase, in order.
void touch(int finger, TouchPhase phase, Vec2 point);
void key(int key, bool down);  // repeats of a held key are dropped
void text(std::string committed);           // typed or pasted
void composing(std::string unfinished);     // an input method at work
void setMultiTouch(bool on);                // off: a second finger is ignored
bool multiTouch();
void cancelAll();  // the app goes to the background
// Topmost widget that would take a touch here; null if none. For the driver.
Node* nodeAt(Vec2 point);
void reset();
}  // namespace Input
