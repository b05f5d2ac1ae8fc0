#pragma once
// Touches and keys. A touch goes to the topmost node first, by global order and then by drawing order, and can reach
// several nodes. A node that swallows it hides it from the nodes below. A listener gets touches on the whole screen.

#include <functional>
#include <optional>
#include <string>

#include "engine/scene/Node.h"

struct Touch {
    int finger = 0;
    Vec2 start, point, previous;  // in the scene's coordinates, from the bottom left of the visible area
    bool tap = false;  // only for DragArea::touchUp: it was a tap, and no widget inside the area has swallowed it
};

enum class TouchPhase : uint8_t {
    began,
    moved,
    ended,      // released on the widget, at the widget's current position
    cancelled,  // released elsewhere, or taken over by a list or the system
};

struct TouchListener {
    // Returns true to get the rest of this touch. Without this function, the listener gets all touches.
    std::function<bool(const Touch&)> began;
    std::function<void(const Touch&)> moved, ended, cancelled;
    bool swallow = false;  // nodes below don't get the touches that this listener gets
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

// Size of a fingertip, in points. A smaller widget can also be tapped from beside it.
inline constexpr double kFingerSize = 64;
inline constexpr double kDragThreshold = 10;  // points that a finger has to move before its touch becomes a drag

// A widget that scrolls. It is offered each touch that begins on it or on a widget inside it, but only one finger at a
// time. It gets `touchDown` first. Then it gets either `touchUp`, or `dragBegan`, several times `dragMoved`, and
// `dragEnded`.
class DragArea {
public:
    virtual ~DragArea() = default;
    virtual Node& dragNode() = 0;
    virtual bool canDrag(const Touch&) = 0;  // called when the touch begins
    // Stops a list that is still gliding after a drag, and returns true if it was fast. A scroll that the game has
    // started continues. Also called if `canDrag` has returned false.
    virtual bool touchDown(const Touch&) = 0;
    // Returns true if the finger has moved at least `kDragThreshold` points along an axis of this area. The area then
    // gets the drag. If areas are nested, the main direction of the movement is offered first, and each direction to
    // the innermost area first.
    virtual bool shouldTakeDrag(Vec2 moved) = 0;
    // Called when the area has taken over the drag. The touch is still where it began. `dragMoved` follows at once,
    // with the whole distance, so that the content stays under the finger.
    virtual void dragBegan(const Touch&) = 0;
    virtual void dragMoved(const Touch&) = 0;
    virtual void dragEnded(const Touch&, bool cancelled) = 0;
    virtual void touchUp(const Touch&) = 0;  // the touch has ended without a drag of this area; see Touch::tap
    // Returns the distance, in the scene's coordinates, by which a finger would scroll as far as these notches of the
    // mouse wheel. Returns nothing if the area doesn't scroll in that direction.
    virtual std::optional<Vec2> wheelDistance(Vec2 /*notches*/) { return {}; }
};
void registerDragArea(DragArea*);  // call `unregisterDragArea` before the area is deleted
void unregisterDragArea(DragArea*);

namespace Input {
// The window, the driver and tests pass their input to these functions. The game asks here what is pressed, and
// simulates clicks. Touches, clicks, keys, texts and the wheel take effect in phase 2 of the next tick (Loop.h), in the
// order of the calls.
void touch(int finger, TouchPhase phase, Vec2 point);
void click(Node& widget);               // clicks the widget without a finger, also if something covers it
void hover(std::optional<Vec2> point);  // the position of the mouse, pressed or not; none while fingers are used
std::optional<Vec2> mousePoint();
void wheel(Vec2 notches);          // positive to the right and down, also fractions; scrolls the area below the mouse
void key(int key, bool down);      // ignores repeats of a held key, except in a text field
bool isKeyDown(int key);           // false for a key that was pressed in a text field
void text(std::string committed);  // typed or pasted
void setComposition(std::string unfinished);  // text that an input method has not finished yet
void setMultiTouch(bool on);                  // off: only one finger at a time can touch
void cancelAll();                             // cancels all touches, for example when the app enters the background
// Gives the widget a finger that is still down on it, but whose touch no node gets any more, because its window has
// closed. Call it in each tick, but not in a touch handler. It returns the touch as soon as the finger has moved
// `kDragThreshold` points since the first of these calls.
std::optional<Touch> adoptTouch(Node& widget);
// Returns the touchable widgets under this point, topmost first. Ends with the first one that swallows touches. Leaves
// out small widgets beside the point, although a touch may reach them, too.
std::vector<Node*> widgetsAt(Vec2 point);
// Returns the topmost of these widgets, or null.
Node* nodeAt(Vec2 point);
// Returns true if a click at this point would be ignored, because the player probably doesn't mean it (TapWindow.h).
bool isClickBlocked(Vec2 point);
// Saves the player from paying by mistake. Call this in a click handler that puts something else under the finger. For
// a second, clicks there are ignored if they would cost something (TapWindow.h).
void blockCostlyClicks();
void reset();
}  // namespace Input
