#pragma once
// The base class of everything in the scene graph. A node has a position, a size and children. Actions, timers, touch
// handlers and event listeners belong to a node and end with it. Visible nodes override `draw`.
//
// In the running scene, `addChild` calls `onEnter` for the whole new subtree, parents before children. `remove` calls
// `onExit`, children before parents, and then ends everything that runs on the subtree. Its memory is freed at the end
// of the tick, so a node may remove itself, its parent or its whole screen in its own callback and continue.

#include <functional>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "engine/base/Geometry.h"
#include "engine/base/Ref.h"
#include "engine/scene/CheckedPtr.h"

class Action;
class Canvas;
class Node;
struct DrawState;
struct NodeRuntime;
struct TouchListener;
struct TouchPart;
struct Touch;
enum class TouchPhase : uint8_t;

class Node : public RefCounted {
public:
    Node();

    // --- Identity
    const std::string& name() const { return name_; }
    void setName(std::string name) { name_ = std::move(name); }
    int tag() const { return tag_; }
    void setTag(int tag) { tag_ = tag; }

    // --- Tree
    Node* parent() const { return parent_; }
    const std::vector<Ref<Node>>& children() const;  // in drawing order
    void addChild(Ref<Node> child);                  // keeps the child's own `order`
    void addChild(Ref<Node> child, int order);
    template <class T = Node, class... Args>
    T* add(Args&&... args) {
        auto child = make<T>(std::forward<Args>(args)...);
        addChild(child);
        return child;
    }
    void remove();  // ends everything that runs on the subtree
    void removeChildren();
    // The node that receives the children added from outside; a scrolling widget returns its content. `addChild`,
    // `removeChildren`, `child` and the paths in `find` use it. `children` lists the widget's own parts.
    virtual Node* contentNode() { return this; }
    // Takes the node out of the tree for a while. Its actions end; its timers, touch handlers and event listeners pause
    // until it enters the running scene again.
    Ref<Node> detach();
    void reparent(Node* parent);

    CheckedPtr<Node> child(std::string_view name) const;  // searches the direct children only
    CheckedPtr<Node> child(int tag) const;
    template <class T>
    CheckedPtr<T> child(std::string_view name) const {
        return dynamic_cast<T*>(child(name).get());
    }
    // Searches the whole subtree, depth first. In a path such as "a/b/c", each name is a child of the one before; nodes
    // without a name between them are skipped. The path may start at any depth. Never returns this node; null if not
    // found.
    CheckedPtr<Node> find(std::string_view pathOrName) const;
    template <class T>
    CheckedPtr<T> find(std::string_view pathOrName) const {
        return dynamic_cast<T*>(find(pathOrName).get());
    }
    bool isPartOf(const Node* ancestor) const;  // also true for the node itself

    bool isInScene() const { return running_; }  // in the running scene
    bool isValid() const { return !removed_; }   // not removed; also true before it first enters the scene

    virtual void onEnter() {}
    virtual void onExit() {}
    void whenEntered(std::function<void()> hook);  // called after `onEnter`; there can be several
    void whenExited(std::function<void()> hook);

    // Returns a copy of the subtree with the same names, tags and looks, but without actions, timers, event listeners
    // and key handlers. Copies click and touch handlers only if `handlers` is true.
    Ref<Node> clone(bool handlers = false) const;

    // --- Geometry. Positions count from the parent's bottom left corner, y up.
    Vec2 position() const { return position_; }
    double x() const { return position_.x; }
    double y() const { return position_.y; }
    void setPosition(Vec2 p);
    void setX(double x) { setPosition({x, position_.y}); }
    void setY(double y) { setPosition({position_.x, y}); }
    Vec2 anchor() const { return anchor_; }  // as a share of the size; the centre by default
    void setAnchor(Vec2 a);
    const Size& size() const { return size_; }
    double width() const { return size_.width; }
    double height() const { return size_.height; }
    virtual void setSize(Size s);
    double scaleX() const { return scale_.x; }
    double scaleY() const { return scale_.y; }
    void setScale(double both) { setScale(both, both); }
    void setScale(double x, double y);             // a negative scale mirrors the node
    double rotation() const { return rotation_; }  // clockwise, in degrees
    void setRotation(double degrees);

    Transform toParent() const;
    Transform toWorld() const;
    Vec2 worldPoint(Vec2 local) const { return toWorld().apply(local); }
    Vec2 localPoint(Vec2 world) const;     // (0, 0) if the node or a parent has a scale of 0
    Rect box() const;                      // in the parent's coordinates, without the rotation
    bool containsPoint(Vec2 world) const;  // whether `touchBox` contains the point and no parent clips it off there
    // The area that can be touched, in the node's own coordinates. A slider adds its thumb, which is higher than its
    // track.
    virtual Rect touchBox() const { return {0, 0, size_.width, size_.height}; }

    // --- Look. Opacity, tint, grey and visibility also apply to the children.
    bool visible() const { return visible_; }
    void setVisible(bool on) { visible_ = on; }
    bool visibleInTree() const;               // this node and all its parents are visible
    int opacity() const { return opacity_; }  // 0..255
    void setOpacity(int o) { opacity_ = std::clamp(o, 0, 255); }
    Color tint() const { return tint_; }
    void setTint(Color c) { tint_ = c; }
    bool grey() const { return grey_; }
    void setGrey(bool on) { grey_ = on; }
    bool clipping() const { return clipping_; }  // draws the children only inside this node's area
    void setClipping(bool on) { clipping_ = on; }

    // Drawing order among siblings. Siblings with the same order are drawn as they were added; those with a negative
    // order are drawn behind the parent's own picture.
    int order() const { return order_; }
    void setOrder(int order);
    // Drawing order in the whole scene. It takes precedence over the order in the tree. Children don't inherit it.
    int globalOrder() const { return globalOrder_; }
    virtual void setGlobalOrder(int order) { globalOrder_ = order; }

    // The layout loader's data about the node (engine/layout/LayoutData.h). Clones share it.
    const Ref<RefCounted>& layoutData() const { return layoutData_; }
    void setLayoutData(Ref<RefCounted> data) { layoutData_ = std::move(data); }

    virtual void draw(Canvas&) {}  // draws the node's own picture, in its own coordinates
    // Called at the end of a tick in which `requestLayout` was called, if the node is in the running scene.
    virtual void layoutTick() {}
    void requestLayout();

    // --- Actions (Action.h). They pause while the node is outside the running scene.
    Ref<Action> run(Ref<Action> action);
    void stop(Action* action);
    void stopActions();
    bool hasActions() const;

    // --- Timers. They work like those in Schedule.h, but pause while the node is outside the running scene.
    int every(double seconds, std::function<void(double)> fn);
    int after(double seconds, std::function<void()> fn);  // once
    void cancel(int timer);                               // does nothing if the timer has already ended
    // Replaces the previous `onTick` of this node. An empty `fn` removes it.
    void onTick(std::function<void(double)> fn);

    // --- Touch (Touch.h). A node can be touched once it has a click or touch handler, or if `setTouchEnabled` says so.
    void onClick(std::function<void()> fn);  // pressed and released inside the node; replaces the previous handler
    void onTouch(std::function<void(TouchPhase, const Touch&)> fn);
    void setTouchEnabled(bool on);
    bool touchEnabled() const;
    // A disabled widget and everything in it ignore touches, whatever `setTouchEnabled` says. Buttons, check boxes and
    // sliders then also look disabled.
    void setEnabled(bool on);
    bool enabled() const;
    void setSwallowTouches(bool on);  // on by default: nodes below don't get the touch
    bool swallowsTouches() const;
    // Protects a button without a price from an accidental second tap, because it pays, deletes, leaves or begins a
    // match. See TapWindow.h.
    void setFinal(bool on);
    bool isFinal() const;
    // Adds a listener that gets the touches on the whole screen, also while the node is hidden, and decides itself
    // which of them it claims. Touches that a widget drawn above the node has swallowed don't reach it.
    void listenTouch(TouchListener listener);

    // --- Keys (Touch.h). Every handler in the running scene gets each key, topmost node first.
    void onKey(std::function<void(int key, bool down)> fn);

    // For the engine's own code. Null if the node has none.
    TouchPart* touchPart() const { return touch_.get(); }
    NodeRuntime* runtime() const { return runtime_.get(); }
    NodeRuntime& needRuntime();  // creates it if the node has none

protected:
    ~Node() override;
    virtual Ref<Node> newInstance() const { return make<Node>(); }  // an empty node of the same class, for `clone`
    // Copies this class's own fields. Call the base class's first.
    virtual void copyLook(const Node& from, bool handlers);
    // Override it in widgets that create some children themselves.
    virtual void copyChildren(const Node& from, bool handlers);
    // Called with true when a finger presses the node, with false when it leaves the node or lets go.
    virtual void pressChanged(bool) {}
    // The widget's own reaction, called before the handler of `onTouch`.
    virtual void handleTouch(TouchPhase, const Touch&) {}
    // Returns true if a drag in this direction belongs to the widget. Lists around it then don't scroll.
    virtual bool keepsDrag(Vec2) const { return false; }
    virtual void enabledChanged() {}
    virtual bool acceptClick() { return true; }  // called before the click handler; false drops the click
    friend class TouchDispatcher;

    // Draws the node and its children `zoom` times as large around its centre, and `sink` points lower, as a pressed
    // widget looks. Positions, sizes and touch boxes don't change.
    void setPress(double zoom, double sink) {
        zoom_ = zoom;
        sink_ = sink;
    }
    double zoom() const { return zoom_; }

private:
    friend class Stage;
    friend bool isDrawnAbove(const Node&, const Node&);
    TouchPart& needTouch();
    void enterTree();
    void exitTree();
    const Node* childOnPath(std::string_view name) const;
    const Node* followPath(std::string_view path) const;
    void markStopped();
    void markRemoved(bool removed);
    void stopTreeActions();
    void cleanTree();
    void dropFromParent();
    void visit(Canvas&, const DrawState&);

    std::string name_;
    Node* parent_ = nullptr;
    mutable std::vector<Ref<Node>> children_;
    mutable bool unsorted_ = false;
    bool running_ = false;  // in the running scene, and not about to leave it
    bool entered_ = false;  // `onEnter` was called, and `onExit` not yet
    bool removed_ = false, visible_ = true, grey_ = false, clipping_ = false;
    mutable bool transformDirty_ = true;
    unsigned additionNumber_ = 0;  // decides the drawing order of siblings with the same `order_`
    int tag_ = 0, order_ = 0, globalOrder_ = 0, opacity_ = 255;
    Color tint_;
    Vec2 position_, anchor_{0.5, 0.5}, scale_{1, 1};
    Size size_;
    double rotation_ = 0, zoom_ = 1, sink_ = 0;
    mutable Transform toParent_;
    std::unique_ptr<NodeRuntime> runtime_;  // null for most nodes
    std::unique_ptr<TouchPart> touch_;
    Ref<RefCounted> layoutData_;
};

// Wraps `fn` so that it does nothing after the node has been removed. Use it for code that changes the screen, never
// for code that must still credit the player.
template <class F>
auto ifValid(Node* node, F fn) {
    return [weakNode = Weak<Node>(node), fn = std::move(fn)](auto&&... args) mutable {
        if (weakNode && weakNode->isValid()) fn(std::forward<decltype(args)>(args)...);
    };
}
inline bool isValid(const Weak<Node>& node) { return node && node->isValid(); }

// Whether `a` is drawn above `b` in the running scene.
bool isDrawnAbove(const Node& a, const Node& b);
