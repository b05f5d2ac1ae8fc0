// A match under way: a tick with thirty snakes and the recording of a frame; the counterpart writes the same vertices
// into an array.

#include "engine/Engine.h"
#include "engine/scene/Stage.h"
#include "native/arena/NativeArena.h"
#include "native/NativeLayer.h"
#include "tests/bench/Frames.h"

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
    tickAndDraw(state);
}
BENCHMARK(match)->Name("a match: tick and frame")->Unit(benchmark::kMicrosecond)->UseManualTime();
}  // namespace
