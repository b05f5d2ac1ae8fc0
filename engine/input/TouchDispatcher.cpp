#include "engine/input/TouchDispatcher.h"

#include <algorithm>
#include <cmath>

#include "engine/scene/Loop.h"
#include "engine/scene/NodeRuntime.h"
#include "engine/scene/Stage.h"
#include "engine/text/TextField.h"

namespace {
constexpr int kWheelFinger = -1;   // id of the finger that the mouse wheel simulates
constexpr int kWheelTicks = 15;    // ticks for which a list scrolls after a turn of the wheel
constexpr double kMaxNotches = 2;  // largest distance that may be left to scroll
}  // namespace

struct TouchDispatcher::Target {
    enum class Role : uint8_t { listener, widget, area } role;
    Weak<Node> node;
    std::shared_ptr<TouchPart::Listener> listener;
    DragArea* area = nullptr;
    bool canDrag = false;   // a drag area's answer when the touch began
    bool covered = false;   // a drag area behind a widget that swallows the touch: it gets no taps
    bool swallows = false;  // a widget that hides the touch from nodes below
    bool pressed = false;   // a widget that is shown as pressed
    bool canClick = true;   // false after a drag area has taken over the touch
    bool dropped = false;   // gets nothing more of this touch
};

// Held by shared pointers, since a handler may end any touch, also its own.
struct TouchDispatcher::Finger {
    Touch touch;
    std::vector<Target> targets;   // topmost first
    DragArea* dragging = nullptr;  // the area that scrolls with this finger
    bool dragKept = false;         // a widget has taken the drag, so no area scrolls
    bool ending = false;
    uint64_t lastFreeTick = 0;  // when `adoptTouch` last found this finger free
    TapRule::Tap tap;
    Vec2 remainingNotches;   // of the mouse wheel
    int remainingTicks = 0;  // ticks until `remainingNotches` are scrolled
};

TouchDispatcher& TouchDispatcher::instance() {
    static auto* dispatcher = new TouchDispatcher;  // never deleted: nodes may use it until the end
    return *dispatcher;
}

// --- The targets of a touch

DragArea* TouchDispatcher::areaOf(const Node& node) const {
    auto found = areas_.find(&node);
    return found == areas_.end() ? nullptr : found->second;
}

bool TouchDispatcher::isTouchable(const Node& node) const {
    const TouchPart* part = node.touchPart();
    if (part && part->touchable) return *part->touchable;
    return areaOf(node) || (part && (part->click || part->phases));
}

bool TouchDispatcher::acceptsTouch(const Node& node) const {
    if (!node.isInScene() || !isTouchable(node)) return false;
    for (const Node* at = &node; at; at = at->parent()) {
        if (!at->visible() || !at->enabled()) return false;
    }
    return true;
}

void TouchDispatcher::collectInDrawingOrder(Node& node, std::vector<Ref<Node>>& out) const {
    const auto& children = node.children();
    size_t at = 0;
    for (; at < children.size() && children[at]->order() < 0; ++at) collectInDrawingOrder(*children[at], out);
    if (node.touchPart() || areaOf(node)) out.emplace_back(&node);
    for (; at < children.size(); ++at) collectInDrawingOrder(*children[at], out);
}

std::vector<Ref<Node>> TouchDispatcher::nodesTopmostFirst() const {
    std::vector<Ref<Node>> nodes;
    if (Node* scene = Stage::scene()) collectInDrawingOrder(*scene, nodes);
    std::stable_sort(nodes.begin(), nodes.end(),
                     [](const Ref<Node>& a, const Ref<Node>& b) { return a->globalOrder() < b->globalOrder(); });
    std::reverse(nodes.begin(), nodes.end());
    return nodes;
}

std::vector<Node*> TouchDispatcher::widgetsAt(Vec2 point) const {
    std::vector<Node*> found;
    for (const Ref<Node>& node : nodesTopmostFirst()) {
        if (!isHit(*node, point)) continue;
        found.push_back(node);
        if (node->swallowsTouches()) break;
    }
    return found;
}

bool TouchDispatcher::isInUse(const DragArea* area) const {
    for (const auto& finger : fingers_) {
        if (finger->touch.finger == kWheelFinger) continue;
        for (const Target& target : finger->targets) {
            if (target.area == area && !target.dropped) return true;
        }
    }
    return false;
}

bool TouchDispatcher::isNear(const Node& node, Vec2 point) const {
    // Keeps the nearest point inside the node's edge, so that `containsPoint` accepts it.
    constexpr double kInset = 0.5;
    if (!node.touchPart() || !node.touchPart()->click || !acceptsTouch(node)) return false;
    const Rect box = node.touchBox();
    if (box.width <= 2 * kInset || box.height <= 2 * kInset) return false;
    const Vec2 local = node.localPoint(point);
    const Vec2 edge{std::clamp(local.x, box.x + kInset, box.right() - kInset),
                    std::clamp(local.y, box.y + kInset, box.top() - kInset)};
    const Transform world = node.toWorld();
    auto near = [](double distance, double size, double scale) {
        return (std::abs(distance) - kInset) * scale <= std::max(0.0, (kFingerSize - size * scale) / 2);
    };
    return near(local.x - edge.x, box.width, std::hypot(world.a, world.b)) &&
           near(local.y - edge.y, box.height, std::hypot(world.c, world.d)) && node.containsPoint(world.apply(edge));
}

// Returns null if the touch hits another node with a handler, unless that node contains the small node.
const Node* TouchDispatcher::smallNodeAt(const std::vector<Ref<Node>>& nodes, Vec2 point) const {
    const Node* smallNode = nullptr;
    for (const Ref<Node>& node : nodes) {
        if (isHit(*node, point)) {
            const TouchPart* part = node->touchPart();
            if (part && (part->click || part->phases) && !(smallNode && smallNode->isPartOf(node))) return nullptr;
            if (node->swallowsTouches()) return smallNode;
        } else if (!smallNode && isNear(*node, point)) {
            smallNode = node;
        }
    }
    return smallNode;
}

std::vector<TouchDispatcher::Target> TouchDispatcher::targetsAt(Vec2 point) const {
    std::vector<Target> targets;
    auto addArea = [&](Node& node, bool covered) {
        DragArea* area = areaOf(node);
        if (!area || !acceptsTouch(node) || isInUse(area)) return;
        targets.push_back({.role = Target::Role::area, .node = &node, .area = area, .covered = covered});
    };
    const std::vector<Ref<Node>> nodes = nodesTopmostFirst();
    const Node* smallNode = smallNodeAt(nodes, point);
    for (const Ref<Node>& node : nodes) {
        if (node->touchPart() && node->isInScene()) {
            for (const auto& listener : node->touchPart()->listeners) {
                targets.push_back({.role = Target::Role::listener, .node = node, .listener = listener});
            }
        }
        if (!isHit(*node, point) && node != smallNode) continue;
        bool swallows = node->swallowsTouches();
        targets.push_back({.role = Target::Role::widget, .node = node, .swallows = swallows});
        addArea(*node, false);
        if (!swallows) continue;
        // Lists can be dragged from the widgets inside them.
        for (Node* around = node->parent(); around; around = around->parent()) addArea(*around, true);
        break;
    }
    return targets;
}

// --- Calls to the targets

// Returns false if the target gets nothing more. A node that was taken out of the scene loses the touch.
bool TouchDispatcher::isListening(Finger& finger, Target& target) {
    if (!target.dropped && !(target.node && target.node->isInScene())) dropTarget(finger, target);
    return !target.dropped && (!target.listener || target.listener->active);
}

void TouchDispatcher::dropTarget(Finger& finger, Target& target) {
    if (target.dropped) return;
    target.dropped = true;
    if (!isValid(target.node)) return;
    if (target.role == Target::Role::widget) showPressed(target, false);
    if (target.role != Target::Role::area) return;
    bool dragged = finger.dragging == target.area;
    if (dragged) finger.dragging = nullptr;
    guarded("touch", [&] {
        if (dragged) target.area->dragEnded(finger.touch, true);
        else target.area->touchUp(finger.touch);
    });
}

void TouchDispatcher::showPressed(Target& target, bool down) {
    if (target.pressed == down || !target.node) return;
    target.pressed = down;
    target.node->pressChanged(down);
}

void TouchDispatcher::notify(const Finger& finger, const Target& target, TouchPhase phase) {
    Ref<Node> node = target.node.get();
    Touch touch = finger.touch;
    guarded("touch", [&] { node->handleTouch(phase, touch); });
    if (!target.dropped && node->isValid() && node->touchPart()) node->touchPart()->phases.call("touch", phase, touch);
}

// --- From the beginning of a touch to its end

std::shared_ptr<TouchDispatcher::Finger> TouchDispatcher::fingerOf(int id) const {
    auto found = std::find_if(fingers_.begin(), fingers_.end(), [&](const auto& f) { return f->touch.finger == id; });
    return found == fingers_.end() ? nullptr : *found;
}

void TouchDispatcher::touch(int id, TouchPhase phase, Vec2 point) {
    std::shared_ptr<Finger> finger = fingerOf(id);
    if (phase == TouchPhase::began) {
        if (finger) end(*finger, true);  // the system has not reported its end
        if (auto wheel = fingerOf(kWheelFinger)) end(*wheel, true);
        if (fingers_.empty() || multiTouch_) begin(id, point);
        return;
    }
    // In a match, a finger may still be down after a phone page has cancelled its touch. `adoptTouch` can use it.
    if (!finger && phase == TouchPhase::moved && multiTouch_) {
        finger = fingers_.emplace_back(std::make_shared<Finger>());
        finger->touch = {.finger = id, .start = point, .point = point, .previous = point};
    }
    if (!finger) return;
    if (point != finger->touch.point && phase != TouchPhase::cancelled) move(*finger, point);
    if (phase != TouchPhase::moved) end(*finger, phase == TouchPhase::cancelled);
}

void TouchDispatcher::begin(int id, Vec2 point) {
    auto finger = std::make_shared<Finger>();
    finger->touch = {.finger = id, .start = point, .point = point, .previous = point};
    std::vector<Target> candidates = targetsAt(point);
    finger->targets.reserve(candidates.size());
    fingers_.push_back(finger);

    // A touch beside the edited text field ends the editing. Its targets are chosen before that and called after it. So
    // a tap on "send" hits the button, which reads the finished text.
    TextField* field = TextField::focused();
    auto onField = [&](const Target& candidate) {
        return candidate.role == Target::Role::widget && candidate.node.get() == field;
    };
    if (field && std::none_of(candidates.begin(), candidates.end(), onField)) field->stopEditing();

    for (const Target& candidate : candidates) {
        if (finger->ending) break;
        if (!candidate.node || !candidate.node->isInScene()) continue;
        finger->targets.push_back(candidate);
        if (!beginFor(*finger, finger->targets.back())) break;
    }
}

// Returns false if the targets below get nothing.
bool TouchDispatcher::beginFor(Finger& finger, Target& target) {
    Touch touch = finger.touch;
    if (target.role == Target::Role::listener) {
        auto listener = target.listener;
        bool claimed = listener->active;
        if (claimed && listener->hooks.began) {
            claimed = false;
            guarded("touch", [&] { claimed = listener->hooks.began(touch); });
        }
        if (!claimed) target.dropped = true;
        return !claimed || !listener->hooks.swallow;
    }
    if (!acceptsTouch(*target.node.get())) {  // an earlier target has disabled the node
        target.dropped = true;
    } else if (target.role == Target::Role::widget) {
        showPressed(target, true);
        notify(finger, target, TouchPhase::began);
    } else {
        guarded("touch", [&] {
            target.canDrag = target.area->canDrag(touch);
            finger.tap.stoppedGlide |= target.area->touchDown(touch);
        });
    }
    return true;
}

void TouchDispatcher::move(Finger& finger, Vec2 point) {
    finger.touch.previous = finger.touch.point;
    finger.touch.point = point;
    DragArea* dragged = finger.dragging;
    if (!dragged && !finger.dragKept) offerDrag(finger);
    Touch touch = finger.touch;
    for (Target& target : finger.targets) {
        if (!isListening(finger, target)) continue;
        if (target.role == Target::Role::listener) {
            auto listener = target.listener;
            if (listener->hooks.moved) guarded("touch", [&] { listener->hooks.moved(touch); });
        } else if (target.role == Target::Role::widget) {
            showPressed(target, target.canClick && isOnOrNear(*target.node.get(), point));
            notify(finger, target, TouchPhase::moved);
        } else if (target.area == dragged) {
            guarded("touch", [&] { dragged->dragMoved(touch); });
        }
    }
}

// Offers the main direction first, so a horizontal strip in a vertical list gets only horizontal drags.
void TouchDispatcher::offerDrag(Finger& finger) {
    Vec2 moved = finger.touch.point - finger.touch.start;
    Vec2 horizontal{moved.x, 0}, vertical{0, moved.y};
    bool isHorizontal = std::abs(moved.x) >= std::abs(moved.y);
    for (Vec2 direction : {isHorizontal ? horizontal : vertical, isHorizontal ? vertical : horizontal}) {
        for (size_t i = 0; i < finger.targets.size(); ++i) {
            Target& target = finger.targets[i];
            if (!isListening(finger, target)) continue;
            if (target.role == Target::Role::widget && direction.length() >= kDragThreshold &&
                target.node->keepsDrag(direction)) {
                finger.dragKept = true;
                return;
            }
            if (target.role == Target::Role::area && target.canDrag && target.area->shouldTakeDrag(direction))
                return takeDrag(finger, i);
        }
    }
}

// Swallowing widgets above the area, and all widgets below it, get `cancelled`. The others keep the touch, but it can't
// click them any more.
void TouchDispatcher::takeDrag(Finger& finger, size_t index) {
    DragArea* area = finger.dragging = finger.targets[index].area;
    Node* list = finger.targets[index].node.get();
    for (size_t i = 0; i < finger.targets.size(); ++i) {
        Target& target = finger.targets[i];
        if (i == index || !isListening(finger, target)) continue;
        if (target.role == Target::Role::area) dropTarget(finger, target);
        if (target.role != Target::Role::widget) continue;
        target.canClick = false;
        showPressed(target, false);
        if (target.node.get() == list || (i < index && !target.swallows)) continue;
        notify(finger, target, TouchPhase::cancelled);
        target.dropped = true;
    }
    Touch whole = finger.touch;
    whole.previous = whole.start;
    Touch atStart = whole;
    atStart.point = whole.start;
    if (finger.dragging) guarded("touch", [&] { area->dragBegan(atStart); });
    if (finger.dragging) guarded("touch", [&] { area->dragMoved(whole); });
}

// --- The mouse wheel: a simulated finger drags the scrolled area, and nothing else gets its touch

// Tries the main direction first, or the one in which the wheel already scrolls. Where nothing scrolls vertically, a
// vertical turn scrolls horizontally.
void TouchDispatcher::wheel(Vec2 point, Vec2 notches) {
    const std::shared_ptr<Finger> finger = fingerOf(kWheelFinger);
    if (!finger && !fingers_.empty()) return;
    const Vec2 horizontal{notches.x, 0}, vertical{0, notches.y}, verticalAsHorizontal{notches.y, 0};
    const bool isHorizontal = finger ? finger->remainingNotches.x != 0 : std::abs(notches.x) > std::abs(notches.y);
    const std::vector<Target> targets = targetsAt(point);
    for (Vec2 direction : {isHorizontal ? horizontal : vertical, isHorizontal ? vertical : verticalAsHorizontal,
                           isHorizontal ? verticalAsHorizontal : horizontal}) {
        for (const Target& target : targets) {
            if (target.area && target.area->wheelDistance(direction)) return turnWheel(target, point, direction);
        }
    }
    if (finger) end(*finger, true);
}

void TouchDispatcher::turnWheel(const Target& scrolled, Vec2 point, Vec2 notches) {
    std::shared_ptr<Finger> finger = fingerOf(kWheelFinger);
    const bool isSameArea = finger && finger->dragging == scrolled.area;
    Vec2 remaining = isSameArea ? finger->remainingNotches : Vec2{};
    if (remaining.x * notches.x < 0 || remaining.y * notches.y < 0) remaining = {};
    remaining += notches;
    if (double length = remaining.length(); length > kMaxNotches) remaining = remaining * (kMaxNotches / length);
    // A real finger can't go farther without being lifted, and some lists rely on that.
    if (finger && (!isSameArea || (finger->touch.point - finger->touch.start).length() > Stage::size().height)) {
        end(*finger, true);
        finger = nullptr;
    }
    if (!finger) {
        if (!scrolled.node || !scrolled.node->isInScene()) return;
        finger = fingers_.emplace_back(std::make_shared<Finger>());
        finger->touch = {.finger = kWheelFinger, .start = point, .point = point, .previous = point};
        finger->targets.push_back(scrolled);
        beginFor(*finger, finger->targets.front());
        takeDrag(*finger, 0);
        rollWheel(finger);
    }
    finger->remainingNotches = remaining;
    finger->remainingTicks = kWheelTicks;
}

// Scrolls in each tick, more and more slowly.
void TouchDispatcher::rollWheel(const std::shared_ptr<Finger>& finger) {
    Loop::postInput([this, rolling = std::weak_ptr(finger)] {
        const std::shared_ptr<Finger> finger = rolling.lock();
        if (!finger) return;
        const auto distance =
            finger->dragging ? finger->dragging->wheelDistance(finger->remainingNotches) : std::nullopt;
        if (!distance) return end(*finger, true);
        // The last tick takes all that is left.
        const double share = (2.0 * finger->remainingTicks - 1) / (finger->remainingTicks * finger->remainingTicks);
        finger->remainingNotches = finger->remainingNotches * (1 - share);
        move(*finger, finger->touch.point + *distance * share);
        if (--finger->remainingTicks == 0) return end(*finger, true);
        rollWheel(finger);
    });
}

void TouchDispatcher::end(Finger& finger, bool cancelled) {
    if (finger.ending) return;
    finger.ending = true;
    taps_.begin();
    for (Target& target : finger.targets) {
        if (isListening(finger, target)) endFor(finger, target, cancelled);
    }
    taps_.end(std::move(finger.tap), finger.touch.point);
    std::erase_if(fingers_, [&](const auto& f) { return f.get() == &finger; });
}

void TouchDispatcher::endFor(Finger& finger, Target& target, bool cancelled) {
    Touch touch = finger.touch;
    Ref<Node> node = target.node.get();
    const bool inside = !cancelled && target.role != Target::Role::listener && isOnOrNear(*node, touch.point);
    const bool clicks = inside && target.canClick && !target.covered && !finger.dragging &&
                        taps_.tryClick(finger.tap, *node, touch.point);
    switch (target.role) {
        case Target::Role::listener: {
            auto listener = target.listener;
            const auto& hook = cancelled ? listener->hooks.cancelled : listener->hooks.ended;
            if (hook) guarded("touch", [&] { hook(touch); });
            break;
        }
        case Target::Role::widget:
            showPressed(target, false);
            notify(finger, target, inside ? TouchPhase::ended : TouchPhase::cancelled);
            if (clicks && !target.dropped) click(node);
            break;
        case Target::Role::area:
            if (finger.dragging == target.area) {
                finger.dragging = nullptr;
                guarded("touch", [&] { target.area->dragEnded(touch, cancelled); });
                break;
            }
            touch.tap = clicks;
            guarded("touch", [&] { target.area->touchUp(touch); });
            break;
    }
    target.dropped = true;
}

// The touch handler may have removed or disabled the node, and so may `acceptClick`.
void TouchDispatcher::click(Ref<Node> node) {
    if (acceptsTouch(*node) && node->acceptClick() && node->isValid() && node->touchPart())
        node->touchPart()->click.call("click");
}

void TouchDispatcher::cancelAll() {
    for (const auto& finger : std::vector(fingers_)) end(*finger, true);
}

// Must be called in each tick: after a gap, the finger's movement is measured from its current position.
std::optional<Touch> TouchDispatcher::adoptTouch(Node& widget) {
    std::optional<Touch> adopted;
    for (const auto& finger : std::vector(fingers_)) {
        Touch& touch = finger->touch;
        auto getsTouch = [&](Target& target) {
            return isListening(*finger, target) && (target.listener || acceptsTouch(*target.node.get()));
        };
        const bool isFree =
            std::ranges::none_of(finger->targets, getsTouch) && std::ranges::count(widgetsAt(touch.point), &widget);
        if (!isFree) continue;
        if (finger->lastFreeTick + 1 < Loop::tickNumber()) touch.start = touch.point;
        const bool isDragged = !adopted && (touch.point - touch.start).length() >= kDragThreshold;
        finger->lastFreeTick = isDragged ? 0 : Loop::tickNumber();
        if (!isDragged) continue;
        finger->targets.push_back({.role = Target::Role::widget, .node = &widget, .canClick = false});
        adopted = touch;
    }
    return adopted;
}

// After a match, a finger with a cancelled touch may still be down. It must not block the next touch.
void TouchDispatcher::setMultiTouch(bool on) {
    multiTouch_ = on;
    if (!on) std::erase_if(fingers_, [](const auto& finger) { return finger->targets.empty(); });
}

void TouchDispatcher::reset() {
    fingers_.clear();
    taps_.reset();
    multiTouch_ = false;
}

// --- Removed nodes and drag areas

void TouchDispatcher::releaseTouches(Node& node, bool removed) {
    for (const auto& finger : std::vector(fingers_)) {
        for (Target& target : finger->targets) {
            if (target.node.get() != &node || target.role == Target::Role::listener) continue;
            if (removed) {
                showPressed(target, false);
                target.dropped = true;
                if (finger->dragging == target.area) finger->dragging = nullptr;
            } else {
                dropTarget(*finger, target);
            }
        }
    }
}

void TouchDispatcher::addDragArea(DragArea* area) { areas_[&area->dragNode()] = area; }

void TouchDispatcher::removeDragArea(DragArea* area) {
    std::erase_if(areas_, [&](const auto& entry) { return entry.second == area; });
    for (const auto& finger : fingers_) {
        if (finger->dragging == area) finger->dragging = nullptr;
        for (Target& target : finger->targets) {
            if (target.area == area) target.dropped = true;
        }
    }
}

void endTouches(Node& node) {
    TouchDispatcher::instance().releaseTouches(node, true);
    TouchPart& part = *node.touchPart();
    for (const auto& listener : part.listeners) listener->active = false;
    part.listeners.clear();
    part.key.set({});
}

void registerDragArea(DragArea* area) { TouchDispatcher::instance().addDragArea(area); }
void unregisterDragArea(DragArea* area) { TouchDispatcher::instance().removeDragArea(area); }
