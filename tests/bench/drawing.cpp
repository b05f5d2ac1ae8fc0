// Measures drawing. Two benchmarks compare a node tree with the same quads drawn by SDL alone. The third one only
// records frames, and compares that with writing as many vertices into an array.

#include <SDL.h>

#include "engine/base/Clock.h"
#include "engine/draw/Canvas.h"
#include "engine/draw/Pictures.h"
#include "engine/draw/Texture.h"
#include "engine/Engine.h"
#include "engine/scene/Action.h"
#include "engine/scene/Loop.h"
#include "engine/scene/Stage.h"
#include "engine/text/Text.h"
#include "tests/bench/Compared.h"
#include "tests/bench/Frames.h"

namespace {
constexpr int kSprites = 5000, kPictures = 20, kSide = 48;
constexpr int kHalf = 128;  // opacity

EngineOptions headless() {
    EngineOptions options;
    options.headless = true;
    return options;
}

class Sprite : public Node {
public:
    explicit Sprite(FrameRef frame) : frame_(std::move(frame)) { setSize(frame_->size); }
    void draw(Canvas& canvas) override { canvas.drawPicture(*frame_, {0, 0, width(), height()}); }

private:
    FrameRef frame_;
};

Ref<Node> emptyScene() {
    auto scene = make<Node>();
    scene->setAnchor({0, 0});
    scene->setSize(Stage::size());
    return scene;
}

std::vector<FrameRef> pictures() {
    std::vector<FrameRef> result;
    for (int i = 0; i < kPictures; ++i) {
        Pixels pixels(kSide, kSide);
        for (uint32_t& pixel : pixels.data) pixel = 0xFF000000 | uint32_t(Random::between(0, 0xFFFFFF));
        result.push_back(Atlas::put(pixels, {kSide, kSide}));
    }
    return result;
}

// Returns the place of a sprite. All sprites move in each frame.
Vec2 placeOf(int sprite, int frame) {
    return {double((sprite * 37 + frame * 3) % 1280 + kSide / 2), double((sprite * 61 + frame * 2) % 700 + kSide / 2)};
}

// Draws the same quads from plain arrays, as a program without a node tree would do it.
class PlainQuads {
public:
    PlainQuads(SDL_Renderer* renderer, const std::vector<FrameRef>& frames) : renderer_(renderer) {
        const Texture& page = *frames[0]->texture;
        texture_ = SDL_CreateTexture(renderer, SDL_PIXELFORMAT_ARGB8888, SDL_TEXTUREACCESS_STATIC, page.width(),
                                     page.height());
        SDL_UpdateTexture(texture_, nullptr, page.row(0), page.width() * 4);
        SDL_SetTextureBlendMode(texture_, SDL_BLENDMODE_BLEND);
        for (const FrameRef& frame : frames) {
            areas_.push_back({float(frame->area.x / page.width()), float(frame->area.y / page.height()),
                              float(frame->area.width / page.width()), float(frame->area.height / page.height())});
        }
        for (int i = 0; i < kSprites; ++i) {
            for (int corner : {0, 1, 2, 0, 2, 3}) indices_.push_back(i * 4 + corner);
        }
        vertices_.resize(kSprites * 4);
    }
    ~PlainQuads() { SDL_DestroyTexture(texture_); }
    void draw(int frame) {
        // On small screens, the window and all in it are smaller.
        const float scale = float(Stage::windowSize().width / Stage::size().width);
        SDL_SetRenderDrawColor(renderer_, 0, 0, 0, 255);
        SDL_RenderClear(renderer_);
        const SDL_Color half{255, 255, 255, kHalf};
        for (int i = 0; i < kSprites; ++i) {
            Vec2 at = placeOf(i, frame);
            const SDL_FRect& area = areas_[size_t(i % kPictures)];
            for (int corner = 0; corner < 4; ++corner) {
                float right = corner == 1 || corner == 2, bottom = corner > 1;
                vertices_[size_t(i * 4 + corner)] = {{scale * (float(at.x) - kSide / 2 + right * kSide),
                                                      scale * (float(at.y) - kSide / 2 + bottom * kSide)},
                                                     half,
                                                     {area.x + right * area.w, area.y + bottom * area.h}};
            }
        }
        SDL_RenderGeometry(renderer_, texture_, vertices_.data(), int(vertices_.size()), indices_.data(),
                           int(indices_.size()));
        SDL_RenderFlush(renderer_);
    }

private:
    SDL_Renderer* renderer_;
    SDL_Texture* texture_;
    std::vector<SDL_FRect> areas_;
    std::vector<SDL_Vertex> vertices_;
    std::vector<int> indices_;
};

void fillWithSprites(Node& scene, const std::vector<FrameRef>& frames) {
    for (int i = 0; i < kSprites; ++i) scene.add<Sprite>(frames[size_t(i % kPictures)])->setOpacity(kHalf);
}

void moveSprites(Node& scene, int frame) {
    int i = 0;
    for (const Ref<Node>& sprite : scene.children()) sprite->setPosition(placeOf(i++, frame));
}

// Draws into memory, as on a machine without a graphics card.
void sprites(benchmark::State& state) {
    Engine engine(headless());
    auto scene = emptyScene();
    auto frames = pictures();
    fillWithSprites(*scene, frames);
    Stage::run(scene);
    engine.tick();
    SDL_Surface* screen = SDL_CreateRGBSurfaceWithFormat(0, engine.options().width, engine.options().height, 32,
                                                         SDL_PIXELFORMAT_ARGB8888);
    SDL_Renderer* renderer = SDL_CreateSoftwareRenderer(screen);
    {
        PlainQuads plainQuads(renderer, frames);
        int frame = 0;
        compare(
            state,
            [&] {
                moveSprites(*scene, ++frame);
                engine.drawFrame();
            },
            [&] { plainQuads.draw(frame); });
    }
    SDL_DestroyRenderer(renderer);
    SDL_FreeSurface(screen);
}
BENCHMARK(sprites)->Name("5000 sprites, painted")->Unit(benchmark::kMillisecond)->UseManualTime();

// Draws with the graphics card or its software replacement. Without a display, the window is invisible. The engine
// records each frame, but shows no more than the display can. So a fast computer shows only some of them, while SDL
// alone shows all.
void spritesInWindow(benchmark::State& state) {
    if (!std::getenv("DISPLAY") && !std::getenv("WAYLAND_DISPLAY")) setenv("SDL_VIDEODRIVER", "offscreen", 0);
    SDL_SetHintWithPriority(SDL_HINT_RENDER_VSYNC, "0", SDL_HINT_OVERRIDE);
    EngineOptions options = headless();
    options.headless = false;
    options.silent = true;
    std::unique_ptr<Engine> engine;
    try {
        engine = std::make_unique<Engine>(options);
    } catch (const std::exception&) {
        return state.SkipWithError("no window can be opened");
    }
    auto scene = emptyScene();
    auto frames = pictures();
    fillWithSprites(*scene, frames);
    Stage::run(scene);
    engine->tick();
    PlainQuads plainQuads(engine->renderer(), frames);
    int frame = 0;
    compare(
        state,
        [&] {
            moveSprites(*scene, ++frame);
            engine->drawFrame();
        },
        [&] {
            plainQuads.draw(frame);
            SDL_RenderPresent(engine->renderer());
        });
}
BENCHMARK(spritesInWindow)->Name("5000 sprites, in a window")->Unit(benchmark::kMillisecond)->UseManualTime();

// Measures a tick and the recording of a frame, without painting it.
void busyScreen(benchmark::State& state) {
    constexpr int kNodes = 500, kActing = 60, kTexts = 100;
    Engine engine(headless());
    auto scene = emptyScene();
    FrameRef picture = Pictures::find("kit/button-yellow");
    for (int i = 0; i < kNodes; ++i) {
        Node* node = i < kTexts ? static_cast<Node*>(scene->add<Text>("金币 128,450")) : scene->add<Sprite>(picture);
        node->setPosition(placeOf(i * 11, 0));
        if (i % (kNodes / kActing) != 0) continue;
        node->run(Act::forever(
            Act::sequence({Act::moveBy(0.5, {20, 0}), Act::moveBy(0.5, {-20, 0}), Act::fadeTo(0.2, kHalf)})));
    }
    Stage::run(scene);
    engine.tick();
    compareTickAndRecording(state);
}
BENCHMARK(busyScreen)->Name("tick and record 500 nodes")->Unit(benchmark::kMicrosecond)->UseManualTime();
}  // namespace
