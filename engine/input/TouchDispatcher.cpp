#include "engine/input/TouchDispatcher.h"

#include <algorithm>
#include <cmath>

#include "engine/scene/Loop.h"
#include "engine/scene/NodeRuntime.h"
#include "engine/scene/Stage.h"
#include "engine/text/TextField.h"

namespace {
constexpr int kWheelFinger = -1;   // the finger that the mouse's wheel moves
constexpr int kWheelTicks = 15;    // for what was turned last
constexpr double kMaxNotches = 2;  // ahead of it
}  // namespace

struct TouchDispatcher::Target {
    enum class Role : uint8_t { listener, widget, area } role;
    Weak<Node> node;
    std::shared_ptr<TouchPart::Listener> listener;
    DragArea* area = nullptr;
    bool canDrag = false;   // an area's answer when the touch began
    bool covered = false;   // an area from which a widget inside kept the touch: it hears drags only
    bool swallows = false;  // a widget that kept the touch from those below
    bool pressed = false;   // a widget shown as pressed
    bool canClick = true;   // a widget from which no list has taken the drag
    bool dropped = false;   // hears nothing more
};

// Held by count, since a handler may end any touch, also the one it is being told of.
struct TouchDispatcher::Finger {
    Touch touch;
    std::vector<Target> targets;   // topmost first
    DragArea* dragging = nullptr;  // the area that took the drag
    bool dragKept = false;         // a widget keeps the drag from the areas around it
    bool ending = false;
    uint64_t lastFreeTick = 0;  // the last tick in which it was asked for and free, but not taken up
    TapRule::Tap tap;
    Vec2 notches;  // the wheel's: still to go, in so many ticks
    int ticks = 0;
};

TouchDispatcher& TouchDispatcher::instance() {
    static auto* dispatcher = new TouchDispatcher;  // outlives every node
    return *dispatcher;
}

// --- Who hears a touch

DragArea* TouchDispatcher::areaOf(const Node& node) const {
    auto found = areas_.find(&node);
    return found == areas_.end() ? nullptr : found->second;
}

bool TouchDispatcher::touchable(const Node& node) const {
    const TouchPart* part = node.touchPart();
    if (part && part->touchable) return *part->touchable;
    return areaOf(node) || (part && (part->click || part->phases));
}

bool TouchDispatcher::acceptsTouch(const Node& node) const {
    if (!node.running() || !touchable(node)) return false;
    for (const Node* at = &node; at; at = at->parent()) {
        if (!at->visible() || !at->enabled()) return false;
    }
    return true;
}

void TouchDispatcher::collect(Node& node, std::vector<Ref<Node>>& out) const {
    const auto& children = node.children();
    size_t at = 0;
    for (; at < children.size() && children[at]->order() < 0; ++at) collect(*children[at], out);
    if (node.touchPart() || areaOf(node)) out.emplace_back(&node);
    for (; at < children.size(); ++at) collect(*children[at], out);
}

std::vector<Ref<Node>> TouchDispatcher::topmostFirst() const {
    std::vector<Ref<Node>> nodes;
    if (Node* scene = Stage::scene()) collect(*scene, nodes);
    std::stable_sort(nodes.begin(), nodes.end(),
                     [](const Ref<Node>& a, const Ref<Node>& b) { return a->globalOrder() < b->globalOrder(); });
    std::reverse(nodes.begin(), nodes.end());
    return nodes;
}

std::vector<Node*> TouchDispatcher::widgetsAt(Vec2 point) const {
    std::vector<Node*> found;
    for (const Ref<Node>& node : topmostFirst()) {
        if (!hit(*node, point)) continue;
        found.push_back(node);
        if (node->swallowsTouches()) break;
    }
    return found;
}

bool TouchDispatcher::isInUse(const DragArea* area) const {
    for (const auto& finger : fingers_) {
        if (finger->touch.finger == kWheelFinger) continue;
        for (const Target& hearer : finger->targets) {
            if (hearer.area == area && !hearer.dropped) return true;
        }
    }
    return false;
}

bool TouchDispatcher::isNear(const Node& node, Vec2 point) const {
    constexpr double kWithin = 0.5;  // of the edge
    if (!node.touchPart() || !node.touchPart()->click || !acceptsTouch(node)) return false;
    const Rect box = node.touchBox();
    if (box.width <= 2 * kWithin || box.height <= 2 * kWithin) return false;
    const Vec2 own = node.localPoint(point);
    const Vec2 edge{std::clamp(own.x, box.x + kWithin, box.right() - kWithin),
                    std::clamp(own.y, box.y + kWithin, box.top() - kWithin)};
    const Transform world = node.toWorld();
    auto near = [](double away, double size, double scale) {
        return (std::abs(away) - kWithin) * scale <= std::max(0.0, (kFingerSize - size * scale) / 2);
    };
    return near(own.x - edge.x, box.width, std::hypot(world.a, world.b)) &&
           near(own.y - edge.y, box.height, std::hypot(world.c, world.d)) && node.containsPoint(world.apply(edge));
}

// The small thing that a finger means when it comes down beside it, on nothing else that hears touches.
const Node* TouchDispatcher::besideFinger(const std::vector<Ref<Node>>& nodes, Vec2 point) const {
    const Node* small = nullptr;
    for (const Ref<Node>& node : nodes) {
        if (hit(*node, point)) {
            const TouchPart* part = node->touchPart();
            if (part && (part->click || part->phases) && !(small && small->isPartOf(node))) return nullptr;
            if (node->swallowsTouches()) return small;
        } else if (!small && isNear(*node, point)) {
            small = node;
        }
    }
    return small;
}

std::vector<TouchDispatcher::Target> TouchDispatcher::targetsAt(Vec2 point) const {
    std::vector<Target> hearers;
    auto addArea = [&](Node& node, bool covered) {
        DragArea* area = areaOf(node);
        if (!area || !acceptsTouch(node) || isInUse(area)) return;
        hearers.push_back({.role = Target::Role::area, .node = &node, .area = area, .covered = covered});
    };
    const std::vector<Ref<Node>> nodes = topmostFirst();
    const Node* beside = besideFinger(nodes, point);
    for (const Ref<Node>& node : nodes) {
        if (node->touchPart() && node->running()) {
            for (const auto& listener : node->touchPart()->listeners) {
                hearers.push_back({.role = Target::Role::listener, .node = node, .listener = listener});
            }
        }
        if (!hit(*node, point) && node != beside) continue;
        bool swallows = node->swallowsTouches();
        hearers.push_back({.role = Target::Role::widget, .node = node, .swallows = swallows});
        addArea(*node, false);
        if (!swallows) continue;
        // Lists can be dragged from the widgets inside them.
        for (Node* around = node->parent(); around; around = around->parent()) addArea(*around, true);
        break;
    }
    return hearers;
}

// --- Telling them

// False for those that went meanwhile. One that was taken out of the scene for a while lets go of the touch.
bool TouchDispatcher::isListening(Finger& finger, Target& hearer) {
    if (!hearer.dropped && !(hearer.node && hearer.node->running())) dropTarget(finger, hearer);
    return !hearer.dropped && (!hearer.listener || hearer.listener->active);
}

void TouchDispatcher::dropTarget(Finger& finger, Target& hearer) {
    if (std::exchange(hearer.dropped, true) || !isValid(hearer.node)) return;
    if (hearer.role == Target::Role::widget) showPressed(hearer, false);
    if (hearer.role != Target::Role::area) return;
    bool dragged = finger.dragging == hearer.area;
    if (dragged) finger.dragging = nullptr;
    guarded("touch",
            [&] { dragged ? hearer.area->dragEnded(finger.touch, true) : hearer.area->touchUp(finger.touch); });
}

void TouchDispatcher::showPressed(Target& hearer, bool down) {
    if (hearer.pressed == down || !hearer.node) return;
    hearer.pressed = down;
    hearer.node->pressChanged(down);
}

void TouchDispatcher::notify(const Finger& finger, const Target& hearer, TouchPhase phase) {
    Ref<Node> node = hearer.node.get();
    Touch touch = finger.touch;
    guarded("touch", [&] { node->handleTouch(phase, touch); });
    if (!hearer.dropped && node->isValid() && node->touchPart()) node->touchPart()->phases.call("touch", phase, touch);
}

// --- The life of a touch

std::shared_ptr<TouchDispatcher::Finger> TouchDispatcher::fingerOf(int id) const {
    auto found = std::find_if(fingers_.begin(), fingers_.end(), [&](const auto& f) { return f->touch.finger == id; });
    return found == fingers_.end() ? nullptr : *found;
}

void TouchDispatcher::touch(int id, TouchPhase phase, Vec2 point) {
    std::shared_ptr<Finger> finger = fingerOf(id);
    if (phase == TouchPhase::began) {
        if (finger) end(*finger, true);  // its end got lost
        if (auto wheel = fingerOf(kWheelFinger)) end(*wheel, true);
        if (fingers_.empty() || multiTouch_) begin(id, point);
        return;
    }
    // In a match, one that still lies there after a page of the phone has cancelled it may be taken up.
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
    std::vector<Target> claims = targetsAt(point);
    finger->targets.reserve(claims.size());
    fingers_.push_back(finger);

    // A press beside the field that is being edited belongs to what it hit, then ends the editing, then takes effect: a
    // tap on "send" reads the finished text.
    TextField* field = TextField::active();
    auto onField = [&](const Target& claim) { return claim.role == Target::Role::widget && claim.node.get() == field; };
    if (field && std::none_of(claims.begin(), claims.end(), onField)) field->finish();

    for (const Target& claim : claims) {
        if (finger->ending) break;
        if (!claim.node || !claim.node->running()) continue;
        finger->targets.push_back(claim);
        if (!beginFor(*finger, finger->targets.back())) break;
    }
}

// False: those below hear nothing.
bool TouchDispatcher::beginFor(Finger& finger, Target& hearer) {
    Touch touch = finger.touch;
    if (hearer.role == Target::Role::listener) {
        auto listener = hearer.listener;
        bool claimed = listener->active;
        if (claimed && listener->hooks.began) {
            claimed = false;
            guarded("touch", [&] { claimed = listener->hooks.began(touch); });
        }
        if (!claimed) hearer.dropped = true;
        return !claimed || !listener->hooks.swallow;
    }
    if (!acceptsTouch(*hearer.node.get())) {  // switched off by one that heard before
        hearer.dropped = true;
    } else if (hearer.role == Target::Role::widget) {
        showPressed(hearer, true);
        notify(finger, hearer, TouchPhase::began);
    } else {
        guarded("touch", [&] {
            hearer.canDrag = hearer.area->canDrag(touch);
            finger.tap.stoppedGlide |= hearer.area->touchDown(touch);
        });
    }
    return true;
}

void TouchDispatcher::move(Finger& finger, Vec2 point) {
    finger.touch.previous = std::exchange(finger.touch.point, point);
    DragArea* dragged = finger.dragging;
    if (!dragged && !finger.dragKept) offerDrag(finger);
    Touch touch = finger.touch;
    for (Target& hearer : finger.targets) {
        if (!isListening(finger, hearer)) continue;
        if (hearer.role == Target::Role::listener) {
            auto listener = hearer.listener;
            if (listener->hooks.moved) guarded("touch", [&] { listener->hooks.moved(touch); });
        } else if (hearer.role == Target::Role::widget) {
            showPressed(hearer, hearer.canClick && isOnOrNear(*hearer.node.get(), point));
            notify(finger, hearer, TouchPhase::moved);
        } else if (hearer.area == dragged) {
            guarded("touch", [&] { dragged->dragMoved(touch); });
        }
    }
}

// The main direction of the finger's way is offered first: a sideways strip in an upright list gets
// the sideways drags only.
void TouchDispatcher::offerDrag(Finger& finger) {
    Vec2 way = finger.touch.point - finger.touch.start;
    Vec2 across{way.x, 0}, up{0, way.y};
    bool sideways = std::abs(way.x) >= std::abs(way.y);
    for (Vec2 part : {sideways ? across : up, sideways ? up : across}) {
        for (size_t i = 0; i < finger.targets.size(); ++i) {
            Target& hearer = finger.targets[i];
            if (!isListening(finger, hearer)) continue;
            if (hearer.role == Target::Role::widget && part.length() >= kDragThreshold &&
                hearer.node->keepsDrag(part)) {
                finger.dragKept = true;
                return;
            }
            if (hearer.role == Target::Role::area && hearer.canDrag && hearer.area->takesDrag(part))
                return takeDrag(finger, i);
        }
    }
}

// Swallowing widgets above the list and all widgets below it lose the touch; the others go on hearing
// it, but are not clicked.
void TouchDispatcher::takeDrag(Finger& finger, size_t index) {
    DragArea* area = finger.dragging = finger.targets[index].area;
    Node* list = finger.targets[index].node.get();
    for (size_t i = 0; i < finger.targets.size(); ++i) {
        Target& hearer = finger.targets[i];
        if (i == index || !isListening(finger, hearer)) continue;
        if (hearer.role == Target::Role::area) dropTarget(finger, hearer);
        if (hearer.role != Target::Role::widget) continue;
        hearer.canClick = false;
        showPressed(hearer, false);
        if (hearer.node.get() == list || (i < index && !hearer.swallows)) continue;
        notify(finger, hearer, TouchPhase::cancelled);
        hearer.dropped = true;
    }
    Touch whole = finger.touch;
    whole.previous = whole.start;
    Touch atStart = whole;
    atStart.point = whole.start;
    if (finger.dragging) guarded("touch", [&] { area->dragBegan(atStart); });
    if (finger.dragging) guarded("touch", [&] { area->dragMoved(whole); });
}

// --- The mouse's wheel: a short drag by a finger of its own, which only the area that it scrolls hears of

// The main direction is offered first, or the one in which it already goes. Where nothing scrolls up and down, turning
// the wheel goes sideways.
void TouchDispatcher::wheel(Vec2 point, Vec2 notches) {
    const std::shared_ptr<Finger> finger = fingerOf(kWheelFinger);
    if (!finger && !fingers_.empty()) return;
    const Vec2 across{notches.x, 0}, up{0, notches.y}, turned{notches.y, 0};
    const bool sideways = finger ? finger->notches.x != 0 : std::abs(notches.x) > std::abs(notches.y);
    const std::vector<Target> hearers = targetsAt(point);
    for (Vec2 part : {sideways ? across : up, sideways ? up : turned, sideways ? turned : across}) {
        for (const Target& hearer : hearers) {
            if (hearer.area && hearer.area->wheelDistance(part)) return turnWheel(hearer, point, part);
        }
    }
    if (finger) end(*finger, true);
}

void TouchDispatcher::turnWheel(const Target& scrolled, Vec2 point, Vec2 notches) {
    std::shared_ptr<Finger> finger = fingerOf(kWheelFinger);
    const bool same = finger && finger->dragging == scrolled.area;
    Vec2 ahead = same ? finger->notches : Vec2{};
    if (ahead.x * notches.x < 0 || ahead.y * notches.y < 0) ahead = {};
    ahead += notches;
    if (double all = ahead.length(); all > kMaxNotches) ahead = ahead * (kMaxNotches / all);
    // No finger goes so far without being lifted, and some lists count on it.
    if (finger && (!same || (finger->touch.point - finger->touch.start).length() > Stage::size().height)) {
        end(*finger, true);
        finger = nullptr;
    }
    if (!finger) {
        if (!scrolled.node || !scrolled.node->running()) return;
        finger = fingers_.emplace_back(std::make_shared<Finger>());
        finger->touch = {.finger = kWheelFinger, .start = point, .point = point, .previous = point};
        finger->targets.push_back(scrolled);
        beginFor(*finger, finger->targets.front());
        takeDrag(*finger, 0);
        rollWheel(finger);
    }
    finger->notches = ahead;
    finger->ticks = kWheelTicks;
}

// On with each tick, ever slower.
void TouchDispatcher::rollWheel(const std::shared_ptr<Finger>& finger) {
    Loop::postInput([this, rolling = std::weak_ptr(finger)] {
        const std::shared_ptr<Finger> finger = rolling.lock();
        if (!finger) return;
        const auto way = finger->dragging ? finger->dragging->wheelDistance(finger->notches) : std::nullopt;
        if (!way) return end(*finger, true);
        const double share = (2.0 * finger->ticks - 1) / (finger->ticks * finger->ticks);  // all with the last tick
        finger->notches = finger->notches * (1 - share);
        move(*finger, finger->touch.point + *way * share);
        if (--finger->ticks == 0) return end(*finger, true);
        rollWheel(finger);
    });
}

void TouchDispatcher::end(Finger& finger, bool cancelled) {
    if (std::exchange(finger.ending, true)) return;
    taps_.begin();
    for (Target& hearer : finger.targets) {
        if (isListening(finger, hearer)) endFor(finger, hearer, cancelled);
    }
    taps_.end(std::move(finger.tap), finger.touch.point);
    std::erase_if(fingers_, [&](const auto& f) { return f.get() == &finger; });
}

void TouchDispatcher::endFor(Finger& finger, Target& hearer, bool cancelled) {
    Touch touch = finger.touch;
    Ref<Node> node = hearer.node.get();
    const bool inside = !cancelled && hearer.role != Target::Role::listener && isOnOrNear(*node, touch.point);
    const bool clicks =
        inside && hearer.canClick && !hearer.covered && !finger.dragging && taps_.click(finger.tap, *node, touch.point);
    switch (hearer.role) {
        case Target::Role::listener: {
            auto listener = hearer.listener;
            const auto& hook = cancelled ? listener->hooks.cancelled : listener->hooks.ended;
            if (hook) guarded("touch", [&] { hook(touch); });
            break;
        }
        case Target::Role::widget:
            showPressed(hearer, false);
            notify(finger, hearer, inside ? TouchPhase::ended : TouchPhase::cancelled);
            if (clicks && !hearer.dropped) click(node);
            break;
        case Target::Role::area:
            if (finger.dragging == hearer.area) {
                finger.dragging = nullptr;
                guarded("touch", [&] { hearer.area->dragEnded(touch, cancelled); });
                break;
            }
            touch.tap = clicks;
            guarded("touch", [&] { hearer.area->touchUp(touch); });
            break;
    }
    hearer.dropped = true;
}

// The touch handler may have removed the widget or switched it off, and so may its own.
void TouchDispatcher::click(Ref<Node> node) {
    if (acceptsTouch(*node) && node->acceptClick() && node->isValid() && node->touchPart())
        node->touchPart()->click.call("click");
}

void TouchDispatcher::cancelAll() {
    for (const auto& finger : std::vector(fingers_)) end(*finger, true);
}

// What a finger moves while nobody asks for it is no pull: it starts anew where it lies then.
std::optional<Touch> TouchDispatcher::adoptTouch(Node& widget) {
    std::optional<Touch> taken;
    for (const auto& finger : std::vector(fingers_)) {
        Touch& touch = finger->touch;
        auto heard = [&](Target& hearer) {
            return isListening(*finger, hearer) && (hearer.listener || acceptsTouch(*hearer.node.get()));
        };
        const bool free =
            std::ranges::none_of(finger->targets, heard) && std::ranges::count(widgetsAt(touch.point), &widget);
        if (!free) continue;
        if (finger->lastFreeTick + 1 < Loop::tickNumber()) touch.start = touch.point;
        const bool pulled = !taken && (touch.point - touch.start).length() >= kDragThreshold;
        finger->lastFreeTick = pulled ? 0 : Loop::tickNumber();
        if (!pulled) continue;
        finger->targets.push_back({.role = Target::Role::widget, .node = &widget, .canClick = false});
        taken = touch;
    }
    return taken;
}

// After a match, one that was cancelled there and still lies on the screen keeps no other from being heard.
void TouchDispatcher::setMultiTouch(bool on) {
    multiTouch_ = on;
    if (!on) std::erase_if(fingers_, [](const auto& finger) { return finger->hearers.empty(); });
}

void TouchDispatcher::reset() {
    fingers_.clear();
    taps_.reset();
    multiTouch_ = false;
}

// --- Those that go

void TouchDispatcher::releaseTouches(Node& node, bool removed) {
    for (const auto& finger : std::vector(fingers_)) {
        for (Target& hearer : finger->targets) {
            if (hearer.node.get() != &node || hearer.role == Target::Role::listener) continue;
            if (removed) {
                showPressed(hearer, false);
                hearer.dropped = true;
                if (finger->dragging == hearer.area) finger->dragging = nullptr;
            } else {
                dropTarget(*finger, hearer);
            }
        }
    }
}

void TouchDispatcher::addDragArea(DragArea* area) { areas_[&area->dragNode()] = area; }

void TouchDispatcher::removeDragArea(DragArea* area) {
    std::erase_if(areas_, [&](const auto& entry) { return entry.second == area; });
    for (const auto& finger : fingers_) {
        if (finger->dragging == area) finger->dragging = nullptr;
        for (Target& hearer : finger->targets) {
            if (hearer.area == area) hearer.dropped = true;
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
