// Starts the engine with the hall's layout until the first frame is drawn, and compares it with a bare SDL program.

#include "tests/bench/FirstFrame.h"

#include <SDL.h>
#include <spawn.h>
#include <sys/resource.h>
#include <sys/wait.h>

#include "engine/draw/Pictures.h"
#include "engine/Engine.h"
#include "engine/layout/Layouts.h"
#include "engine/scene/Stage.h"
#include "tests/bench/Compared.h"

namespace {
constexpr const char *kGame = "--first-frame", *kRaw = "--first-frame-raw";
constexpr const char* kFirstLayout = "hall/hall";

// Returns the memory that the process used at most, in megabytes.
double runChild(const char* argument) {
    char program[] = "/proc/self/exe";
    std::string text = argument;
    char* arguments[] = {program, text.data(), nullptr};
    pid_t child = 0;
    int status = 0;
    rusage used{};
    if (posix_spawn(&child, program, nullptr, nullptr, arguments, environ) != 0) return 0;
    wait4(child, &status, 0, &used);
    return double(used.ru_maxrss) / 1024;
}

void firstFrame(benchmark::State& state) {
    double memory = 0, rawMemory = 0;
    compare(
        state, [&] { memory = runChild(kGame); }, [&] { rawMemory = runChild(kRaw); });
    state.counters["MB"] = memory;
    state.counters["raw_MB"] = rawMemory;
}
BENCHMARK(firstFrame)->Name("start to first frame")->Unit(benchmark::kMillisecond)->UseManualTime();

int playGame() {
    EngineOptions options;
    options.headless = true;
    Engine engine(options);
    Stage::run(Layouts::load(kFirstLayout));
    engine.tick();
    engine.drawFrame();
    return 0;
}

// Only clears a picture of the same size.
int playRaw() {
    SDL_Surface* screen = SDL_CreateRGBSurfaceWithFormat(0, 1334, 750, 32, SDL_PIXELFORMAT_ARGB8888);
    SDL_FillRect(screen, nullptr, 0xFF000000);
    SDL_FreeSurface(screen);
    return 0;
}
}  // namespace

bool FirstFrame::isChild(std::string_view argument) { return argument == kGame || argument == kRaw; }
int FirstFrame::play(std::string_view argument) { return argument == kGame ? playGame() : playRaw(); }
