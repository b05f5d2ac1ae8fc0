// Measures how long the largest layout takes from its file to the recorded frame, compared with as many empty nodes.

#include "engine/layout/Layouts.h"
#include "engine/draw/Canvas.h"
#include "engine/Engine.h"
#include "engine/scene/Loop.h"
#include "engine/scene/Stage.h"
#include "tests/bench/Compared.h"

namespace {
// Counts the node itself, too, so a screen with two childless children gives 3.
int countNodes(const Node& node) {
    int count = 1;
    for (const Ref<Node>& child : node.children()) count += countNodes(*child);
    return count;
}

// Removes the screen at the end, so that each run starts with an empty scene and draws only its
// own nodes.
void show(Ref<Node> screen, Canvas& canvas) {
    Stage::scene()->addChild(screen);
    Loop::tick();
    Stage::draw(canvas);
    screen->remove();
}

void opening(benchmark::State& state) {
    Engine engine({.headless = true, .silent = true});
    Stage::run(make<Node>());
    engine.tick();
    std::string largest;
    int nodes = 0;
    for (const std::string& name : Layouts::allNames()) {
        // Loads every layout once before the measurement. Of two layouts with equally many nodes,
        // the first one stays.
        int count = countNodes(*Layouts::load(name));
        if (count > nodes) {
            nodes = count;
            largest = name;
        }
    }
    Canvas canvas;
    auto bare = [&] {
        auto screen = make<Node>();
        // Starts at 1 because `screen` is itself one of the counted nodes: for 3 nodes, it gets 2
        // children.
        for (int i = 1; i < nodes; ++i) screen->add<Node>()->setPosition({double(i), 0});
        show(screen, canvas);
    };
    compare(
        state, [&] { show(Layouts::load(largest), canvas); }, bare);
    state.counters["nodes"] = nodes;
    state.SetLabel(largest);
}
BENCHMARK(opening)->Name("open the largest layout")->Unit(benchmark::kMillisecond)->UseManualTime();
}  // namespace
