#pragma once
// Everything that scrolls: a free area, a list of nodes, pages, and a table that builds only the cells in view.
//
// The offset is where the content's bottom left stands in the view. y: 0 at the end of the content, negative before it,
// positive when pulled past it or when the content is lower than the view. x runs from 0 to negative.

#include <deque>
#include <functional>
#include <memory>
#include <vector>

#include "engine/input/Touch.h"
#include "engine/scene/Node.h"

class ScrollBar;
struct ScrollRange;

enum class Axis : uint8_t { vertical, horizontal, both };

class ScrollView : public Node, public DragArea {
public:
    enum class Event : uint8_t {
        moved,      // raised inside the call that moves, also by code
        dragBegan,  // before the content follows
        dragEnded,  // the finger let go; no glide follows when the handler scrolls or sets the offset
        atRest,     // once after each drag, glide or timed scroll, when nothing moves any more
    };

    explicit ScrollView(Axis axis = Axis::vertical);
    // Children stand here, also those that are added to the view itself. Its origin is the content's bottom left.
    Node* content() const { return content_; }
    Node* contentNode() override;
    Axis axis() const { return axis_; }
    Size innerSize() const { return content_->size(); }
    // At least the view's. Keeps the offset and each child's height above the bottom edge; a resting view that shows
    // the top of its content goes on showing the top.
    void setInnerSize(Size s);

    Vec2 offset() const { return content_->position(); }
    Vec2 minOffset() const;  // offset at the start (top) of an upright content, or at the right end of a sideways one
    Vec2 maxOffset() const;
    void setOffset(Vec2 offset);  // at once; ends a glide or bounce, a running drag goes on from there
    void scrollTo(Vec2 offset, double seconds, bool slowing = true);
    Vec2 percent() const;  // 0..100 on each axis with fractions; 0 when there is no range. y: 0 at the top
    void setPercent(Vec2 percent);
    void scrollToPercent(Vec2 percent, double seconds, bool slowing = true);
    void shift(Vec2 by);  // moves the offset under a running drag or fling, without a jump

    void setBounce(bool on);
    void setDraggable(bool on);  // off: only code scrolls
    void setBar(bool on);        // a thin line that fades out at rest; on by default for scroll views and lists
    bool dragging() const { return dragging_; }
    bool atRest() const { return !movedSinceRest_; }
    void onScroll(std::function<void(Event)> fn);

    void setSize(Size s) override;

    Node& dragNode() override { return *this; }
    bool canDrag(const Touch&) override;
    bool takesDrag(Vec2 moved) override;
    bool touchDown(const Touch&) override;
    void dragBegan(const Touch&) override;
    void dragMoved(const Touch&) override;
    void dragEnded(const Touch&, bool cancelled) override;
    void touchUp(const Touch&) override;
    std::optional<Vec2> wheelDistance(Vec2 notches) override;

protected:
    ~ScrollView() override;
    Ref<Node> newInstance() const override;
    void copyLook(const Node& from, bool handlers) override;
    void copyChildren(const Node& from, bool handlers) override;

    virtual void updateContentSize() {}   // code is about to scroll: the content's size must be right
    virtual void contentMoved() {}        // after each change of the offset, before the owner hears
    virtual void finishDrag(Vec2 speed);  // the finger has gone, in points a second: glides, bounces or rests
    virtual bool reportsMoves() const { return true; }
    virtual Size contentSizeFor(Size inner) const;     // what becomes of a size that the content should have
    virtual double wheelStep() const { return 0.25; }  // of the view: so far the wheel scrolls
    void notify(Event event);
    // A new size of the content, the offset moved by `by`. A drag or glide goes on, a resting view stays in its range.
    void reshape(Size inner, Vec2 by);
    double growthTo(Size inner) const;  // how much higher the content would become
    void showStart(Size inner);         // the same from the start of the content, telling nobody
    void notifyAtRest();                // tells that all is at rest, if it is and nobody was told
    bool moving() const;                // by itself, not by a finger
    // Brings a list of the content's children up to date: without those that have left, with those that were added.
    void syncChildren(std::vector<Ref<Node>>& children) const;

private:
    struct Motion;
    Vec2 clampedOffset(Vec2 offset) const;
    Vec2 offsetAt(Vec2 percent);
    ScrollRange rangeX() const;
    ScrollRange rangeY() const;
    bool settled() const { return !dragging_ && !moving(); }
    void moveContent(Vec2 offset);
    void interruptMotion();
    void grabContent();
    Vec2 flingSpeed() const;
    void glide(Vec2 speed);
    void keepMoving();
    void stopMoving();
    void step(double seconds);

    Ref<Node> content_;
    Ref<ScrollBar> bar_;
    std::unique_ptr<Motion> motion_;
    Size requestedSize_;  // for the content; the view may be larger
    Axis axis_;
    bool dragging_ = false;
    bool fingerDown_ = false;      // a finger is down that may become a drag
    bool movedSinceRest_ = false;  // something moved since the last "at rest"
    bool bounce_ = true, draggable_ = true;
    int notifyDepth_ = 0;
};

// Rows one after the other: all children of the content. Hidden rows take no room; rows appended do not move the view.
class ListView : public ScrollView {
public:
    explicit ListView(Axis axis = Axis::vertical);
    void push(Ref<Node> row);
    void insert(Ref<Node> row, int index);
    void clear();
    int count() const;
    Node* row(int index) const;
    void setGap(double points);
    void setMargins(double first, double last);
    // Places the rows: at each change made here, and at the end of a tick in which one was hidden, shown or resized.
    virtual void arrange();
    void layoutTick() override;
    void setSize(Size s) override;

protected:
    Ref<Node> newInstance() const override;
    void copyLook(const Node& from, bool handlers) override;
    void copyChildren(const Node& from, bool handlers) override;

    void updateContentSize() override;
    virtual double lengthOf(const Node& row) const;

private:
    const std::vector<Ref<Node>>& rows() const;

    mutable std::vector<Ref<Node>> rows_;
    std::vector<double> lengths_;  // as last arranged
    double gap_ = 0, first_ = 0, last_ = 0;
};

// A node that shows one index at a time. The table gives it place and size; it stands on its lower left corner.
class TableCell : public Node {
public:
    TableCell();
    int index() const { return index_; }

protected:
    Ref<Node> newInstance() const override { return make<TableCell>(); }

private:
    friend class TableView;
    int index_ = -1;
    bool blank_ = false;  // stands for one that the owner could not make
};

class TableView : public ScrollView {
public:
    struct Owner {
        std::function<int()> count;
        std::function<Size(int index)> size;
        std::function<Ref<TableCell>(int index)> cell;  // takes `dequeueCell()` or makes a new one, and fills it
        std::function<void(TableCell*)> tapped;
        Size cellSize;  // when all are alike, instead of `size`: a reload then costs no more than the cells in view
    };

    explicit TableView(Axis axis = Axis::vertical);  // index 0 on top, or at the left
    void setOwner(Owner owner);
    void reload();  // from the start; reported once when there are rows
    // There are further rows, so many of them before the first: those in view stay where they are, and so does a finger.
    void notifyRowsAdded(int before);
    Ref<TableCell> dequeueCell();        // a cell that left the view, with its children; null when there is none
    TableCell* cellAt(int index) const;  // null when not in view
    const std::vector<Ref<TableCell>>& cells() const { return shown_; }
    void setSize(Size s) override;
    void touchUp(const Touch&) override;

protected:
    Ref<Node> newInstance() const override;
    void copyChildren(const Node& from, bool handlers) override;
    void contentMoved() override;
    bool reportsMoves() const override { return count_ > 0; }
    Size contentSizeFor(Size inner) const override;

private:
    double lengthAlong(Size size) const;
    double edge(int index) const;  // where it begins, from the start of the content
    int indexAt(double distance) const;
    double measure();
    void refill();
    void freeCells(const std::function<bool(int index)>& leaves);
    void keepSpare(const Ref<TableCell>& cell);
    void showCells();
    Ref<TableCell> makeCell(int index);
    void show(const Ref<TableCell>& cell, int index);

    std::shared_ptr<const Owner> owner_ = std::make_shared<const Owner>();  // held while called: it may be replaced
    int count_ = 0;
    std::vector<double> edges_;  // empty when all are alike
    std::vector<Ref<TableCell>> shown_;
    std::deque<Ref<TableCell>> spare_;
    size_t mostShown_ = 0;
    bool filling_ = false, moved_ = false, reloadNeeded_ = false;
};

// Pages side by side, each with the room of the whole view; a finger always leaves it on one of them.
class PageView : public ListView {
public:
    PageView();
    void addPage(Ref<Node> page) { push(std::move(page)); }
    int page() const { return page_; }  // right at once, also while it turns
    void turnTo(int index, double seconds = 0.3);
    void showPage(int index);
    void onPage(std::function<void(int page)> fn);  // at each change, by finger or by code
    void arrange() override;

protected:
    Ref<Node> newInstance() const override;
    void copyLook(const Node& from, bool handlers) override;
    void finishDrag(Vec2 speed) override;
    double lengthOf(const Node&) const override { return width(); }
    double wheelStep() const override { return 1; }

private:
    Vec2 placeOf(int page) const { return {-page * width(), 0}; }

    int page_ = 0;
    double arrangedFor_ = 0;  // the view's width
    std::function<void(int)> changed_;
};
