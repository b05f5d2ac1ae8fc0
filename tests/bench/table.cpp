// Measures a table of 10,000 rows. The reference is a table with hardly more rows than fit on the screen.

#include "engine/base/Clock.h"
#include "engine/scene/Loop.h"
#include "engine/scene/Stage.h"
#include "engine/widgets/Scroll.h"
#include "tests/bench/Compared.h"

namespace {
// The short table has 20 rows of at least 100 in a view 600 high, so it can scroll too and both
// tables do the same kind of work.
constexpr int kLongTableRows = 10000, kShortTableRows = 20, kNodesInRow = 10;
constexpr Size kView{900, 600}, kRow{900, 100};

Ref<TableView> tableOf(Node& scene, int rows, bool equalRows) {
    Ref<TableView> table = scene.add<TableView>();
    table->setSize(kView);
    TableView::Owner owner;
    owner.count = [rows] { return rows; };
    if (equalRows) {
        owner.cellSize = kRow;
    } else {
        // Heights repeat as 100, 101 and 102, so the position of a row can't be found by
        // multiplying its index by one height.
        owner.size = [](int index) { return Size{kRow.width, kRow.height + index % 3}; };
    }
    // The callback gets a plain pointer because a Ref held by the table's own owner would keep the
    // table alive.
    owner.cell = [table = table.get()](int) {
        // A cell that has left the view is used again with its ten nodes. New ones are built only
        // if there is none.
        Ref<TableCell> cell = table->dequeueCell();
        if (cell) return cell;
        cell = make<TableCell>();
        for (int i = 0; i < kNodesInRow; ++i) cell->add<Node>()->setPosition({i * 80.0, 50});
        return cell;
    };
    table->setOwner(owner);
    table->reload();
    return table;
}

// Scrolls down and up again.
void scroll(TableView& table) {
    // 40 steps of 30 go down 1200 and the next 40 return, so each run starts at the same offset.
    // The short table is 2019 high and can move 1419, so it doesn't reach its end.
    constexpr int kSteps = 40;
    constexpr double kStep = 30;
    for (int i = 0; i < 2 * kSteps; ++i) {
        table.setOffset(table.offset() + Vec2{0, i < kSteps ? kStep : -kStep});
        Loop::tick();
    }
}

void measure(benchmark::State& state, bool equalRows, void (*work)(TableView&)) {
    Clock::useTicks(0);
    auto scene = make<Node>();
    Stage::run(scene);
    Loop::tick();
    Ref<TableView> large = tableOf(*scene, kLongTableRows, equalRows),
                   small = tableOf(*scene, kShortTableRows, equalRows);
    compare(
        state, [&] { work(*large); }, [&] { work(*small); });
    Loop::reset();
}

void scrolling(benchmark::State& state) { measure(state, false, scroll); }
void reloading(benchmark::State& state) {
    measure(state, true, [](TableView& table) { table.reload(); });
}
void reloadingUnlike(benchmark::State& state) {
    measure(state, false, [](TableView& table) { table.reload(); });
}
BENCHMARK(scrolling)->Name("80 scrolls, 10000 rows and 20")->Unit(benchmark::kMicrosecond)->UseManualTime();
BENCHMARK(reloading)->Name("reload equal rows, 10000 and 20")->Unit(benchmark::kMicrosecond)->UseManualTime();
BENCHMARK(reloadingUnlike)->Name("reload different rows, 10000 and 20")->Unit(benchmark::kMicrosecond)->UseManualTime();
}  // namespace
