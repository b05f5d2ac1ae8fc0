/*
 * Keeps the scene graph: links between parents and children, entering and leaving the running
 * scene, search, geometry and drawing. `addChild` links a child and, under a running parent,
 * enters its subtree at once. `remove` and `detach` first clear the subtree's `running_` flags,
 * then run the exit hooks and unlink the node last. Hooks may change the tree while it is being
 * walked, so those walks go over copies of the lists and check the flags again after each
 * callback. Child lists and transforms are only marked as stale by changes and brought up to date
 * when next read.
 */
#include "engine/scene/Node.h"

#include <algorithm>

#include "engine/base/Guard.h"
#include "engine/draw/Canvas.h"
#include "engine/input/TouchPart.h"
#include "engine/scene/Loop.h"
#include "engine/scene/NodeRuntime.h"

namespace {
// Shared by all nodes, so that a later addition gets a higher number, whichever parent it goes to.
unsigned additions = 0;

// Treats 255 as a factor of 1 and rounds down: 128 with 128 gives 16384 / 255 = 64, while 255
// leaves the other value unchanged.
Color multiplied(Color a, Color b) {
    return {uint8_t(a.r * b.r / 255), uint8_t(a.g * b.g / 255), uint8_t(a.b * b.b / 255), uint8_t(a.a * b.a / 255)};
}

const std::vector<Ref<Node>>& contentOf(const Node& node) { return const_cast<Node&>(node).contentNode()->children(); }

// Goes through a copy, because a hook may register another hook on the same node. The new one
// first runs the next time.
void callAll(const char* where, const std::vector<std::function<void()>>& hooks) {
    for (const auto& hook : std::vector(hooks)) guarded(where, hook);
}
}  // namespace

Node::Node() = default;

// A child can outlive its parent if someone else holds a `Ref` to it, so its raw parent pointer
// must be cleared. Runs, timers and listeners are ended here too, as they refer to this node.
Node::~Node() {
    for (const Ref<Node>& child : children_) child->parent_ = nullptr;
    if (runtime_) {
        Actions::stopAll(*this);
        Timers::cancelAll(*this);
        Events::removeListeners(*this);
    }
    if (touch_) endTouches(*this);
}

// --- Tree

const std::vector<Ref<Node>>& Node::children() const {
    // `std::sort` doesn't keep equal elements in place, so the addition number decides between
    // equal orders.
    if (unsorted_) {
        std::sort(children_.begin(), children_.end(), [](const Ref<Node>& a, const Ref<Node>& b) {
            return a->order_ != b->order_ ? a->order_ < b->order_ : a->additionNumber_ < b->additionNumber_;
        });
        unsorted_ = false;
    }
    return children_;
}

// Sets the order first, because the other `addChild` compares it with the last sibling to see
// whether the list needs sorting.
void Node::addChild(Ref<Node> child, int order) {
    if (!child) return;
    child->setOrder(order);
    addChild(std::move(child));
}

void Node::addChild(Ref<Node> child) {
    if (Node* content = contentNode(); content != this) return content->addChild(std::move(child));
    // Adding an ancestor would make a cycle, and walks up the parents would never end.
    if (!child || child == this || isPartOf(child)) return;
    // This also applies if the child is already here: it then moves behind its siblings of the
    // same order in the list and is drawn after them.
    if (child->parent_) child->detach();
    child->parent_ = this;
    child->additionNumber_ = ++additions;
    // The new child has the highest number, so only a lower order breaks the sorting. After orders
    // 0 and 5, adding 5 keeps the list sorted, but adding 3 does not.
    if (!children_.empty() && children_.back()->order_ > child->order_) unsorted_ = true;
    children_.push_back(child);
    // A removed node becomes valid again under a valid parent, and a valid one becomes removed
    // under a removed parent. What `cleanTree` has ended doesn't come back.
    if (child->removed_ != removed_) child->markRemoved(removed_);
    if (running_) child->enterTree();
}

// The subtree is marked before the exit hooks run, so they already see `isValid()` as false.
// Cleaning comes after them and so also ends what they have started. If a hook calls `remove`
// again, the inner call only unlinks the node, and the outer one then finds no parent.
void Node::remove() {
    if (!parent_) return;
    Ref<Node> keepAlive(this);
    Loop::freeLater(keepAlive);
    if (!removed_) {
        markRemoved(true);
        if (entered_) exitTree();
        cleanTree();
    }
    dropFromParent();
}

void Node::removeChildren() {
    if (Node* content = contentNode(); content != this) return content->removeChildren();
    // An exit hook may remove or move siblings, so each child's parent is checked before its
    // removal.
    for (const Ref<Node>& child : std::vector(children_)) {
        if (child->parent_ == this) child->remove();
    }
}

// Unlike `remove`, leaves `removed_` alone, so the node stays valid and keeps its timers and
// listeners. A node without a parent is returned as it is, with its actions still there.
Ref<Node> Node::detach() {
    Ref<Node> keepAlive(this);
    if (!parent_) return keepAlive;
    Loop::freeLater(keepAlive);
    if (entered_) {
        markStopped();
        exitTree();
    }
    stopTreeActions();
    dropFromParent();
    return keepAlive;
}

void Node::reparent(Node* parent) {
    // Must come before `detach`: `addChild` would refuse such a parent too, but by then the node
    // would have lost its old place.
    if (!parent || parent->isPartOf(this)) return;
    parent->addChild(detach());
}

// The caller must hold a `Ref` to this node, since erasing the parent's entry may drop the last
// other one.
void Node::dropFromParent() {
    if (!parent_) return;
    auto& siblings = parent_->children_;
    parent_ = nullptr;
    siblings.erase(std::find(siblings.begin(), siblings.end(), Ref<Node>(this)));
}

// If several children share the name, the one drawn first is returned.
CheckedPtr<Node> Node::child(std::string_view name) const {
    for (const Ref<Node>& child : contentOf(*this)) {
        if (child->name_ == name) return child.get();
    }
    return nullptr;
}

CheckedPtr<Node> Node::child(int tag) const {
    for (const Ref<Node>& child : contentOf(*this)) {
        if (child->tag_ == tag) return child.get();
    }
    return nullptr;
}

// Finds the next node of a path. Also searches below children without a name, such as the rows and columns of a layout.
const Node* Node::childOnPath(std::string_view name) const {
    // A direct child wins over one below a nameless sibling.
    if (const Node* found = child(name)) return found;
    for (const Ref<Node>& child : contentOf(*this)) {
        if (!child->name_.empty()) continue;
        if (const Node* found = child->childOnPath(name)) return found;
    }
    return nullptr;
}

// For "a/b", the first round takes "a" and cuts two characters; the second takes "b" and cuts only
// the one that is left. An empty path gives this node.
const Node* Node::followPath(std::string_view path) const {
    const Node* node = this;
    while (node && !path.empty()) {
        const size_t slash = std::min(path.find('/'), path.size());
        node = node->childOnPath(path.substr(0, slash));
        path.remove_prefix(std::min(slash + 1, path.size()));
    }
    return node;
}

CheckedPtr<Node> Node::find(std::string_view pathOrName) const {
    if (pathOrName.empty()) return nullptr;
    if (const size_t slash = pathOrName.find('/'); slash != pathOrName.npos) {
        if (const Node* found = followPath(pathOrName)) return const_cast<Node*>(found);
        // The path doesn't start here, so its first name is searched at any depth. Only the first
        // node found with that name is tried for the rest.
        const Node* start = find(pathOrName.substr(0, slash));
        return start ? const_cast<Node*>(start->followPath(pathOrName.substr(slash + 1))) : nullptr;
    }
    // Uses `children`, not the content node, so a widget's own parts are found as well. A match
    // deep inside the first child comes before a direct second child.
    for (const Ref<Node>& child : children()) {
        if (child->name_ == pathOrName) return child.get();
        if (Node* found = child->find(pathOrName)) return found;
    }
    return nullptr;
}

bool Node::isPartOf(const Node* ancestor) const {
    for (const Node* at = this; at; at = at->parent_) {
        if (at == ancestor) return true;
    }
    return false;
}

// --- Entering and leaving the scene

void Node::markRemoved(bool removed) {
    removed_ = removed;
    if (removed) running_ = false;
    for (const Ref<Node>& child : children_) child->markRemoved(removed);
}

void Node::markStopped() {
    running_ = false;
    for (const Ref<Node>& child : children_) child->markStopped();
}

void Node::enterTree() {
    // A child added in its parent's `onEnter` has already entered by the time the parent's loop
    // reaches it.
    if (entered_ || removed_) return;
    Ref<Node> keepAlive(this);
    entered_ = running_ = true;
    if (runtime_) {
        // Counts the start from this tick, so that nothing fires in the tick of entering. The
        // elapsed time of a timer is kept, so it continues where it paused.
        for (ActionRun* run : runtime_->actions) run->startTick = Loop::tickNumber();
        for (Timer* timer : runtime_->timers) timer->startTick = Loop::tickNumber();
    }
    guarded("enter hook", [this] { onEnter(); });
    // `onEnter` may have removed or detached this node; its hooks and children are then skipped.
    if (runtime_ && running_) callAll("enter hook", runtime_->enterHooks);
    for (const Ref<Node>& child : std::vector(children())) {
        if (running_ && child->parent_ == this) child->enterTree();
    }
}

void Node::exitTree() {
    if (!entered_) return;
    for (const Ref<Node>& child : std::vector(children())) child->exitTree();
    // Cleared before the callbacks, so that a nested call returns at once and `onExit` runs once
    // per entry.
    entered_ = running_ = false;
    guarded("exit hook", [this] { onExit(); });
    if (runtime_) callAll("exit hook", runtime_->exitHooks);
}

void Node::stopTreeActions() {
    if (runtime_) Actions::stopAll(*this);
    for (const Ref<Node>& child : children_) child->stopTreeActions();
}

void Node::cleanTree() {
    if (runtime_) {
        Actions::stopAll(*this);
        Timers::cancelAll(*this);
        Events::removeListeners(*this);
    }
    if (touch_) endTouches(*this);
    for (const Ref<Node>& child : children_) child->cleanTree();
}

NodeRuntime& Node::needRuntime() {
    if (!runtime_) runtime_ = std::make_unique<NodeRuntime>();
    return *runtime_;
}

void Node::whenEntered(std::function<void()> hook) { needRuntime().enterHooks.push_back(std::move(hook)); }
void Node::whenExited(std::function<void()> hook) { needRuntime().exitHooks.push_back(std::move(hook)); }
void Node::requestLayout() { Loop::requestLayout(*this); }

Ref<Node> Node::clone(bool handlers) const {
    Ref<Node> copy = newInstance();
    copy->copyLook(*this, handlers);
    copy->copyChildren(*this, handlers);
    return copy;
}

// Order, size and global order go through their setters, two of which subclasses can override. The
// transform's other fields are copied directly, so it is marked as stale by hand.
void Node::copyLook(const Node& from, bool handlers) {
    name_ = from.name_;
    tag_ = from.tag_;
    setOrder(from.order_);
    setSize(from.size_);
    position_ = from.position_;
    anchor_ = from.anchor_;
    scale_ = from.scale_;
    rotation_ = from.rotation_;
    transformDirty_ = true;
    visible_ = from.visible_;
    grey_ = from.grey_;
    clipping_ = from.clipping_;
    opacity_ = from.opacity_;
    tint_ = from.tint_;
    layoutData_ = from.layoutData_;
    setGlobalOrder(from.globalOrder_);
    if (from.touch_) needTouch().copyFrom(*from.touch_, handlers);
}

void Node::copyChildren(const Node& from, bool handlers) {
    // Copies in drawing order, so the new addition numbers keep siblings of equal order in the
    // same sequence.
    for (const Ref<Node>& child : from.children()) addChild(child->clone(handlers));
}

// --- Geometry

void Node::setPosition(Vec2 p) {
    position_ = p;
    transformDirty_ = true;
}

void Node::setAnchor(Vec2 a) {
    anchor_ = a;
    transformDirty_ = true;
}

void Node::setSize(Size s) {
    size_ = s;
    transformDirty_ = true;
}

void Node::setScale(double x, double y) {
    scale_ = {x, y};
    transformDirty_ = true;
}

void Node::setRotation(double degrees) {
    rotation_ = degrees;
    transformDirty_ = true;
}

Transform Node::toParent() const {
    if (!transformDirty_) return toParent_;
    double cosine = 1, sine = 0;
    if (rotation_ != 0) {
        // Angles count clockwise but y points up, hence the minus sign.
        cosine = std::cos(-rotation_ * kPi / 180);
        sine = std::sin(-rotation_ * kPi / 180);
    }
    Transform& t = toParent_;
    t.a = cosine * scale_.x;
    t.b = sine * scale_.x;
    t.c = -sine * scale_.y;
    t.d = cosine * scale_.y;
    // Moves the origin so that the anchor lands on the position. With size 100 x 40, anchor 0.5,
    // scale 2 and position (200, 100), the corner goes to (200 - 2 * 50, 100 - 2 * 20) = (100,
    // 60).
    double ax = anchor_.x * size_.width, ay = anchor_.y * size_.height;
    t.tx = position_.x - t.a * ax - t.c * ay;
    t.ty = position_.y - t.b * ax - t.d * ay;
    transformDirty_ = false;
    return t;
}

Transform Node::toWorld() const {
    Transform t = toParent();
    for (const Node* at = parent_; at; at = at->parent_) t = at->toParent() * t;
    return t;
}

Vec2 Node::localPoint(Vec2 world) const {
    Transform t = toWorld();
    return t.isInvertible() ? t.inverse().apply(world) : Vec2{};
}

Rect Node::box() const {
    double w = size_.width * std::abs(scale_.x), h = size_.height * std::abs(scale_.y);
    // Mirroring swaps the sides of the anchor. Width 100, anchor 0.2, scale -1 and x 50 give a
    // left edge of 50 - 0.8 * 100 = -30.
    double ax = scale_.x < 0 ? 1 - anchor_.x : anchor_.x, ay = scale_.y < 0 ? 1 - anchor_.y : anchor_.y;
    return {position_.x - ax * w, position_.y - ay * h, w, h};
}

// Tests the point in the coordinates of each node concerned, so rotated areas work too. Ancestors
// count only if they clip, and with their plain size instead of their `touchBox`.
bool Node::containsPoint(Vec2 world) const {
    for (const Node* at = this; at; at = at->parent_) {
        if (at != this && !at->clipping_) continue;
        Transform t = at->toWorld();
        Rect area = at == this ? touchBox() : Rect{0, 0, at->size_.width, at->size_.height};
        if (!t.isInvertible() || !area.contains(t.inverse().apply(world))) return false;
    }
    return true;
}

// --- Look

bool Node::visibleInTree() const {
    for (const Node* at = this; at; at = at->parent_) {
        if (!at->visible_) return false;
    }
    return true;
}

void Node::setOrder(int order) {
    if (order_ == order) return;
    order_ = order;
    if (parent_) parent_->unsorted_ = true;
}

void Node::visit(Canvas& canvas, const DrawState& parentState) {
    if (!visible_ || opacity_ == 0) return;
    DrawState state;
    state.toWorld = parentState.toWorld * toParent();
    if (zoom_ != 1 || sink_ != 0) {
        // Keeps the centre in place: width 100 and zoom 0.9 give an offset of 5, so the picture
        // spans 5 to 95.
        double x = size_.width * (1 - zoom_) / 2, y = size_.height * (1 - zoom_) / 2 - sink_;
        state.toWorld = state.toWorld * Transform{zoom_, 0, 0, zoom_, x, y};
    }
    if (!state.toWorld.isInvertible()) return;
    state.clip = parentState.clip;
    state.opacity = parentState.opacity * opacity_ / 255;
    // A default tint counts as none and passes the parent's on.
    state.tint = tint_ == Color{} ? parentState.tint : multiplied(parentState.tint, tint_);
    state.grey = parentState.grey || grey_;

    // This is the live list, so `draw` must not add or remove children.
    const auto& childNodes = children();
    size_t next = 0;
    if (!childNodes.empty()) {
        DrawState childState = state;
        // Clips the children only; the node's own picture keeps the parent's clip.
        if (clipping_)
            childState.clip = state.clip.intersection(state.toWorld.boundsOf({0, 0, size_.width, size_.height}));
        for (; next < childNodes.size() && childNodes[next]->order_ < 0; ++next)
            childNodes[next]->visit(canvas, childState);
        // Set only now, because the children drawn before have set their own order and state on
        // the canvas.
        canvas.setOrder(globalOrder_);
        canvas.setState(state);
        draw(canvas);
        for (; next < childNodes.size(); ++next) childNodes[next]->visit(canvas, childState);
        return;
    }
    canvas.setOrder(globalOrder_);
    canvas.setState(state);
    draw(canvas);
}

bool isDrawnAbove(const Node& a, const Node& b) {
    if (&a == &b) return false;
    if (a.globalOrder_ != b.globalOrder_) return a.globalOrder_ > b.globalOrder_;
    auto pathFromRoot = [](const Node* at) {
        std::vector<const Node*> nodes;
        for (; at; at = at->parent_) nodes.push_back(at);
        std::reverse(nodes.begin(), nodes.end());
        return nodes;
    };
    // The first nodes at which the paths differ decide, not `a` and `b` themselves. If `a` lies in
    // a branch of order 1 and `b` in one of order 3, `b` is above, even if `a` has order 100.
    std::vector<const Node*> pathA = pathFromRoot(&a), pathB = pathFromRoot(&b);
    size_t i = 0;
    while (i < pathA.size() && i < pathB.size() && pathA[i] == pathB[i]) ++i;
    if (i == pathA.size()) return pathB[i]->order_ < 0;   // a is b's ancestor
    if (i == pathB.size()) return pathA[i]->order_ >= 0;  // b is a's ancestor
    if (pathA[i]->order_ != pathB[i]->order_) return pathA[i]->order_ > pathB[i]->order_;
    // The same tie-break as in `children`, so that this agrees with the drawing order.
    return pathA[i]->additionNumber_ > pathB[i]->additionNumber_;
}

// --- Actions and timers

Ref<Action> Node::run(Ref<Action> action) {
    if (action) {
        needRuntime();
        Actions::add(*this, action);
    }
    return action;
}
void Node::stop(Action* action) { Actions::stop(*this, action); }
void Node::stopActions() { Actions::stopAll(*this); }
bool Node::hasActions() const { return runtime_ && !runtime_->actions.empty(); }

int Node::every(double seconds, std::function<void(double)> fn) {
    needRuntime();
    return Timers::add(this, seconds, false, std::move(fn));
}
int Node::after(double seconds, std::function<void()> fn) {
    needRuntime();
    return Timers::add(this, seconds, true, [fn = std::move(fn)](double) { fn(); });
}
void Node::cancel(int timer) { Timers::cancel(timer); }
void Node::onTick(std::function<void(double)> fn) {
    // Ends the old timer even if `fn` is empty; 0 then records that there is none.
    Timers::cancel(needRuntime().tickTimer);
    runtime_->tickTimer = fn ? Timers::add(this, 0, false, std::move(fn)) : 0;
}
