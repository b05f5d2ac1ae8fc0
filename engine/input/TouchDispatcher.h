#pragma once
// Brings each touch to those it concerns: listeners, widgets and drag areas, topmost first. Who they are is settled
// when the touch begins; each hears it until it ends, or a list takes it over, or the hearer itself goes.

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
    void releaseTouches(Node& node, bool removed);  // it hears nothing more of the touches that are down

    bool touchable(const Node& node) const;  // its own switch; what has a handler or scrolls is on by itself
    std::vector<Node*> widgetsAt(Vec2 point) const;
    TapRule& taps() { return taps_; }
    // The running scene's nodes that may hear touches or keys, hidden ones too.
    std::vector<Ref<Node>> topmostFirst() const;

private:
    struct Target;
    struct Finger;

    bool acceptsTouch(const Node& node) const;
    bool hit(const Node& node, Vec2 point) const { return acceptsTouch(node) && node.containsPoint(point); }
    bool isNear(const Node& node, Vec2 point) const;  // from beside a small thing that can be tapped
    bool isOnOrNear(const Node& node, Vec2 point) const { return hit(node, point) || isNear(node, point); }
    const Node* besideFinger(const std::vector<Ref<Node>>& nodes, Vec2 point) const;
    DragArea* areaOf(const Node& node) const;
    bool isInUse(const DragArea* area) const;
    void collect(Node& node, std::vector<Ref<Node>>& out) const;
    std::vector<Target> targetsAt(Vec2 point) const;

    std::shared_ptr<Finger> fingerOf(int id) const;  // null when it isn't down
    void begin(int id, Vec2 point);
    bool beginFor(Finger& finger, Target& hearer);
    void move(Finger& finger, Vec2 point);
    void end(Finger& finger, bool cancelled);
    void endFor(Finger& finger, Target& hearer, bool cancelled);
    void offerDrag(Finger& finger);
    void takeDrag(Finger& finger, size_t index);
    void turnWheel(const Target& scrolled, Vec2 point, Vec2 notches);
    void rollWheel(const std::shared_ptr<Finger>& finger);

    bool isListening(Finger& finger, Target& hearer);
    void dropTarget(Finger& finger, Target& hearer);
    void showPressed(Target& hearer, bool down);
    void notify(const Finger& finger, const Target& hearer, TouchPhase phase);

    std::vector<std::shared_ptr<Finger>> fingers_;  // those that are down
    std::unordered_map<const Node*, DragArea*> areas_;
    TapRule taps_;
    bool multiTouch_ = false;
};
