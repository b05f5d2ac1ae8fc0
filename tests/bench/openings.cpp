// Screens that are opened for the first time, when none of their pictures is drawn yet: how long the main thread has to
// do with it, how long it takes until all is there, and the memory that is held after all screens were open.

#include <unistd.h>

#include <fstream>

#include "engine/draw/Canvas.h"
#include "engine/draw/Pictures.h"
#include "engine/draw/Texture.h"
#include "engine/Engine.h"
#include "engine/layout/Layouts.h"
#include "engine/scene/Loop.h"
#include "engine/scene/Stage.h"
#include "engine/text/Font.h"
#include "engine/text/Text.h"
#include "tests/bench/Compared.h"

namespace {
void firstOpening(benchmark::State& state, const char* layout, int wide, int high) {
    Engine engine({.width = wide, .height = high, .headless = true, .silent = true});
    Atlas::setCaching(false);
    Stage::run(make<Node>());
    engine.tick();
    Canvas canvas;
    double whole = 0;
    for (auto _ : state) {
        Pictures::reset();
        Fonts::reset();
        const Ref<Text> written = make<Text>("文", 30, Color{});  // the fonts are open since the welcome screen
        Fonts::ownEmoji("🎁", 1);                                  // the signs are read since the hall
        Ref<Node> screen;
        double taken = seconds([&] {
            screen = Layouts::load(layout);
            Stage::scene()->addChild(screen);
            Loop::tick();
            Stage::draw(canvas);
        });
        whole += taken + seconds([] { Atlas::waitUntilDrawn(); });
        state.SetIterationTime(taken);
        screen->remove();
        Loop::tick();
    }
    state.counters["whole_ms"] = whole * 1000 / double(state.iterations());
}

const bool registered = [] {
    for (const char* layout : {"family/familyMain", "hall/hall", "finish/finish2/finish2", "shiyong/shiyongPanel"}) {
        for (auto [wide, high] : {std::pair{1334, 750}, std::pair{1920, 1080}}) {
            std::string name = std::string("first opening of ") + layout + ", " + std::to_string(high) + " pixels high";
            benchmark::RegisterBenchmark(name.c_str(), firstOpening, layout, wide, high)
                ->Unit(benchmark::kMillisecond)
                ->UseManualTime();
        }
    }
    return true;
}();

double megabytes() {
    size_t whole = 0, resident = 0;
    std::ifstream("/proc/self/statm") >> whole >> resident;
    return double(resident) * double(sysconf(_SC_PAGESIZE)) / (1 << 20);
}

void memory(benchmark::State& state) {
    Engine engine({.headless = true, .silent = true});
    Atlas::setCaching(false);
    Stage::run(make<Node>());
    engine.tick();
    const double before = megabytes();
    for (auto _ : state) {
        for (const std::string& name : Layouts::all()) {
            Ref<Node> screen = Layouts::load(name);
            Stage::scene()->addChild(screen);
            engine.tick();
            engine.frame();
            screen->remove();
            engine.tick();
        }
    }
    state.counters["MB"] = megabytes() - before;
    state.counters["pages"] = double(Atlas::pages());  // of small pictures and letters, 16 MB each
}
BENCHMARK(memory)->Name("all screens, one after the other")->Unit(benchmark::kMillisecond)->Iterations(1);
}  // namespace
