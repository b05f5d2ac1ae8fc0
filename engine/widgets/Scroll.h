#pragma once
// Everything that scrolls: a free area, a list of nodes, pages, and a table that builds only the cells in view.
//
// The offset is where the content's bottom left stands in the view. y: 0 at the end of the content, negative before it, positive
// when pulled past it or when the content is lower than the view. x runs from 0 to negative.

#include <deque>
#include <functional>

#include "engine/input/Touch.h"
#include "engine/scene/Node.h"

enum class Axis : uint8_t { upright, sideways, both };

class ScrollView : public Node, public DragArea {
public:
    enum class Event : uint8_t { moved, dragBegan, dragEnded, atRest };  // "moved" is raised inside the call that moves

    explicit ScrollView(Axis axis = Axis::upright);
    Node* content() const { return content_; }  // children go here; its origin is the content's bottom left
    void setAxis(Axis axis);
    Axis axis() const { return axis_; }
    Size innerSize() const;
    void setInnerSize(Size s);  // at least the view's; keeps the offset and each child's height above the bottom edge
    void grow(double left, double bottom, double right, double top);  // more content at any end; nothing on screen moves

    Vec2 offset() const;
    Vec2 minOffset() const;  // offset at the start (top) of an upright content, or at the right end of a sideways one
    Vec2 maxOffset() const;
    void setOffset(Vec2 offset);  // at once; ends a glide or bounce, a running drag goes on from there
    void scrollTo(Vec2 offset, double seconds, bool slowing = true);
    Vec2 percent() const;  // 0..100 on each axis with fractions; 0 when there is no range. y: 0 at the top
    void setPercent(Vec2 percent);
    void scrollToPercent(Vec2 percent, double seconds, bool slowing = true);
    void stopScroll();
    void shift(Vec2 by);  // moves the offset under a running drag or fling, without a jump

    void setBounce(bool on);
    void setMaxBounce(double points);  // negative: no limit
    void setInertia(bool on);
    void setDraggable(bool on);
    void setBar(bool on);
    void setBarPictures(const std::string& track, const std::string& thumb, bool always);
    bool dragging() const { return dragging_; }
    bool atRest() const;
    void onScroll(std::function<void(Event)> fn);

    void setSize(Size s) override;
    void onEnter() override;
    void onExit() override;
    void draw(Canvas&) override;

    Node& dragNode() override { return *this; }
    bool canDrag(const Touch&) override;
    bool takesDrag(Vec2 moved) override;
    void touchDown(const Touch&) override;
    void dragBegan(const Touch&) override;
    void dragMoved(const Touch&) override;
    void dragEnded(const Touch&, bool cancelled) override;
    void touchUp(const Touch&) override;

protected:
    ~ScrollView() override;
    Ref<Node> fresh() const override;
    void copyLook(const Node& from, bool handlers) override;
    virtual void contentMoved();  // after each change of the offset, before the owner hears
    void tell(Event event);

private:
    struct Motion;  // glide, bounce, timed scroll
    Ref<Node> content_;
    Axis axis_;
    bool dragging_ = false;
    std::unique_ptr<Motion> motion_;
    std::function<void(Event)> heard_;
};

// Rows one after the other. Hidden rows take no room; rows appended do not move the view.
class ListView : public ScrollView {
public:
    explicit ListView(Axis axis = Axis::upright);
    void push(Ref<Node> row);
    void insert(Ref<Node> row, int index);
    void removeAt(int index);
    void clear();
    int count() const;
    Node* row(int index) const;
    int indexOf(const Node* row) const;
    void setGap(double points);
    void setMargins(double first, double last);
    void setCentred(bool on);  // rows stand in the middle of the other axis
    void arrange();            // now, instead of at the end of the tick
    void layoutTick() override;
    void setSize(Size s) override;

protected:
    Ref<Node> fresh() const override;
    void copyLook(const Node& from, bool handlers) override;

private:
    std::vector<Ref<Node>> rows_;
    double gap_ = 0, first_ = 0, last_ = 0;
    bool centred_ = true, stale_ = false;
};

// A cell is a node that shows one index at a time.
class TableCell : public Node {
public:
    int index() const { return index_; }

private:
    friend class TableView;
    int index_ = -1;
};

class TableView : public ScrollView {
public:
    struct Owner {
        std::function<int()> count;
        std::function<Size(int index)> size;
        std::function<Ref<TableCell>(int index)> cell;  // takes `reusable()` or makes a new one, and fills it
        std::function<void(TableCell*)> tapped;
    };

    explicit TableView(Axis axis = Axis::upright);  // index 0 on top, or at the left
    void setOwner(Owner owner);
    void reload();               // from the start; reported once when there are rows
    Ref<TableCell> reusable();   // a cell that left the view, with its children; null when there is none
    TableCell* cellAt(int index) const;  // null when not in view
    const std::vector<Ref<TableCell>>& cells() const { return shown_; }
    void setSize(Size s) override;

protected:
    Ref<Node> fresh() const override;
    void contentMoved() override;

private:
    Owner owner_;
    std::vector<double> edges_;  // where each index begins, from the start of the content
    std::vector<Ref<TableCell>> shown_;
    std::deque<Ref<TableCell>> spare_;
    bool filling_ = false;
};

class PageView : public ScrollView {
public:
    PageView();
    void addPage(Ref<Node> page);
    void removePage(int index);
    void clearPages();
    int count() const;
    int page() const;  // right at once, also while it turns
    void turnTo(int index, double seconds = 0.3);
    void showPage(int index);
    void onPage(std::function<void(int page)> fn);

    void dragEnded(const Touch&, bool cancelled) override;
    void setSize(Size s) override;

protected:
    Ref<Node> fresh() const override;

private:
    std::vector<Ref<Node>> pages_;
    int page_ = 0;
    std::function<void(int)> changed_;
};
