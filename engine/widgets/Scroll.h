#pragma once
// The widgets that scroll: a free area, a list of nodes, pages, and a table that creates only the cells in view.
//
// The offset is the position of the content's bottom left corner in the view. x is 0 when the view shows the left end
// of the content, and negative further right. y is 0 at the bottom end and negative further up. y is positive if the
// content is shorter than the view, or pulled past its bottom end.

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
        moved,      // inside the call that moves the content, also by code
        dragBegan,  // before the content follows
        dragEnded,  // no glide follows if the handler scrolls or sets the offset
        atRest,     // once after each drag, glide or timed scroll
    };

    explicit ScrollView(Axis axis = Axis::vertical);
    // Holds the children, also those that are added to the view itself. Its origin is its bottom left corner.
    Node* content() const { return content_; }
    Node* contentNode() override;
    Axis axis() const { return axis_; }
    Size innerSize() const { return content_->size(); }
    // The content is never smaller than the view. The offset stays the same, but a resting view that shows the top of
    // its content continues to show the top.
    void setInnerSize(Size s);

    Vec2 offset() const { return content_->position(); }
    // The offset that shows the top of vertical content, or the right end of horizontal content.
    Vec2 minOffset() const;
    Vec2 maxOffset() const;
    // Takes effect at once, and ends a glide or bounce. A running drag continues from the new offset.
    void setOffset(Vec2 offset);
    void scrollTo(Vec2 offset, double seconds, bool slowing = true);
    Vec2 percent() const;  // 0..100 with fractions; y is 0 at the top; 0 on an axis where everything is in view
    void setPercent(Vec2 percent);
    void scrollToPercent(Vec2 percent, double seconds, bool slowing = true);
    void shift(Vec2 by);  // moves the content; a running drag or glide continues from the new offset

    void setBounce(bool on);
    void setDraggable(bool on);  // false: only code scrolls
    // The scroll bar is on by default, except for tables and pages.
    void setScrollBarVisible(bool on);
    bool dragging() const { return dragging_; }
    bool atRest() const { return !movedSinceRest_; }
    void onScroll(std::function<void(Event)> fn);

    void setSize(Size s) override;

    Node& dragNode() override { return *this; }
    bool canDrag(const Touch&) override;
    bool shouldTakeDrag(Vec2 moved) override;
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

    virtual void updateContentSize() {}  // called before code scrolls
    virtual void contentMoved() {}       // called after each change of the offset, before the handler of `onScroll`
    // Called after a drag, with its speed in points per second. The content then glides, springs back or rests.
    virtual void finishDrag(Vec2 speed);
    virtual bool reportsMoves() const { return true; }
    virtual Size contentSizeFor(Size inner) const;  // the content's size if `inner` is requested
    // The share of the view that one notch of the mouse wheel scrolls.
    virtual double wheelStep() const { return 0.25; }
    void notify(Event event);
    // Changes the size of the content and moves the offset by `by`. A drag or glide continues; a resting view stays
    // within its range.
    void reshape(Size inner, Vec2 by);
    double growthTo(Size inner) const;  // how much higher the content would become
    void showStart(Size inner);         // sets the content's size and shows its start, without calling the handler
    void notifyAtRest();                // reports `atRest` if something moved before and nothing moves now
    bool moving() const;                // gliding, springing back or in a timed scroll, not dragged
    // Updates a list of the content's children: erases those that have left and appends the new ones.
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
    void startMoving();
    void stopMoving();
    void step(double seconds);

    Ref<Node> content_;
    Ref<ScrollBar> bar_;
    std::unique_ptr<Motion> motion_;
    Size requestedSize_;  // as set for the content, which is at least as large as the view
    Axis axis_;
    bool dragging_ = false;
    bool fingerDown_ = false;  // a finger is down, and may still begin a drag
    bool movedSinceRest_ = false;
    bool bounce_ = true, draggable_ = true;
    int notifyDepth_ = 0;
};

// A list whose rows are the children of its content. Hidden rows take no room. Appending a row doesn't move the view.
class ListView : public ScrollView {
public:
    explicit ListView(Axis axis = Axis::vertical);
    void push(Ref<Node> row);
    void insert(Ref<Node> row, int index);
    void clear();
    int count() const;
    Node* row(int index) const;
    void setGap(double points);
    void setMargins(double firstMargin, double lastMargin);
    // Places the rows. This happens at each change through this class, and at the end of a tick in which a row was
    // hidden, shown or resized.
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
    std::vector<double> lengths_;  // of the rows, when they were last placed
    double gap_ = 0, firstMargin_ = 0, lastMargin_ = 0;
};

// A node that shows one row of a table. The table sets its index, position and size. Its anchor is the bottom left
// corner.
class TableCell : public Node {
public:
    TableCell();
    int index() const { return index_; }

protected:
    Ref<Node> newInstance() const override { return make<TableCell>(); }

private:
    friend class TableView;
    int index_ = -1;
    bool blank_ = false;  // an empty cell, in place of one that the owner failed to create
};

// A table of any length that creates only the cells in view, and reuses them.
class TableView : public ScrollView {
public:
    struct Owner {
        std::function<int()> count;
        std::function<Size(int index)> size;
        std::function<Ref<TableCell>(int index)> cell;  // returns `dequeueCell()` or a new cell, filled with the row
        // Called for a tap on a cell that no widget inside has swallowed.
        std::function<void(TableCell*)> tapped;
        Size cellSize;  // replaces `size` if all cells are alike; `reload` is then fast however many rows there are
    };

    explicit TableView(Axis axis = Axis::vertical);  // index 0 is at the top, or at the left
    void setOwner(Owner owner);
    // Asks the owner for everything again and shows the start. Reports one `moved` if there are rows.
    void reload();
    // Call this when rows were added, `addedBefore` of them before the old first row. The rows in view stay where they
    // are, also under a finger.
    void notifyRowsAdded(int addedBefore);
    Ref<TableCell> dequeueCell();        // a cell that has left the view, with its children; null if there is none
    TableCell* cellAt(int index) const;  // null if the row isn't in view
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
    double edge(int index) const;  // the distance from the start of the content to the start of this row
    int indexAt(double distance) const;
    double measure();
    void refill();
    void freeCells(const std::function<bool(int index)>& shouldRemove);
    void keepSpare(const Ref<TableCell>& cell);
    void showCells();
    Ref<TableCell> makeCell(int index);
    void show(const Ref<TableCell>& cell, int index);

    // Shared, because a callback may replace the owner while it runs.
    std::shared_ptr<const Owner> owner_ = std::make_shared<const Owner>();
    int count_ = 0;
    std::vector<double> edges_;  // edge() of each row and the total length; empty if all cells are alike
    std::vector<Ref<TableCell>> shown_;
    std::deque<Ref<TableCell>> spare_;
    size_t maxShown_ = 0;  // the most cells in view so far; `spare_` has no more than that
    bool filling_ = false, cellsOutdated_ = false, reloadNeeded_ = false;
};

// Pages side by side, each as wide as the view. After a drag, the view always stops at a page.
class PageView : public ListView {
public:
    PageView();
    void addPage(Ref<Node> page) { push(std::move(page)); }
    int page() const { return page_; }  // while it turns, already the new page
    void turnTo(int index, double seconds = 0.3);
    void showPage(int index);
    void onPage(std::function<void(int page)> fn);  // called at each change, by finger or by code
    void arrange() override;

protected:
    Ref<Node> newInstance() const override;
    void copyLook(const Node& from, bool handlers) override;
    void finishDrag(Vec2 speed) override;
    double lengthOf(const Node&) const override { return width(); }
    double wheelStep() const override { return 1; }

private:
    Vec2 offsetOfPage(int page) const { return {-page * width(), 0}; }

    int page_ = 0;
    double arrangedWidth_ = 0;  // when the pages were last placed
    std::function<void(int)> pageHandler_;
};
