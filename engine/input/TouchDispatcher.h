#pragma once
// Sends each touch to its targets: listeners, widgets and drag areas, topmost first. They are chosen when the touch
// begins. A target loses the touch when its node is removed. A drag area that takes over the touch also ends it for
// most widgets.

#include <memory>
#include <unordered_map>
#include <vector>

#include "engine/input/TapRule.h"
#include "engine/input/TouchPart.h"

class TouchDispatcher {
public:
    static TouchDispatcher& instance();

    void touch(int finger, TouchPhase phase, Vec2 point);
    void wheel(Vec2 point, Vec2 notches);
    void click(Ref<Node> node);
    void cancelAll();
    std::optional<Touch> adoptTouch(Node& widget);
    void setMultiTouch(bool on);
    void reset();

    void addDragArea(DragArea* area);
    void removeDragArea(DragArea* area);
    void releaseTouches(Node& node, bool removed);  // ends all touches of the node

    // Returns the node's own switch for touches. If it isn't set, returns true if the node has a handler or scrolls.
    bool isTouchable(const Node& node) const;
    std::vector<Node*> widgetsAt(Vec2 point) const;
    TapRule& taps() { return taps_; }
    // The running scene's nodes with touch or key handlers, also hidden ones.
    std::vector<Ref<Node>> nodesTopmostFirst() const;

private:
    struct Target;
    struct Finger;

    bool acceptsTouch(const Node& node) const;
    bool isHit(const Node& node, Vec2 point) const { return acceptsTouch(node) && node.containsPoint(point); }
    // True if the finger covers a small node that can be clicked.
    bool isNear(const Node& node, Vec2 point) const;
    bool isOnOrNear(const Node& node, Vec2 point) const { return isHit(node, point) || isNear(node, point); }
    // Returns the small node that a touch beside it means, or null.
    const Node* smallNodeAt(const std::vector<Ref<Node>>& nodes, Vec2 point) const;
    DragArea* areaOf(const Node& node) const;
    bool isInUse(const DragArea* area) const;
    void collectInDrawingOrder(Node& node, std::vector<Ref<Node>>& out) const;
    std::vector<Target> targetsAt(Vec2 point) const;

    std::shared_ptr<Finger> fingerOf(int id) const;  // null if it is not down
    void begin(int id, Vec2 point);
    bool beginFor(Finger& finger, Target& target);
    void move(Finger& finger, Vec2 point);
    void end(Finger& finger, bool cancelled);
    void endFor(Finger& finger, Target& target, bool cancelled);
    void offerDrag(Finger& finger);
    void takeDrag(Finger& finger, size_t index);
    void turnWheel(const Target& scrolled, Vec2 point, Vec2 notches);
    void rollWheel(const std::shared_ptr<Finger>& finger);

    bool isListening(Finger& finger, Target& target);
    void dropTarget(Finger& finger, Target& target);
    void showPressed(Target& target, bool down);
    void notify(const Finger& finger, const Target& target, TouchPhase phase);

    std::vector<std::shared_ptr<Finger>> fingers_;  // those that are down
    std::unordered_map<const Node*, DragArea*> areas_;
    TapRule taps_;
    bool multiTouch_ = false;
};
