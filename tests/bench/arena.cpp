// A match under way: a tick with thirty snakes and the recording of a frame; the counterpart writes the same vertices
// into an array.

#include <SDL.h>

#include "engine/draw/Canvas.h"
#include "engine/Engine.h"
#include "engine/scene/Loop.h"
#include "engine/scene/Stage.h"
#include "native/arena/NativeArena.h"
#include "native/NativeLayer.h"
#include "tests/bench/Compared.h"

namespace {
struct NobodyHears : ArenaHost {
    void notify(int, std::string, std::function<bool()>) override {}
    int64_t askNumber(int, const std::string&) override { return 0; }
    std::string askText(int, const std::string&) override { return "x"; }
    bool vibrationOn() const override { return false; }
};

void match(benchmark::State& state) {
    constexpr int kUnderWay = 90 * 60;
    EngineOptions options;
    options.headless = true;
    Engine engine(options);
    auto panel = make<Node>();
    panel->setName("FightPanel");
    auto scene = make<Node>();
    scene->addChild(panel);
    Stage::run(scene);
    engine.tick();
    NobodyHears host;
    NativeArena arena(host);
    arena.command(NativeCommand::enterFight, R"({"fightModel":3})");
    arena.play("auto");
    engine.tick(kUnderWay);
    Canvas canvas;
    Stage::draw(canvas);
    std::vector<SDL_Vertex> vertices(canvas.quadCount() * 4);
    compare(
        state,
        [&] {
            Loop::tick();
            Stage::draw(canvas);
        },
        [&] {
            float x = 0;
            for (SDL_Vertex& vertex : vertices) vertex = {{x += 1, x}, {255, 255, 255, 255}, {x, x}};
            benchmark::DoNotOptimize(vertices.data());
        });
    state.counters["quads"] = double(canvas.quadCount());
    state.counters["batches"] = double(canvas.batchCount());
}
BENCHMARK(match)->Name("a match: tick and frame")->Unit(benchmark::kMicrosecond)->UseManualTime();
}  // namespace
