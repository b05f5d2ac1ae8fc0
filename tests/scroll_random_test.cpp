// Fingers, the mouse, code and handlers do anything to scrolling widgets, also inside one another's calls. Whatever they
// did: when all is at rest, everything stands where it belongs.
#include <gtest/gtest.h>

#include "engine/base/Clock.h"
#include "engine/base/Log.h"
#include "engine/scene/Loop.h"
#include "engine/scene/Stage.h"
#include "engine/widgets/Scroll.h"

namespace {
constexpr Size kScreen{1334, 750};

int upTo(int most) { return Random::between(0, most); }
bool oneIn(int n) { return upTo(n - 1) == 0; }
Vec2 somewhere() { return {double(upTo(1334)), double(upTo(750))}; }

class Chaos {
public:
    explicit Chaos(bool mouse) : mouse(mouse) {
        root->setAnchor({0, 0});
        root->setSize(kScreen);
        Stage::run(root);
        Loop::tick();
        Input::setMultiTouch(true);
        refill();
    }

    void step() {
        refill();
        for (int finger = 0; finger < 2; ++finger) {
            if (!mouse && oneIn(3)) touch(finger);
        }
        if (mouse) turnWheel();
        if (oneIn(10)) act();
        Loop::tick();
    }

    void settle() {
        calm = true;
        for (int finger = 0; finger < 2; ++finger) Input::touch(finger, TouchPhase::ended, points[finger]);
        for (int i = 0; i < 600; ++i) Loop::tick();
        for (const Ref<ScrollView>& view : views) check(*view);
        calm = false;
    }

private:
    // A new one for each that was removed.
    void refill() {
        std::erase_if(views, [](const Ref<ScrollView>& view) { return !view->isValid(); });
        while (views.size() < 5) {
            Ref<ScrollView> view = newView();
            view->setAnchor({0, 0});
            view->setPosition(somewhere() * 0.6);
            view->setSize({100.0 + upTo(500), 100.0 + upTo(400)});
            view->onScroll([this, look = view.get()](ScrollView::Event event) { heard(*look, event); });
            views.push_back(view);
            ScrollView* host = views[size_t(upTo(int(views.size()) - 1))];
            if (host == view || dynamic_cast<TableView*>(host)) {
                root->addChild(view);
            } else {
                host->addChild(view);
            }
        }
    }

    Ref<ScrollView> newView() {
        Axis axis = Axis(upTo(1));
        switch (upTo(3)) {
            case 0: {
                auto view = make<ScrollView>(Axis(upTo(2)));
                view->setInnerSize({double(upTo(2000)), double(upTo(2000))});
                return view;
            }
            case 1: {
                auto list = make<ListView>(axis);
                for (int i = upTo(20); i > 0; --i) list->push(row());
                return list;
            }
            case 2: {
                auto pages = make<PageView>();
                for (int i = upTo(5); i > 0; --i) pages->addPage(row());
                return pages;
            }
            default:
                return newTable(axis);
        }
    }

    Ref<TableView> newTable(Axis axis) {
        auto table = make<TableView>(axis);
        TableView::Owner owner;
        owner.count = [] { return upTo(3) * 20; };
        if (oneIn(2)) {
            owner.cellSize = {80, 60};
        } else {
            owner.size = [](int index) { return Size{40.0 + index % 7 * 10, 30.0 + index % 5 * 20}; };
        }
        owner.cell = [this, table = table.get()](int index) {
            if (!calm && oneIn(40)) act();
            Ref<TableCell> cell = table->dequeueCell();
            if (!cell) {
                cell = make<TableCell>();
                cell->addChild(row());
            }
            cell->setTag(index);
            return oneIn(50) ? nullptr : cell;
        };
        owner.tapped = [this](TableCell*) { act(); };
        table->setOwner(owner);
        table->reload();
        return table;
    }

    Ref<Node> row() {
        auto node = make<Node>();
        node->setSize({20.0 + upTo(100), 20.0 + upTo(100)});
        if (oneIn(3)) node->onClick([this] { act(); });
        return node;
    }

    void touch(int finger) {
        TouchPhase phase = down[finger] ? (oneIn(8) ? TouchPhase::ended : TouchPhase::moved) : TouchPhase::began;
        if (phase == TouchPhase::ended && oneIn(5)) phase = TouchPhase::cancelled;
        if (phase == TouchPhase::began) points[finger] = somewhere();
        if (phase == TouchPhase::moved) points[finger] += Vec2{upTo(120) - 60.0, upTo(120) - 60.0};
        down[finger] = phase == TouchPhase::began || phase == TouchPhase::moved;
        Input::touch(finger, phase, points[finger]);
    }

    void turnWheel() {
        if (oneIn(10)) Input::hover(points[0] = somewhere());
        if (oneIn(3)) Input::wheel({upTo(20) / 5.0 - 2, upTo(20) / 5.0 - 2});
        if (!oneIn(20)) return;
        for (TouchPhase phase : {TouchPhase::began, TouchPhase::ended}) Input::touch(0, phase, points[0]);
    }

    void heard(ScrollView& view, ScrollView::Event event) {
        EXPECT_TRUE(event != ScrollView::Event::atRest || (view.atRest() && !view.dragging()));
        if (!calm && oneIn(20)) act();
    }

    // Anything that a game may do, at any moment.
    void act() {
        if (calm || views.empty()) return;
        Ref<ScrollView> view = views[size_t(upTo(int(views.size()) - 1))];
        Vec2 offset{-upTo(2000) + 200.0, -upTo(2000) + 200.0};
        auto* table = dynamic_cast<TableView*>(view.get());
        auto* list = dynamic_cast<ListView*>(view.get());
        auto* pages = dynamic_cast<PageView*>(view.get());
        int what = upTo(13);
        if (pages && what <= 3) return pages->showPage(upTo(6));
        switch (what) {
            case 0:
                return view->setOffset(offset);
            case 1:
                return view->scrollTo(offset, upTo(30) / 60.0, oneIn(2));
            case 2:
                return view->setPercent({upTo(120) - 10.0, upTo(120) - 10.0});
            case 3:
                return view->setOffset(view->offset());
            case 4:
                return view->setSize({100.0 + upTo(500), 100.0 + upTo(400)});
            case 5:
                return view->setBounce(oneIn(2));
            case 6:
                return view->setDraggable(!oneIn(4));
            case 7:
                return view->setBar(oneIn(2));
            case 8:
                return view->remove();
            case 9: {
                Ref<Node> parent = view->parent();
                Ref<Node> hold = view->detach();
                if (parent && parent->isValid()) parent->addChild(hold);
                return;
            }
            case 10:
                if (table) return table->reload();
                if (list) list->insert(row(), upTo(10));
                return;
            case 11:
                if (Ref<Node> gone = list ? list->row(upTo(10)) : nullptr) gone->remove();
                if (!table && !list) view->setInnerSize({double(upTo(2000)), double(upTo(2000))});
                return;
            case 12:
                if (pages) return pages->turnTo(upTo(6), upTo(30) / 60.0);
                if (list && list->row(0)) list->row(0)->setVisible(oneIn(2));
                return;
            default:
                if (!table) view->clone();
        }
    }

    void check(ScrollView& view) {
        if (!view.running()) return;
        EXPECT_TRUE(view.atRest());
        EXPECT_FALSE(view.dragging());
        Vec2 at = view.offset(), low = view.minOffset(), high = view.maxOffset();
        EXPECT_TRUE(at.x >= low.x && at.x <= high.x && at.y >= low.y && at.y <= high.y)
            << at.x << " " << at.y << " in " << low.x << " " << low.y << " .. " << high.x << " " << high.y;
        if (auto* table = dynamic_cast<TableView*>(&view)) checkCells(*table);
        if (auto* pages = dynamic_cast<PageView*>(&view); pages && pages->count() > 0) {
            EXPECT_NEAR(at.x, -pages->page() * pages->width(), 1e-6);
        }
    }

    // The view is filled without gaps by cells that show their own rows.
    void checkCells(TableView& table) {
        bool sideways = table.axis() == Axis::horizontal;
        double start = sideways ? -table.offset().x : -table.offset().y;  // in the content's points
        double end = start + (sideways ? table.width() : table.height());
        double covered = 0;
        for (const Ref<TableCell>& cell : table.cells()) {
            EXPECT_EQ(cell->parent(), table.content());
            EXPECT_TRUE(cell->children().empty() || cell->tag() == cell->index());
            Rect box = cell->box();
            covered += std::min(end, sideways ? box.right() : box.top()) - std::max(start, sideways ? box.x : box.y);
        }
        double length = sideways ? table.innerSize().width : table.innerSize().height;
        EXPECT_NEAR(covered, std::min(length, end - start), 1e-6);
    }

    Ref<Node> root = make<Node>();
    std::vector<Ref<ScrollView>> views;
    Vec2 points[2];
    bool down[2]{};
    bool calm = false;
    const bool mouse;
};
}  // namespace

TEST(ScrollingAtRandom, EndsInOrder) {
    constexpr int kRuns = 40, kSteps = 400;
    for (int run = 1; run <= kRuns && !testing::Test::HasFailure(); ++run) {
        SCOPED_TRACE("seed " + std::to_string(run));
        Clock::useTicks(0);
        Random::seed(uint64_t(run));
        {
            Chaos chaos(run % 2 == 0);
            for (int i = 0; i < kSteps; ++i) chaos.step();
            chaos.settle();
        }
        Input::reset();
        Loop::reset();
        Log::reset();
    }
}
