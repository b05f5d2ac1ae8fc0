#pragma once
// Touches and keys. A touch goes to the topmost node first (global order, then drawing order). A listener that claims
// it hears all that follows, wherever the finger goes; one that swallows it keeps it from those below. One touch can
// reach several.

#include <functional>
#include <optional>
#include <string>

#include "engine/scene/Node.h"

struct Touch {
    int finger = 0;
    Vec2 start, point, previous;  // in the world's points, from the bottom left of the visible area
    bool tap = false;             // DragArea::touchUp only: a tap that no widget inside the area has swallowed
};

enum class TouchPhase : uint8_t {
    began,
    moved,
    ended,      // released inside, judged where the widget then is
    cancelled,  // released outside, or taken over by a list or the system
};

struct TouchListener {
    std::function<bool(const Touch&)> began;  // true claims the touch; without it every touch is claimed
    std::function<void(const Touch&)> moved, ended, cancelled;
    bool swallow = false;  // only a claimed touch is swallowed
};

enum Key {
    keyBackspace = 8,
    keyReturn = 13,
    keyBack = 27,
    keySpace = 32,
    keyDelete = 127,
    keyLeft = 1001,
    keyRight,
    keyUp,
    keyDown,
    keyHome,
    keyEnd
};

inline constexpr double kFingerSize = 64;     // points it covers: what is smaller can be tapped from beside it, too
inline constexpr double kDragThreshold = 10;  // points a finger goes before a touch is a drag

// How scrolling widgets take part: offered each touch that begins on them or on a widget inside them, one finger at a
// time. A touch brings `touchDown`, then either `touchUp` or `dragBegan`, `dragMoved` ... and `dragEnded`.
class DragArea {
public:
    virtual ~DragArea() = default;
    virtual Node& dragNode() = 0;
    virtual bool canDrag(const Touch&) = 0;  // asked when the touch begins
    // Stops a glide, and says whether it was a fast one. Comes also when it cannot be dragged.
    virtual bool touchDown(const Touch&) = 0;
    // `kDragThreshold` points along its axis: the drag is its own from now on. With areas inside one another the drag's
    // main direction is offered first, to the innermost first.
    virtual bool takesDrag(Vec2 moved) = 0;
    // Swallowing widgets under the finger have been cancelled. The touch still stands where it began: the first
    // `dragMoved`, which follows at once, brings the whole way, so that the content keeps to the finger.
    virtual void dragBegan(const Touch&) = 0;
    virtual void dragMoved(const Touch&) = 0;
    virtual void dragEnded(const Touch&, bool cancelled) = 0;
    virtual void touchUp(const Touch&) = 0;  // gone without having become a drag of this area: see Touch::tap
    // How far a finger goes here for so many notches of the wheel, in the world's points. None: they don't scroll it.
    virtual std::optional<Vec2> wheelDistance(Vec2 /*notches*/) { return {}; }
};
void registerDragArea(DragArea*);  // while it lives
void unregisterDragArea(DragArea*);

namespace Input {
// What windows, the driver and tests call. They take effect in the next tick's input phase, in order.
void touch(int finger, TouchPhase phase, Vec2 point);
void click(Node& widget);               // without a finger: also where something lies over it
void hover(std::optional<Vec2> point);  // where the mouse is, pressed or not; none: fingers are at work
std::optional<Vec2> mousePoint();
void wheel(Vec2 notches);          // to the right and down, fractions too: drags what scrolls below the mouse
void key(int key, bool down);      // repeats of a held key are dropped
bool isKeyDown(int key);           // it went down, and not into a text field
void text(std::string committed);  // typed or pasted
void setComposition(std::string unfinished);  // an input method at work
void setMultiTouch(bool on);                  // off: a second finger is ignored
void cancelAll();                             // the app goes to the background
// From now on the widget hears a finger that is pulled on it, and that nobody hears any more: its window has gone. The
// touch starts where it lay then. Asked for in each tick, not while a touch is being told.
std::optional<Touch> adoptTouch(Node& widget);
// The widgets that would hear a touch here, topmost first; the last of them may keep it from those below.
std::vector<Node*> widgetsAt(Vec2 point);
// Topmost widget that would take a touch here; null if none. For the driver.
Node* nodeAt(Vec2 point);
bool isClickBlocked(Vec2 point);  // a click here would be held back (TapWindow.h)
void blockCostlyClicks();         // the click that is being told brings something else under the finger (TapWindow.h)
void reset();
}  // namespace Input
