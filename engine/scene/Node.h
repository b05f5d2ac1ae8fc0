#pragma once
// The scene graph. A node has a place, a size, children, and everything that runs on it: actions, schedules, touch and
// event listeners. They end when the node is removed. Everything visible derives from Node and draws itself in `draw`.
//
// Life: `addChild` below the running scene runs `onEnter` inside the call (parents before children); `remove` runs
// `onExit` inside the call (children before parents), then ends the subtree's actions, schedules and listeners. The
// memory goes at the end of the tick, so a node may remove itself, its parent or its whole screen inside its own
// callback and go on.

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
    void addChild(Ref<Node> child);                  // keeps the child's own order
    void addChild(Ref<Node> child, int order);
    template <class T = Node, class... Args>
    T* add(Args&&... args) {
        auto child = make<T>(std::forward<Args>(args)...);
        addChild(child);
        return child;
    }
    void remove();  // for good: all that runs on the subtree ends
    void removeChildren();
    // Where children from outside stand: a scrolling widget takes them into its content. `addChild`, `removeChildren`,
    // `child` and paths go there by themselves; `children` lists the widget's own parts.
    virtual Node* contentNode() { return this; }
    Ref<Node> detach();  // for a while: listeners and schedules are silent until it enters again; actions end
    void reparent(Node* parent);

    CheckedPtr<Node> child(std::string_view name) const;  // direct ones only
    CheckedPtr<Node> child(int tag) const;
    template <class T>
    CheckedPtr<T> child(std::string_view name) const {
        return dynamic_cast<T*>(child(name).get());
    }
    // A plain name is searched depth first. "a/b/c" follows children, through those without a name; its beginning may
    // stand anywhere below. Never finds this node itself; null if absent.
    CheckedPtr<Node> find(std::string_view pathOrName) const;
    template <class T>
    CheckedPtr<T> find(std::string_view pathOrName) const {
        return dynamic_cast<T*>(find(pathOrName).get());
    }
    bool isPartOf(const Node* ancestor) const;  // also true for the node itself

    bool running() const { return running_; }   // below the running scene
    bool isValid() const { return !removed_; }  // true until removed, also before the first entering

    virtual void onEnter() {}
    virtual void onExit() {}
    void whenEntered(std::function<void()> hook);  // further hooks, run after the node's own
    void whenExited(std::function<void()> hook);

    // A new subtree with the same look: names, tags, sizes, fonts, visibility. No actions, no schedules, no event
    // listeners; touch and click handlers only with `handlers`.
    Ref<Node> clone(bool handlers = false) const;

    // --- Place. Positions count from the parent's bottom left, y up.
    Vec2 position() const { return position_; }
    double x() const { return position_.x; }
    double y() const { return position_.y; }
    void setPosition(Vec2 p);
    void setX(double x) { setPosition({x, position_.y}); }
    void setY(double y) { setPosition({position_.x, y}); }
    Vec2 anchor() const { return anchor_; }  // as a share of the size; default the centre
    void setAnchor(Vec2 a);
    const Size& size() const { return size_; }
    double width() const { return size_.width; }
    double height() const { return size_.height; }
    virtual void setSize(Size s);
    double scaleX() const { return scale_.x; }
    double scaleY() const { return scale_.y; }
    void setScale(double both) { setScale(both, both); }
    void setScale(double x, double y);             // negative mirrors
    double rotation() const { return rotation_; }  // clockwise, in degrees
    void setRotation(double degrees);

    Transform toParent() const;
    Transform toWorld() const;
    Vec2 worldPoint(Vec2 own) const { return toWorld().apply(own); }
    Vec2 localPoint(Vec2 world) const;     // (0, 0) below a scale of 0
    Rect box() const;                      // in the parent's points, rotation left out
    bool containsPoint(Vec2 world) const;  // inside its touch box, seen through every parent's scale, rotation and clip
    // Where it can be touched, in its own points: a slider's thumb stands out of its size.
    virtual Rect touchBox() const { return {0, 0, size_.width, size_.height}; }

    // --- Look. Opacity, tint, grey and visibility reach the children.
    bool visible() const { return visible_; }
    void setVisible(bool on) { visible_ = on; }
    bool visibleInTree() const;               // visible, and every parent too
    int opacity() const { return opacity_; }  // 0..255
    void setOpacity(int o) { opacity_ = std::clamp(o, 0, 255); }
    Color tint() const { return tint_; }
    void setTint(Color c) { tint_ = c; }
    bool grey() const { return grey_; }
    void setGrey(bool on) { grey_ = on; }
    bool clipping() const { return clipping_; }  // cuts the children at its own edges
    void setClipping(bool on) { clipping_ = on; }

    // Among its siblings; ties in order of adding; negative: behind the parent's picture.
    int order() const { return order_; }
    void setOrder(int order);
    // Goes before tree order in the whole scene; not inherited by children.
    int globalOrder() const { return globalOrder_; }
    virtual void setGlobalOrder(int order) { globalOrder_ = order; }

    // What a layout keeps with each node it made (its place in words, its sprite sheets), for the node's life. Clones
    // share it.
    const Ref<RefCounted>& layoutData() const { return layoutData_; }
    void setLayoutData(Ref<RefCounted> made) { layoutData_ = std::move(made); }

    virtual void draw(Canvas&) {}  // the node's own picture, in its own points
    virtual void layoutTick() {}   // after the game's code in a tick in which `requestLayout` was called, while running
    void requestLayout();

    // --- Actions (Action.h). They wait while the node is outside the running scene.
    Ref<Action> run(Ref<Action> action);
    void stop(Action* action);
    void stopActions();
    bool hasActions() const;

    // --- Schedules (Schedule.h). `every`: calls `fn` each `seconds` (0: each tick) with the time since the last call.
    int every(double seconds, std::function<void(double)> fn);
    int after(double seconds, std::function<void()> fn);  // once
    void cancel(int schedule);                            // harmless for a spent handle
    void onTick(std::function<void(double)> fn);          // one a node: a second replaces the first; empty ends it

    // --- Touch (Touch.h). Off until a handler is set or the layout says so.
    void onClick(std::function<void()> fn);  // pressed and released inside; replaces the former
    void onTouch(std::function<void(TouchPhase, const Touch&)> fn);
    void setTouchEnabled(bool on);
    bool touchEnabled() const;
    void setEnabled(bool on);  // the second switch: a disabled widget and all in it take nothing, and a button shows it
    bool enabled() const;
    void setSwallowTouches(bool on);  // default on: nodes below hear nothing
    bool swallowsTouches() const;
    // A second tap would harm: it pays, deletes, leaves or begins a match, though no price tells. See TapWindow.h.
    void setFinal(bool on);
    bool isFinal() const;
    // Hears touches anywhere on the screen in drawing order, also while the node is hidden, and judges for itself. What
    // a node above it swallows does not come here. See Touch.h.
    void listenTouch(TouchListener listener);

    // --- Keys (Touch.h): heard while running, topmost first; none stops another.
    void onKey(std::function<void(int key, bool down)> fn);

    TouchPart* touchPart() const { return touch_.get(); }
    NodeRuntime* runtime() const { return runtime_.get(); }
    NodeRuntime& needRuntime();

protected:
    ~Node() override;
    virtual Ref<Node> newInstance() const { return make<Node>(); }  // an empty node of the same class
    virtual void copyLook(const Node& from, bool handlers);         // this class's own fields; call the parent's first
    virtual void copyChildren(const Node& from, bool handlers);     // for widgets that make some children themselves
    virtual void pressChanged(bool) {}                              // a finger went down on it, or left it
    virtual void handleTouch(TouchPhase, const Touch&) {}           // the widget's own part, before the handlers
    virtual bool keepsDrag(Vec2) const { return false; }            // lists around it leave a drag this way to it
    virtual void enabledChanged() {}
    virtual bool acceptClick() { return true; }  // last word on a click
    friend class TouchDispatcher;

    // Draws it and its children larger around its middle. Places, sizes and touches know nothing of it.
    void setPress(double zoom, double sink) {
        zoom_ = zoom, sink_ = sink;
    }  // how a pressed widget is drawn: larger, lower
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
    void markRemoved(bool gone);
    void stopTreeActions();
    void cleanTree();
    void dropFromParent();
    void visit(Canvas&, const DrawState&);

    std::string name_;
    Node* parent_ = nullptr;
    mutable std::vector<Ref<Node>> children_;
    mutable bool unsorted_ = false;
    bool running_ = false;  // may run: below the running scene, and not on its way out
    bool entered_ = false;  // its enter hook was called, its exit hook not yet
    bool removed_ = false, visible_ = true, grey_ = false, clipping_ = false;
    mutable bool transformDirty_ = true;
    unsigned arrival_ = 0;  // settles ties among siblings
    int tag_ = 0, order_ = 0, globalOrder_ = 0, opacity_ = 255;
    Color tint_;
    Vec2 position_, anchor_{0.5, 0.5}, scale_{1, 1};
    Size size_;
    double rotation_ = 0, zoom_ = 1, sink_ = 0;
    mutable Transform toParent_;
    std::unique_ptr<NodeRuntime> runtime_;  // what runs on it: most nodes have nothing
    std::unique_ptr<TouchPart> touch_;
    Ref<RefCounted> layoutData_;
};

// `fn`, but doing nothing once the node has been removed. For code that touches the screen; what must still credit the
// player is never wrapped in it.
template <class F>
auto ifValid(Node* node, F fn) {
    return [look = Weak<Node>(node), fn = std::move(fn)](auto&&... args) mutable {
        if (look && look->isValid()) fn(std::forward<decltype(args)>(args)...);
    };
}
inline bool isValid(const Weak<Node>& node) { return node && node->isValid(); }

// Whether `a` is drawn above `b` in the running scene.
bool isDrawnAbove(const Node& a, const Node& b);
