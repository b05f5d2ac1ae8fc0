// Measures how long a screen takes to open if none of its pictures has been drawn yet: the work of the main thread, and
// the time until all pictures are there. Also measures the memory in use after all screens have been opened.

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
void firstOpening(benchmark::State& state, const char* layout, int width, int height) {
    Engine engine({.width = width, .height = height, .headless = true, .silent = true});
    Atlas::setCaching(false);
    Stage::run(make<Node>());
    engine.tick();
    Canvas canvas;
    double totalSeconds = 0;
    for (auto _ : state) {
        Pictures::reset();
        Fonts::reset();
        // In the game, the fonts and the emoji are loaded before any of these screens opens.
        const Ref<Text> text = make<Text>("文", 30, Color{});
        Fonts::ownEmoji("🎁", 1);
        Ref<Node> screen;
        double mainThreadSeconds = seconds([&] {
            screen = Layouts::load(layout);
            Stage::scene()->addChild(screen);
            Loop::tick();
            Stage::draw(canvas);
        });
        totalSeconds += mainThreadSeconds + seconds([] { Atlas::waitUntilDrawn(); });
        state.SetIterationTime(mainThreadSeconds);
        screen->remove();
        Loop::tick();
    }
    state.counters["all_pictures_ms"] = totalSeconds * 1000 / double(state.iterations());
}

const bool registered = [] {
    for (const char* layout : {"family/familyMain", "hall/hall", "finish/finish2/finish2", "shiyong/shiyongPanel"}) {
        for (auto [width, height] : {std::pair{1334, 750}, std::pair{1920, 1080}}) {
            std::string name =
                std::string("first opening of ") + layout + ", " + std::to_string(height) + " pixels high";
            benchmark::RegisterBenchmark(name.c_str(), firstOpening, layout, width, height)
                ->Unit(benchmark::kMillisecond)
                ->UseManualTime();
        }
    }
    return true;
}();

double usedMegabytes() {
    size_t total = 0, resident = 0;
    std::ifstream("/proc/self/statm") >> total >> resident;
    return double(resident) * double(sysconf(_SC_PAGESIZE)) / (1 << 20);
}

void memory(benchmark::State& state) {
    Engine engine({.headless = true, .silent = true});
    Atlas::setCaching(false);
    Stage::run(make<Node>());
    engine.tick();
    const double before = usedMegabytes();
    for (auto _ : state) {
        for (const std::string& name : Layouts::allNames()) {
            Ref<Node> screen = Layouts::load(name);
            Stage::scene()->addChild(screen);
            engine.tick();
            engine.drawFrame();
            screen->remove();
            engine.tick();
        }
    }
    state.counters["MB"] = usedMegabytes() - before;
    state.counters["pages"] = double(Atlas::pageCount());  // of the atlas for small pictures and letters, 16 MB each
}
BENCHMARK(memory)->Name("all screens, one after the other")->Unit(benchmark::kMillisecond)->Iterations(1);
}  // namespace
