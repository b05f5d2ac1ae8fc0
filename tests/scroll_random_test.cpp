// Lets fingers, the mouse, code and handlers act on scrolling widgets at random, also inside each other's calls. When
// everything has come to rest, each view must be in a valid state.
#include <gtest/gtest.h>

#include "engine/base/Clock.h"
#include "engine/base/Log.h"
#include "engine/scene/Loop.h"
#include "engine/scene/Stage.h"
#include "engine/widgets/Scroll.h"

namespace {
constexpr Size kScreen{1334, 750};

// Both ends are included, so a random index needs size - 1 as its limit.
int randomUpTo(int most) { return Random::between(0, most); }
// Draws from 0 to n - 1 and is true for 0, so oneIn(1) is true each time.
bool oneIn(int n) { return randomUpTo(n - 1) == 0; }
// Braces evaluate their parts from left to right, so x is drawn before y and a seed gives the same
// points with any compiler.
Vec2 randomPoint() { return {double(randomUpTo(1334)), double(randomUpTo(750))}; }

// Drives the widgets for one run. Call step() as often as needed, then settle() once to release
// the input and check the views. Handlers call back into doAnything(), so a view may be changed or
// removed while one of its own methods is still running.
class RandomActions {
public:
    // The root must be on stage before views are added, so that they enter the scene at once.
    explicit RandomActions(bool mouse) : mouse(mouse) {
        root->setAnchor({0, 0});
        root->setSize(kScreen);
        Stage::run(root);
        Loop::tick();
        Input::setMultiTouch(true);
        replaceRemovedViews();
    }

    // Views removed in the last step are replaced first, so the input has five views to meet. The
    // tick comes last and moves what the input has started.
    void step() {
        replaceRemovedViews();
        for (int finger = 0; finger < 2; ++finger) {
            if (!mouse && oneIn(3)) touch(finger);
        }
        if (mouse) turnWheel();
        if (oneIn(10)) doAnything();
        Loop::tick();
    }

    void settle() {
        // This is set before the fingers are lifted, because lifting may tap something whose
        // handler would start new motion.
        settling = true;
        for (int finger = 0; finger < 2; ++finger) Input::touch(finger, TouchPhase::ended, points[finger]);
        // Ten seconds leave time for flings, bounces and timed scrolling to end.
        for (int i = 0; i < 600; ++i) Loop::tick();
        for (const Ref<ScrollView>& view : views) check(*view);
        settling = false;
    }

private:
    // Adds a new view for each one that was removed, and five at the start.
    void replaceRemovedViews() {
        // doAnything() removes views from the scene but leaves this list alone, so the list is not
        // changed while a handler runs. Removed views stay in it until this line.
        std::erase_if(views, [](const Ref<ScrollView>& view) { return !view->isValid(); });
        while (views.size() < 5) {
            Ref<ScrollView> view = newView();
            view->setAnchor({0, 0});
            view->setPosition(randomPoint() * 0.6);
            view->setSize({100.0 + randomUpTo(500), 100.0 + randomUpTo(400)});
            // The handler belongs to the view, so it holds a plain pointer; a counted reference
            // would keep the view alive through itself.
            view->onScroll([this, source = view.get()](ScrollView::Event event) { handleEvent(*source, event); });
            views.push_back(view);
            // The view is already in the list, so there is a host to draw even for the first one.
            // Drawing the view itself means the root. Tables manage their own cells and get no
            // other children.
            ScrollView* host = views[size_t(randomUpTo(int(views.size()) - 1))];
            if (host == view || dynamic_cast<TableView*>(host)) {
                root->addChild(view);
            } else {
                host->addChild(view);
            }
        }
    }

    Ref<ScrollView> newView() {
        Axis axis = Axis(randomUpTo(1));
        switch (randomUpTo(3)) {
            case 0: {
                // A plain view draws from three axis values, while lists and tables take only the
                // first two.
                auto view = make<ScrollView>(Axis(randomUpTo(2)));
                view->setInnerSize({double(randomUpTo(2000)), double(randomUpTo(2000))});
                return view;
            }
            case 1: {
                auto list = make<ListView>(axis);
                for (int i = randomUpTo(20); i > 0; --i) list->push(row());
                return list;
            }
            case 2: {
                auto pages = make<PageView>();
                for (int i = randomUpTo(5); i > 0; --i) pages->addPage(row());
                return pages;
            }
            default:
                return newTable(axis);
        }
    }

    Ref<TableView> newTable(Axis axis) {
        auto table = make<TableView>(axis);
        TableView::Owner owner;
        // The number of rows is drawn again at each call, so a reload may shrink, grow or empty
        // the table.
        owner.count = [] { return randomUpTo(3) * 20; };
        if (oneIn(2)) {
            owner.cellSize = {80, 60};
        } else {
            // The size depends on the index alone, so repeated questions get the same answer. Row
            // 9 is 40 + 2 * 10 = 60 wide and 30 + 4 * 20 = 110 high.
            owner.size = [](int index) { return Size{40.0 + index % 7 * 10, 30.0 + index % 5 * 20}; };
        }
        owner.cell = [this, table = table.get()](int index) {
            // This acts while the table is asking for a cell, and may even reload or remove that
            // same table.
            if (!settling && oneIn(40)) doAnything();
            Ref<TableCell> cell = table->dequeueCell();
            if (!cell) {
                cell = make<TableCell>();
                cell->addChild(row());
            }
            // A reused cell still has the tag of its former row. checkCells() compares the tag
            // with the cell's index, so it is set for new and reused cells alike.
            cell->setTag(index);
            // Now and then the table gets no cell and has to cope with that.
            return oneIn(50) ? nullptr : cell;
        };
        owner.tapped = [this](TableCell*) { doAnything(); };
        table->setOwner(owner);
        // reload() asks the owner for rows and cells, so the owner has to be set first.
        table->reload();
        return table;
    }

    Ref<Node> row() {
        auto node = make<Node>();
        node->setSize({20.0 + randomUpTo(100), 20.0 + randomUpTo(100)});
        if (oneIn(3)) node->onClick([this] { doAnything(); });
        return node;
    }

    // A finger that is up goes down. One that is down is lifted in one of eight cases, and one in
    // five of those is a cancellation; otherwise it moves by up to 60 points each way, possibly
    // off the screen.
    void touch(int finger) {
        TouchPhase phase = TouchPhase::began;
        if (down[finger]) phase = oneIn(8) ? TouchPhase::ended : TouchPhase::moved;
        if (phase == TouchPhase::ended && oneIn(5)) phase = TouchPhase::cancelled;
        if (phase == TouchPhase::began) points[finger] = randomPoint();
        if (phase == TouchPhase::moved) points[finger] += Vec2{randomUpTo(120) - 60.0, randomUpTo(120) - 60.0};
        down[finger] = phase == TouchPhase::began || phase == TouchPhase::moved;
        Input::touch(finger, phase, points[finger]);
    }

    void turnWheel() {
        if (oneIn(10)) Input::hover(points[0] = randomPoint());
        // Each part runs from -2 to 2 in steps of 0.2.
        if (oneIn(3)) Input::wheel({randomUpTo(20) / 5.0 - 2, randomUpTo(20) / 5.0 - 2});
        if (!oneIn(20)) return;
        // Press and release come at the same point without a tick between them, which makes a
        // click.
        for (TouchPhase phase : {TouchPhase::began, TouchPhase::ended}) Input::touch(0, phase, points[0]);
    }

    void handleEvent(ScrollView& view, ScrollView::Event event) {
        // A view that reports rest must really be at rest. This is checked before the random
        // action below, which could set it moving again.
        EXPECT_TRUE(event != ScrollView::Event::atRest || (view.atRest() && !view.dragging()));
        if (!settling && oneIn(20)) doAnything();
    }

    // Does one of the things that a game may do at any moment.
    void doAnything() {
        // The list may be empty here, because the first table already asks for cells while it is
        // being made.
        if (settling || views.empty()) return;
        // The counted reference keeps the view alive even if the action removes it.
        Ref<ScrollView> view = views[size_t(randomUpTo(int(views.size()) - 1))];
        // Each part lies between -1800 and 200, so it often falls outside the valid range and has
        // to be limited.
        Vec2 offset{-randomUpTo(2000) + 200.0, -randomUpTo(2000) + 200.0};
        auto* table = dynamic_cast<TableView*>(view.get());
        auto* list = dynamic_cast<ListView*>(view.get());
        auto* pages = dynamic_cast<PageView*>(view.get());
        int action = randomUpTo(13);
        // A page view must come to rest on a page, so it gets a page number instead of a free
        // offset. With at most five pages, 5 and 6 are past the end.
        if (pages && action <= 3) return pages->showPage(randomUpTo(6));
        switch (action) {
            case 0:
                return view->setOffset(offset);
            case 1:
                return view->scrollTo(offset, randomUpTo(30) / 60.0, oneIn(2));
            case 2:
                return view->setPercent({randomUpTo(120) - 10.0, randomUpTo(120) - 10.0});
            case 3:
                return view->setOffset(view->offset());
            case 4:
                return view->setSize({100.0 + randomUpTo(500), 100.0 + randomUpTo(400)});
            case 5:
                return view->setBounce(oneIn(2));
            case 6:
                return view->setDraggable(!oneIn(4));
            case 7:
                return view->setScrollBarVisible(oneIn(2));
            case 8:
                return view->remove();
            case 9: {
                Ref<Node> parent = view->parent();
                Ref<Node> detached = view->detach();
                // A parent that has been removed does not get the view back. The view then stays
                // outside the scene, and check() passes over it.
                if (parent && parent->isValid()) parent->addChild(detached);
                return;
            }
            case 10:
                if (table) return table->reload();
                if (list) list->insert(row(), randomUpTo(10));
                return;
            case 11:
                // The list may be shorter than the drawn index, so the row can be null. The
                // reference keeps it alive during its removal.
                if (Ref<Node> removedRow = list ? list->row(randomUpTo(10)) : nullptr) removedRow->remove();
                if (!table && !list) view->setInnerSize({double(randomUpTo(2000)), double(randomUpTo(2000))});
                return;
            case 12:
                if (pages) return pages->turnTo(randomUpTo(6), randomUpTo(30) / 60.0);
                if (list && list->row(0)) list->row(0)->setVisible(oneIn(2));
                return;
            default:
                // The copy is dropped at once, so this tests making and destroying it in the
                // middle of other work.
                if (!table) view->clone();
        }
    }

    void check(ScrollView& view) {
        if (!view.isInScene()) return;
        EXPECT_TRUE(view.atRest());
        EXPECT_FALSE(view.dragging());
        Vec2 offset = view.offset(), low = view.minOffset(), high = view.maxOffset();
        EXPECT_TRUE(offset.x >= low.x && offset.x <= high.x && offset.y >= low.y && offset.y <= high.y)
            << offset.x << " " << offset.y << " in " << low.x << " " << low.y << " .. " << high.x << " " << high.y;
        if (auto* table = dynamic_cast<TableView*>(&view)) checkCells(*table);
        // Page 2 of a view 300 wide must rest at x = -600. A view without pages has no such
        // position.
        if (auto* pages = dynamic_cast<PageView*>(&view); pages && pages->count() > 0) {
            EXPECT_NEAR(offset.x, -pages->page() * pages->width(), 1e-6);
        }
    }

    // Checks that cells fill the view without gaps, and that each shows its own row.
    void checkCells(TableView& table) {
        bool horizontal = table.axis() == Axis::horizontal;
        // Offsets are negative: at -50, a view of length 100 shows the content from 50 to 150.
        double start = horizontal ? -table.offset().x : -table.offset().y;  // in the content's coordinates
        double end = start + (horizontal ? table.width() : table.height());
        double coveredLength = 0;
        for (const Ref<TableCell>& cell : table.cells()) {
            EXPECT_EQ(cell->parent(), table.content());
            // Cells made by the owner above contain a row. One without children was not made there
            // and has no tag to compare.
            EXPECT_TRUE(cell->children().empty() || cell->tag() == cell->index());
            Rect box = cell->box();
            // Adds up the visible part of each cell. With cells of 60 and a view from 50 to 150,
            // that is 10 + 60 + 30 = 100. A gap lowers the sum, and so does a cell outside the
            // view, whose part is negative.
            coveredLength +=
                std::min(end, horizontal ? box.right() : box.top()) - std::max(start, horizontal ? box.x : box.y);
        }
        double length = horizontal ? table.innerSize().width : table.innerSize().height;
        // Content shorter than the view can cover only its own length.
        EXPECT_NEAR(coveredLength, std::min(length, end - start), 1e-6);
    }

    Ref<Node> root = make<Node>();
    std::vector<Ref<ScrollView>> views;
    // The last point of each finger. The mouse uses the first one.
    Vec2 points[2];
    bool down[2]{};
    bool settling = false;
    const bool mouse;
};
}  // namespace

TEST(ScrollingAtRandom, EveryViewComesToRestInAValidState) {
    constexpr int kRuns = 40, kSteps = 400;
    // Odd runs use fingers and even ones the mouse. The loop stops after the first failing run, so
    // the trace names its seed.
    for (int run = 1; run <= kRuns && !testing::Test::HasFailure(); ++run) {
        SCOPED_TRACE("seed " + std::to_string(run));
        // Clock and random numbers start afresh in each run, so a failing seed can be repeated
        // without the runs before it.
        Clock::useTicks(0);
        Random::seed(uint64_t(run));
        {
            RandomActions actions(run % 2 == 0);
            for (int i = 0; i < kSteps; ++i) actions.step();
            actions.settle();
        }
        Input::reset();
        Loop::reset();
        Log::reset();
    }
}
