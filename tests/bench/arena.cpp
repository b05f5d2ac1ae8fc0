// Measures a running match: its ticks and frames, and what a room's match costs the server and the game. A frame that
// is only recorded is compared with writing the same vertices into an array, and a painted one with filling the screen
// with one colour.

#include <algorithm>
#include <vector>

#include "engine/Engine.h"
#include "engine/scene/Stage.h"
#include "native/arena/NativeArena.h"
#include "native/NativeLayer.h"
#include "tests/bench/Frames.h"
#include "tests/fixed_match.h"

namespace {
struct SilentHost : ArenaHost {
    void notify(int, std::string, std::function<bool()>) override {}
    int64_t askNumber(int, const std::string&) override { return 0; }
    std::string askText(int, const std::string&) override { return "x"; }
    bool isVibrationOn() const override { return false; }
    void send(int, const std::string&) override {}
};

void match(benchmark::State& state, bool painted) {
    constexpr int kTicksBefore = 90 * 60;
    EngineOptions options;
    options.headless = true;
    Engine engine(options);
    auto panel = make<Node>();
    panel->setName("FightPanel");
    auto scene = make<Node>();
    scene->addChild(panel);
    Stage::run(scene);
    engine.tick();
    SilentHost host;
    NativeArena arena(host);
    arena.command(NativeCommand::enterFight, R"({"fightModel":3})");
    arena.runTestCommand("auto");
    engine.tick(kTicksBefore);
    if (!painted) return compareTickAndRecording(state);
    std::vector<uint32_t> screen(size_t(options.width) * size_t(options.height));
    compare(
        state,
        [&] {
            engine.tick();
            engine.drawFrame();
        },
        [&] {
            std::ranges::fill(screen, ++screen[0]);
            benchmark::DoNotOptimize(screen.data());
        });
}

// A match of a room that has run for a minute. The server plays it, too, and each game looks some ticks ahead in each
// frame.
std::unique_ptr<arena::Field> runningMatch(benchmark::State& state) {
    if (hashOfFixedMatch() != arena::kRulesHash)
        state.SkipWithError("kRulesHash does not match the rules of this program");
    const arena::Mode& mode = *arena::Mode::of(int(state.range(0)));
    auto field = arena::Field::ofRoom(mode, seatsOf(mode), Json::list({"0", "1", "2"}), 1);
    for (uint8_t player = 0; player < 3; ++player)
        field->obey({.kind = arena::Order::steerByComputer, .player = player});
    for (int tick = 0; tick < 60 * arena::kTicksPerSecond; ++tick) field->tick();
    return field;
}

void roomTick(benchmark::State& state) {
    auto field = runningMatch(state);
    for (auto turn : state) field->tick();
}

void lookAhead(benchmark::State& state) {
    constexpr int kTicks = 9;
    const auto field = runningMatch(state);
    arena::World shown = field->world();
    for (auto turn : state) {
        shown = field->world();
        for (int tick = 0; tick < kTicks; ++tick) shown.tickWithoutDeaths();
    }
}
BENCHMARK(roomTick)
    ->Name("a room's match at the server: a tick, teams and black hole")
    ->Arg(arena::team)
    ->Arg(arena::devour)
    ->Unit(benchmark::kMicrosecond);
BENCHMARK(lookAhead)
    ->Name("a look ahead of nine ticks, teams and black hole")
    ->Arg(arena::team)
    ->Arg(arena::devour)
    ->Unit(benchmark::kMicrosecond);
BENCHMARK_CAPTURE(match, recorded, false)
    ->Name("a match: tick and frame")
    ->Unit(benchmark::kMicrosecond)
    ->UseManualTime();
BENCHMARK_CAPTURE(match, painted, true)->Name("a match, painted")->Unit(benchmark::kMicrosecond)->UseManualTime();
}  // namespace
