// Engines are made one after the other, each as if it were the first.

#include <gtest/gtest.h>
#include <SDL_image.h>

#include "engine/base/Clock.h"
#include "engine/draw/Canvas.h"
#include "engine/draw/Texture.h"
#include "engine/Engine.h"
#include "engine/input/Touch.h"
#include "engine/io/Storage.h"
#include "engine/Pace.h"
#include "engine/scene/Loop.h"
#include "engine/scene/Schedule.h"
#include "engine/scene/Stage.h"
#include "engine/text/TextField.h"
#include "engine/widgets/Scroll.h"
#include "tests/disk.h"

namespace {
class Patch : public Node {
public:
    explicit Patch(FrameRef frame) : frame_(std::move(frame)) {}
    void draw(Canvas& canvas) override {
        canvas.fill({0, 0, 100, 50}, Color::hex(0xFF0000));
        canvas.picture(*frame_, {0, 50, 100, 50});
    }

private:
    FrameRef frame_;
};

FrameRef blue() {
    Pixels pixels(10, 10);
    std::fill(pixels.data.begin(), pixels.data.end(), 0xFF0000FF);
    return Atlas::put(pixels, {10, 10});
}

// Newer systems have SDL 3, with a layer above it that looks like SDL 2 but for some of the events that a test hands over.
bool overSdl3() {
    SDL_version version;
    SDL_GetVersion(&version);
    return version.patch >= 50;
}
}  // namespace

TEST(Engine, LeavesNothingToTheNextOne) {
    std::vector<int> chance;
    FrameRef survivor;
    for (int run = 0; run < 3; ++run) {
        Engine engine({.headless = true, .silent = true, .seed = 7});
        EXPECT_EQ(Stage::scene(), nullptr);
        EXPECT_EQ(Clock::seconds(), int64_t(engine.options().startTime));
        EXPECT_FALSE(Storage::has("seen"));
        Storage::setFlag("seen", true);
        chance.push_back(Random::between(0, 1000000));
        int calls = 0;
        Schedule::every(0, [&](double) { ++calls; });  // the next engine must not call this one's
        survivor = blue();
        Stage::run(make<Patch>(survivor));
        engine.tick(60);
        engine.frame();
        EXPECT_EQ(calls, 60);
        EXPECT_EQ(Clock::seconds(), int64_t(engine.options().startTime) + 1);
    }
    EXPECT_EQ(chance, std::vector<int>(3, chance[0]));
    EXPECT_EQ(survivor->texture->read(survivor->area).row(0)[0], 0xFF0000FF);
}

TEST(Engine, SavesWhatIsOnShow) {
    OwnFolder folder;
    Engine engine({.width = 667, .height = 375, .headless = true, .silent = true});
    auto scene = make<Patch>(blue());
    scene->setAnchor({0, 0});
    Stage::run(scene);
    engine.tick();
    std::string file = folder.path + "new/shot.png";
    ASSERT_TRUE(engine.saveScreenshot(file));
    Pixels shown = Pixels::from(IMG_Load(file.c_str()));
    ASSERT_EQ(shown.width, 667);
    ASSERT_EQ(shown.height, 375);
    EXPECT_EQ(shown.row(374)[10], 0xFFFF0000);
    EXPECT_EQ(shown.row(335)[10], 0xFF0000FF);
    EXPECT_EQ(shown.row(10)[300], 0xFF000000);
    EXPECT_FALSE(engine.saveScreenshot("/proc/nowhere/shot.png"));
}

// Whatever size it has by then, and whether a card draws it or not.
TEST(Engine, AWindowGivesAPictureOfWhatItShows) {
    setenv("SDL_VIDEODRIVER", "dummy", 0);
    OwnFolder folder;
    Engine engine({.width = 800, .height = 450, .silent = true, .writablePath = folder.path});
    Stage::run(make<Patch>(blue()));
    for (const int width : {800, 1300}) {
        SDL_SetWindowSize(SDL_RenderGetWindow(engine.renderer()), width, 450);
        for (const uint64_t first = Clock::ticks(); Clock::ticks() < first + 3;) engine.runFrame();
        const FrameRef shown = engine.captureFrame();
        ASSERT_TRUE(shown);
        EXPECT_EQ(shown->size, Stage::size());
        const Pixels pixels = shown->texture->read(shown->area);
        ASSERT_EQ(pixels.width, int(Stage::frame().width));
        const double scale = Stage::pixelsPerPoint();
        auto at = [&](double x, double y) { return pixels.row(pixels.height - 1 - int(y * scale))[int(x * scale)]; };
        EXPECT_EQ(at(50, 25), 0xFFFF0000);
        EXPECT_EQ(at(50, 75), 0xFF0000FF);
        EXPECT_EQ(at(150, 75), 0xFF000000);
    }
}

// A desktop puts a frame around it, also one without panels. Where there is no desktop, a size that was asked for holds.
TEST(Engine, AWindowFitsOnTheScreenWithItsFrame) {
    setenv("SDL_VIDEODRIVER", "dummy", 1);  // its screen has 1024x768
    OwnFolder folder;
    for (const int height : {768, 500}) {
        for (const bool grows : {true, false}) {
            Engine engine({.width = 1024,
                           .height = height,
                           .scaleWithScreen = grows,
                           .silent = true,
                           .writablePath = folder.path});
            int wide = 0, high = 0;
            SDL_GetWindowSize(SDL_RenderGetWindow(engine.renderer()), &wide, &high);
            EXPECT_EQ(wide <= 1024 - 10 && high <= 768 - 40, grows) << wide << "x" << high;
        }
    }
}

TEST(Engine, DrawsOnceATick) {
    setenv("SDL_VIDEODRIVER", "dummy", 1);
    OwnFolder folder;
    Engine engine({.silent = true, .writablePath = folder.path});
    Stage::run(make<Patch>(blue()));
    int turns = 0;
    for (const uint64_t first = Clock::ticks(); Clock::ticks() < first + 30; ++turns) {
        Stage::scene()->setX(turns);
        engine.runFrame();
    }
    EXPECT_LE(turns, 31);
}

TEST(Engine, GivesTheCardItsPicturesAgainAfterASleep) {
    setenv("SDL_VIDEODRIVER", "dummy", 1);
    OwnFolder folder;
    Engine engine({.silent = true, .writablePath = folder.path});
    for (const bool minimised : {false, true}) {
        const FrameRef frame = blue();
        const SDL_Rect area{int(frame->area.x), int(frame->area.y), 1, 1};
        const uint32_t rubbish = 0xFF123456;
        uint32_t shown = 0;
        engine.runFrame();
        SDL_UpdateTexture(frame->texture->copyFor(engine.renderer()), &area, &rubbish, 4);
        if (minimised) Loop::enterBackground();
        Clock::advance(3600);
        engine.runFrame();
        SDL_RenderCopy(engine.renderer(), frame->texture->copyFor(engine.renderer()), &area, nullptr);
        SDL_RenderReadPixels(engine.renderer(), &area, SDL_PIXELFORMAT_ARGB8888, &shown, 4);
        EXPECT_EQ(shown, 0xFF0000FF) << minimised;
        Loop::enterForeground();
    }
}

// More than 31 bytes come in an event of their own, whose text is its taker's.
TEST(Engine, HearsOfALongTextThatIsBeingComposed) {
    if (overSdl3()) GTEST_SKIP() << "SDL 3 takes no such event from a test";
    setenv("SDL_VIDEODRIVER", "dummy", 1);
    OwnFolder folder;
    Engine engine({.silent = true, .writablePath = folder.path});
    auto field = make<TextField>();
    Stage::run(field);
    auto play = [&] {
        for (const uint64_t first = Clock::ticks(); Clock::ticks() < first + 2;) engine.runFrame();
    };
    play();
    field->edit();
    field->setText("a");
    SDL_Event event{.editExt = {.type = SDL_TEXTEDITING_EXT}};
    event.editExt.text = SDL_strdup("ni hao shi jie ni hao shi jie ni hao");
    SDL_PushEvent(&event);
    play();
    Input::key(keyBackspace, true);  // is the input method's while it composes
    play();
    EXPECT_EQ(field->text(), "a");
}

TEST(Engine, AHeldReturnKeyEndsOneLine) {
    setenv("SDL_VIDEODRIVER", "dummy", 1);
    OwnFolder folder;
    Engine engine({.silent = true, .writablePath = folder.path});
    auto field = make<TextField>();
    Stage::run(field);
    int lines = 0;
    field->onEvent([&](TextField::Event event) {
        if (event == TextField::Event::returned) ++lines, field->edit();
    });
    auto play = [&] {
        for (const uint64_t first = Clock::ticks(); Clock::ticks() < first + 2;) engine.runFrame();
    };
    play();
    field->edit();
    for (const bool several : {false, true}) {
        field->setMultiline(several);
        for (const bool held : {false, true, true, false}) {
            SDL_Event event{.key = {.type = SDL_KEYDOWN}};
            event.key.keysym.sym = SDLK_RETURN;
            event.key.repeat = held;
            SDL_PushEvent(&event);
            play();
        }
    }
    EXPECT_EQ(lines, 2);
    EXPECT_EQ(field->text(), "\n\n\n\n");
}

TEST(Engine, ScrollsAsTheSystemTurnsTheWheel) {
    setenv("SDL_VIDEODRIVER", "dummy", 1);
    OwnFolder folder;
    Engine engine({.silent = true, .writablePath = folder.path});
    auto view = make<ScrollView>(Axis::both);
    view->setAnchor({0, 0});
    view->setSize({400, 400});
    view->setInnerSize({4000, 4000});
    Stage::run(view);
    struct Case {
        float right, up;
        int keys;
        Vec2 moved;
    };
    for (const Case& c : {Case{0, -1, 0, {0, 100}}, {1, 0, 0, {-100, 0}}, {0, -1, KMOD_LSHIFT, {-100, 0}}}) {
        view->setOffset({-2000, -2000});
        SDL_SetModState(SDL_Keymod(c.keys));
        SDL_Event mouse{.motion = {.type = SDL_MOUSEMOTION}}, wheel{.wheel = {.type = SDL_MOUSEWHEEL}};
        mouse.motion.x = 100, mouse.motion.y = 500;
        wheel.wheel.preciseX = c.right, wheel.wheel.preciseY = c.up;
        if (overSdl3()) wheel.wheel.x = int(c.right), wheel.wheel.y = int(c.up);  // it takes whole notches
        SDL_PushEvent(&mouse);
        SDL_PushEvent(&wheel);
        for (const uint64_t first = Clock::ticks(); Clock::ticks() < first + 20;) engine.runFrame();
        EXPECT_LT((view->offset() - Vec2{-2000, -2000} - c.moved).length(), 1) << c.right << " " << c.keys;
    }
    SDL_SetModState(KMOD_NONE);
}

// Painted ones are dear: beyond 1920 x 1200 pixels, the rest is enlarged.
TEST(Engine, AWindowHasAsManyPixelsAsItsSizeOnceThatHasSettled) {
    setenv("SDL_VIDEODRIVER", "dummy", 1);
    OwnFolder folder;
    Engine engine({.width = 800, .height = 450, .silent = true, .writablePath = folder.path});
    Stage::run(make<Patch>(blue()));
    const Size visible = Stage::size();
    auto wait = [&](double seconds) {
        for (const double end = Clock::uptime() + seconds; Clock::uptime() < end;) engine.runFrame();
    };
    for (const auto& [window, frame] :
         {std::pair<Size, Size>{{1600, 1000}, {1600, 900}}, {{3840, 2160}, {1920, 1080}}}) {
        const Size before = Stage::frame();
        SDL_SetWindowSize(SDL_RenderGetWindow(engine.renderer()), int(window.width), int(window.height));
        wait(0.1);
        EXPECT_EQ(Stage::frame(), before);
        wait(0.4);
        EXPECT_EQ(Stage::frame(), frame);
        EXPECT_EQ(Stage::size(), visible);
    }
}

// However quickly F11 is pressed: a desktop may put it lower each time, by the title bar that it gets back.
TEST(Engine, AWindowThatHasFilledTheScreenReturnsToItsPlace) {
    setenv("SDL_VIDEODRIVER", "dummy", 1);
    OwnFolder folder;
    Engine engine({.width = 800, .height = 450, .silent = true, .writablePath = folder.path});
    SDL_Window* window = SDL_RenderGetWindow(engine.renderer());
    auto top = [&] {
        int y = 0;
        SDL_GetWindowPosition(window, nullptr, &y);
        return y;
    };
    const int before = top();
    for (const double pause : {0.3, 0.05, 0.05, 0.05}) {
        SDL_Event event{.key = {.type = SDL_KEYDOWN}};
        event.key.keysym.sym = SDLK_F11;
        SDL_PushEvent(&event);
        engine.runFrame();
        if (!(SDL_GetWindowFlags(window) & SDL_WINDOW_FULLSCREEN)) SDL_SetWindowPosition(window, 0, top() + 30);
        for (const double end = Clock::uptime() + pause; Clock::uptime() < end;) engine.runFrame();
    }
    for (const double end = Clock::uptime() + 3; top() != before && Clock::uptime() < end;) engine.runFrame();
    EXPECT_EQ(top(), before);
}

TEST(Engine, AMinimisedWindowLetsTheScreenSleep) {
    setenv("SDL_VIDEODRIVER", "dummy", 1);
    OwnFolder folder;
    Engine engine({.silent = true, .writablePath = folder.path});
    for (const bool minimised : {false, true, false}) {
        SDL_Event event{.window = {.type = SDL_WINDOWEVENT}};
        event.window.event = minimised ? SDL_WINDOWEVENT_MINIMIZED : SDL_WINDOWEVENT_RESTORED;
        SDL_PushEvent(&event);
        for (int turns = 0; turns < 2; ++turns) engine.runFrame();
        EXPECT_EQ(bool(SDL_IsScreenSaverEnabled()), minimised);
    }
}

TEST(Clock, TimeAwayCountsOnADeviceToo) {
    Clock::useDevice();
    double now = Clock::now(), running = Clock::uptime();
    Clock::advance(100);
    EXPECT_GE(Clock::now(), now + 100);
    EXPECT_GE(Clock::uptime(), running + 100);
    Clock::useTicks(0);
}

TEST(Clock, ReadsTheZoneOfWhereTheDeviceIsNow) {
    const char* before = std::getenv("TZ");
    const std::string home = before ? before : "";
    Clock::useDevice();
    for (const auto& [zone, hour] : {std::pair{"CST-8", 8}, {"CET-1", 1}}) {
        setenv("TZ", zone, 1);
        EXPECT_EQ(Clock::local(0).hour, hour);
    }
    before ? setenv("TZ", home.c_str(), 1) : unsetenv("TZ");
    Clock::useTicks(0);
}

TEST(Pace, KeepsToTheClockAndStaysEven) {
    struct Case {
        double displayed;  // frames a second
        int fewest, most;  // ticks a frame
    };
    const Case cases[] = {{60, 1, 1}, {59.94, 1, 2}, {65, 0, 1}, {30, 2, 2}, {120, 0, 1}, {144, 0, 1}, {24, 2, 3}};
    for (const Case& c : cases) {
        Pace pace;
        int ticks = 0, uneven = 0;
        constexpr int kSeconds = 60;
        for (int frame = 0; frame < int(c.displayed * kSeconds); ++frame) {
            double late = frame % 3 == 1 ? 0.08 : frame % 3 == 2 ? -0.08 : 0;  // of a tick
            int due = pace.due(60 / c.displayed + late);
            EXPECT_GE(due, c.fewest) << c.displayed;
            EXPECT_LE(due, c.most) << c.displayed;
            uneven += due != 1;
            ticks += due;
        }
        EXPECT_NEAR(ticks, 60 * kSeconds, 2) << c.displayed;
        EXPECT_LE(uneven, c.displayed == 59.94 ? 5 : int(c.displayed * kSeconds)) << c.displayed;
    }
    Pace pace;
    EXPECT_EQ(pace.due(600), Pace::kMaxTicks);
    EXPECT_EQ(pace.due(1), 1);
}

TEST(Pace, CatchesUpOnlyWithASlowDisplay) {
    Pace pace;
    std::vector<int> stalls, slow;
    for (int i = 0; i < 3; ++i) pace.frameShown(1), stalls.push_back(pace.due(60));
    for (const double taken : {60, 60, 600, 1, 60}) pace.frameShown(taken), slow.push_back(pace.due(taken));
    EXPECT_EQ(stalls, (std::vector<int>{4, 4, 4}));
    EXPECT_EQ(slow, (std::vector<int>{4, 60, 120, 1, 4}));
}

// A picture of its own for each tick, where the display shows so many: also where it takes the next one at once.
TEST(Pace, EachTickIsShown) {
    for (const double displayed : {60, 75, 120, 144, 165, 240, 10'000}) {
        Pace pace;
        int ticks = 0, pictures = 0;
        double now = 0, last = 0;  // in ticks
        while (now < 600) {
            const int due = pace.due(now - std::exchange(last, now));
            ticks += due, pictures += due > 0;
            if (due > 0) now = (std::floor(now * displayed / 60 + 1e-6) + 1) * 60 / displayed;
            now = std::max(now, last + pace.ticksUntilNext());
        }
        EXPECT_NEAR(ticks, 600, 1) << displayed;
        EXPECT_EQ(pictures, ticks) << displayed;
    }
}
