// Measures how long a screen full of texts takes to open and record, compared with the font library rendering the same
// texts one by one.

#include <SDL_ttf.h>

#include "engine/draw/Canvas.h"
#include "engine/scene/Loop.h"
#include "engine/scene/Stage.h"
#include "engine/text/Font.h"
#include "engine/text/Text.h"
#include "tests/bench/Compared.h"

namespace {
constexpr int kTexts = 200, kSize = 24;
constexpr const char* kFile = "/usr/share/fonts/opentype/noto/NotoSansCJK-Bold.ttc";

// Returns eight characters, most of them different.
std::string words(int index) {
    std::string text;
    // The offsets stay below 900, so texts share letters: text 37 starts at 37 * 5 = 185, which is
    // also the sixth character of text 0 (5 * 37).
    for (int i = 0; i < 8; ++i) text += Utf8::from(uint32_t(0x4E00 + (index * 5 + i * 37) % 900));
    return text;
}

void openScreen(Canvas& canvas) {
    auto scene = make<Node>();
    for (int i = 0; i < kTexts; ++i) {
        auto* text = scene->add<Text>(words(i), kSize);
        // Five columns and 40 rows: text 7 stands in column 2 of row 1, at (500, 28).
        text->setPosition({double(i % 5) * 200 + 100, double(i / 5) * 18 + 10});
        text->setOutline({0, 0, 0, 255}, 2);
    }
    Stage::run(scene);
    Loop::tick();
    Stage::draw(canvas);
}

// The reference keeps nothing between texts: each surface is freed as soon as it is rendered, and
// no outline is drawn.
void renderEach(TTF_Font* font) {
    for (int i = 0; i < kTexts; ++i)
        SDL_FreeSurface(TTF_RenderUTF8_Blended(font, words(i).c_str(), {255, 255, 255, 255}));
}

void measure(benchmark::State& state, bool emptyCache) {
    Canvas canvas;
    TTF_Init();
    TTF_Font* font = TTF_OpenFont(kFile, kSize);
    // Opening the screen once before measuring fills the cache, so that the benchmark with cached
    // letters doesn't pay for them in its first pass.
    openScreen(canvas);
    compare(
        state,
        [&] {
            // The reset belongs to the measured work and comes before each opening. Otherwise only
            // the first pass would have to draw the letters.
            if (emptyCache) Fonts::reset();
            openScreen(canvas);
        },
        [&] { renderEach(font); });
    TTF_CloseFont(font);
    Loop::reset();
}

void firstTime(benchmark::State& state) { measure(state, true); }
void again(benchmark::State& state) { measure(state, false); }
BENCHMARK(firstTime)->Name("200 texts, no letter cached")->Unit(benchmark::kMicrosecond)->UseManualTime();
BENCHMARK(again)->Name("200 texts, all letters cached")->Unit(benchmark::kMicrosecond)->UseManualTime();
}  // namespace
