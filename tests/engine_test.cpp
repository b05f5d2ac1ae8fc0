// Tests of the engine, its window, the clock and the pace of ticks.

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
// Draws a red rectangle and a picture above it.
class Patch : public Node {
public:
    explicit Patch(FrameRef frame) : frame_(std::move(frame)) {}
    // Coordinates are in points with y upwards: red fills y 0 to 50 and the picture y 50 to 100. A
    // test that reads (50, 25) therefore expects red, (50, 75) the picture, and x 150 nothing of
    // either.
    void draw(Canvas& canvas) override {
        canvas.fill({0, 0, 100, 50}, Color::hex(0xFF0000));
        canvas.drawPicture(*frame_, {0, 50, 100, 50});
    }

private:
    FrameRef frame_;
};

// Pixels are ARGB numbers with the alpha in the top byte, so opaque blue is 0xFF0000FF. Tests
// compare the pixels they read back with this same number.
FrameRef bluePicture() {
    Pixels pixels(10, 10);
    std::fill(pixels.data.begin(), pixels.data.end(), 0xFF0000FF);
    return Atlas::put(pixels, {10, 10});
}

// Newer systems have SDL 3 with a compatibility layer for SDL 2. The layer treats some events of these tests in another
// way.
bool usesSdl3() {
    // SDL_GetVersion asks the library that is loaded at run time, not the headers. Patch numbers
    // from 50 on are taken as the compatibility layer.
    SDL_version version;
    SDL_GetVersion(&version);
    return version.patch >= 50;
}
}  // namespace

// Three engines live one after the other in the same process, each destroyed at the end of its
// pass. Whatever one leaves in the static parts, such as the scene, the storage flag, the clock or
// the random numbers, would show up in the checks of the next pass.
TEST(Engine, LeavesNothingToTheNextEngine) {
    std::vector<int> randomNumbers;
    // Declared outside the loop, so the last picture outlives its engine. The final check reads
    // its pixels when no engine exists any more.
    FrameRef picture;
    for (int run = 0; run < 3; ++run) {
        Engine engine({.headless = true, .silent = true, .seed = 7});
        EXPECT_EQ(Stage::scene(), nullptr);
        EXPECT_EQ(Clock::seconds(), int64_t(engine.options().startTime));
        EXPECT_FALSE(Storage::has("seen"));
        Storage::setFlag("seen", true);
        randomNumbers.push_back(Random::between(0, 1000000));
        int calls = 0;
        // An interval of 0 means a call in each tick, so 60 ticks give 60 calls. The callback
        // refers to a variable of this pass and must be dropped together with the engine.
        Schedule::every(0, [&](double) { ++calls; });  // the next engine must not call this one's
        picture = bluePicture();
        Stage::run(make<Patch>(picture));
        engine.tick(60);
        engine.drawFrame();
        EXPECT_EQ(calls, 60);
        EXPECT_EQ(Clock::seconds(), int64_t(engine.options().startTime) + 1);
    }
    // The same seed gives the same first number, so all three must be equal.
    EXPECT_EQ(randomNumbers, std::vector<int>(3, randomNumbers[0]));
    EXPECT_EQ(picture->texture->read(picture->area).row(0)[0], 0xFF0000FF);
}

TEST(Engine, SavesScreenshots) {
    WritableTempFolder folder;
    Engine engine({.width = 667, .height = 375, .headless = true, .silent = true});
    auto scene = make<Patch>(bluePicture());
    scene->setAnchor({0, 0});
    Stage::run(scene);
    engine.tick();
    // The folder "new" hasn't been made here, so success also means that saveScreenshot creates
    // missing folders.
    std::string file = folder.path + "new/shot.png";
    ASSERT_TRUE(engine.saveScreenshot(file));
    Pixels shown = Pixels::from(IMG_Load(file.c_str()));
    ASSERT_EQ(shown.width, 667);
    ASSERT_EQ(shown.height, 375);
    // Rows count from the top: row 374 is the bottom one, and row 335 lies 39 pixels above it.
    // That row is blue because a point takes less than a pixel in this small window. At one pixel
    // per point, red would reach up to 50 pixels.
    EXPECT_EQ(shown.row(374)[10], 0xFFFF0000);
    EXPECT_EQ(shown.row(335)[10], 0xFF0000FF);
    EXPECT_EQ(shown.row(10)[300], 0xFF000000);
    // No folder can be made in /proc. The failure has to come back as false.
    EXPECT_FALSE(engine.saveScreenshot("/proc/nowhere/shot.png"));
}

// Works at each size of the window, with or without a graphics card.
TEST(Engine, CapturesTheWindow) {
    // The last argument 0 keeps a driver that is already set, so this test can also run in a real
    // window. Tests that pass 1 force the dummy driver.
    setenv("SDL_VIDEODRIVER", "dummy", 0);
    WritableTempFolder folder;
    Engine engine({.width = 800, .height = 450, .silent = true, .writablePath = folder.path});
    Stage::run(make<Patch>(bluePicture()));
    for (const int width : {800, 1300}) {
        SDL_SetWindowSize(SDL_RenderGetWindow(engine.renderer()), width, 450);
        // The start is read once, and the loop runs until the clock is three ticks further,
        // however many frames that takes.
        for (const uint64_t startTick = Clock::ticks(); Clock::ticks() < startTick + 3;) engine.runFrame();
        const FrameRef shown = engine.captureFrame();
        ASSERT_TRUE(shown);
        // The captured frame has its size in points, like the stage, while its texture has as many
        // pixels as the window's picture. The scale below converts between the two.
        EXPECT_EQ(shown->size, Stage::size());
        const Pixels pixels = shown->texture->read(shown->area);
        ASSERT_EQ(pixels.width, int(Stage::windowSize().width));
        const double scale = Stage::pixelsPerPoint();
        // Takes points from the bottom left and turns them into a row counted from the top. With a
        // height of 450 and a scale of 1, y 25 is row 449 - 25 = 424.
        auto at = [&](double x, double y) { return pixels.row(pixels.height - 1 - int(y * scale))[int(x * scale)]; };
        EXPECT_EQ(at(50, 25), 0xFFFF0000);
        EXPECT_EQ(at(50, 75), 0xFF0000FF);
        EXPECT_EQ(at(150, 75), 0xFF000000);
    }
}

// A desktop adds a title bar and borders. Without a desktop, the window gets exactly the size that was requested.
TEST(Engine, TheWindowFitsOnTheScreenWithItsTitleBar) {
    setenv("SDL_VIDEODRIVER", "dummy", 1);  // its screen has 1024x768
    WritableTempFolder folder;
    // The first height fills the screen. The second would fit, but the width of 1024 still leaves
    // no room for borders, so both windows have to shrink if scaling is on.
    for (const int height : {768, 500}) {
        for (const bool scales : {true, false}) {
            Engine engine({.width = 1024,
                           .height = height,
                           .scaleWithScreen = scales,
                           .silent = true,
                           .writablePath = folder.path});
            int windowWidth = 0, windowHeight = 0;
            SDL_GetWindowSize(SDL_RenderGetWindow(engine.renderer()), &windowWidth, &windowHeight);
            // Both sides are compared as truth values: with scaling, the window must leave 10
            // pixels of width and 40 of height. Without it, the width of 1024 exceeds 1014, so the
            // condition must be false.
            EXPECT_EQ(windowWidth <= 1024 - 10 && windowHeight <= 768 - 40, scales)
                << windowWidth << "x" << windowHeight;
        }
    }
}

TEST(Engine, DrawsOncePerTick) {
    setenv("SDL_VIDEODRIVER", "dummy", 1);
    WritableTempFolder folder;
    Engine engine({.silent = true, .writablePath = folder.path});
    Stage::run(make<Patch>(bluePicture()));
    int frames = 0;
    for (const uint64_t startTick = Clock::ticks(); Clock::ticks() < startTick + 30; ++frames) {
        // Moves the scene before each frame, so that each one has something new to show.
        Stage::scene()->setX(frames);
        engine.runFrame();
    }
    // Thirty ticks allow 31 frames because the loop may start in the middle of a tick. If runFrame
    // returned without waiting for the next tick, the count would be far higher.
    EXPECT_LE(frames, 31);
}

// Damages the renderer's copy of a picture, lets an hour pass between two frames and expects the
// right colour again. The first pass has nothing but the jump of the clock to tell the engine
// about the sleep; the second also goes through the background.
TEST(Engine, ReloadsPicturesAfterTheComputerWasAsleep) {
    setenv("SDL_VIDEODRIVER", "dummy", 1);
    WritableTempFolder folder;
    Engine engine({.silent = true, .writablePath = folder.path});
    for (const bool minimised : {false, true}) {
        const FrameRef frame = bluePicture();
        const SDL_Rect area{int(frame->area.x), int(frame->area.y), 1, 1};
        const uint32_t wrongPixel = 0xFF123456;
        uint32_t shown = 0;
        engine.runFrame();
        // Overwrites one pixel in the renderer's copy alone. The texture's own pixels stay blue,
        // and the copy has to be restored from them.
        SDL_UpdateTexture(frame->texture->copyFor(engine.renderer()), &area, &wrongPixel, 4);
        if (minimised) Loop::enterBackground();
        Clock::advance(3600);
        engine.runFrame();
        // Asks for the copy again, since reloading may have replaced it. The single pixel is
        // stretched over the whole target, so it can be read back at any position, here at that of
        // `area`.
        SDL_RenderCopy(engine.renderer(), frame->texture->copyFor(engine.renderer()), &area, nullptr);
        SDL_RenderReadPixels(engine.renderer(), &area, SDL_PIXELFORMAT_ARGB8888, &shown, 4);
        EXPECT_EQ(shown, 0xFF0000FF) << minimised;
        Loop::enterForeground();
    }
}

// SDL sends a composition of more than 31 bytes in an event of its own. The game has to free its text.
TEST(Engine, HandlesLongCompositions) {
    if (usesSdl3()) GTEST_SKIP() << "SDL 3 takes no such event from a test";
    setenv("SDL_VIDEODRIVER", "dummy", 1);
    WritableTempFolder folder;
    Engine engine({.silent = true, .writablePath = folder.path});
    auto field = make<TextField>();
    Stage::run(field);
    auto runTicks = [&] {
        for (const uint64_t startTick = Clock::ticks(); Clock::ticks() < startTick + 2;) engine.runFrame();
    };
    runTicks();
    field->startEditing();
    field->setText("a");
    SDL_Event event{.editExt = {.type = SDL_TEXTEDITING_EXT}};
    // These are 36 bytes, more than the 31 of an ordinary event. The receiver frees the text with
    // SDL_free, so it must come from SDL's own allocator.
    event.editExt.text = SDL_strdup("ni hao shi jie ni hao shi jie ni hao");
    SDL_PushEvent(&event);
    runTicks();
    Input::key(keyBackspace, true);  // goes to the input method, which is still composing
    runTicks();
    // The composition was not committed, and the backspace didn't delete the "a" that was there
    // before.
    EXPECT_EQ(field->text(), "a");
}

TEST(Engine, AHeldReturnKeyCountsOnce) {
    setenv("SDL_VIDEODRIVER", "dummy", 1);
    WritableTempFolder folder;
    Engine engine({.silent = true, .writablePath = folder.path});
    auto field = make<TextField>();
    Stage::run(field);
    int returns = 0;
    // Return ends the editing of a field with one line. The handler starts it again, so that the
    // next key press reaches the field.
    field->onEvent([&](TextField::Event event) {
        if (event != TextField::Event::returned) return;
        ++returns;
        field->startEditing();
    });
    auto runTicks = [&] {
        for (const uint64_t startTick = Clock::ticks(); Clock::ticks() < startTick + 2;) engine.runFrame();
    };
    runTicks();
    field->startEditing();
    for (const bool multiline : {false, true}) {
        field->setMultiline(multiline);
        // Two presses and two repeats for each kind of field. With one line, the repeats are
        // ignored, which gives 2 returns. With several lines, each of the four events adds a line
        // break and none is reported as a return.
        for (const bool held : {false, true, true, false}) {
            SDL_Event event{.key = {.type = SDL_KEYDOWN}};
            event.key.keysym.sym = SDLK_RETURN;
            event.key.repeat = held;
            SDL_PushEvent(&event);
            runTicks();
        }
    }
    EXPECT_EQ(returns, 2);
    EXPECT_EQ(field->text(), "\n\n\n\n");
}

TEST(Engine, ScrollsWithTheMouseWheel) {
    setenv("SDL_VIDEODRIVER", "dummy", 1);
    WritableTempFolder folder;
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
    // One notch moves the content by 100 points: down moves it up, right moves it left, and Shift
    // turns a vertical notch into a horizontal one.
    for (const Case& c : {Case{0, -1, 0, {0, 100}}, {1, 0, 0, {-100, 0}}, {0, -1, KMOD_LSHIFT, {-100, 0}}}) {
        // Starts in the middle of the content, so that there is room to scroll in each direction.
        view->setOffset({-2000, -2000});
        SDL_SetModState(SDL_Keymod(c.keys));
        SDL_Event mouse{.motion = {.type = SDL_MOUSEMOTION}}, wheel{.wheel = {.type = SDL_MOUSEWHEEL}};
        mouse.motion.x = 100;
        mouse.motion.y = 500;
        wheel.wheel.preciseX = c.right;
        wheel.wheel.preciseY = c.up;
        if (usesSdl3()) {  // SDL 3 takes only whole notches
            wheel.wheel.x = int(c.right);
            wheel.wheel.y = int(c.up);
        }
        SDL_PushEvent(&mouse);
        SDL_PushEvent(&wheel);
        // Twenty ticks give the movement time to end. The check below still allows a difference of
        // less than a point.
        for (const uint64_t startTick = Clock::ticks(); Clock::ticks() < startTick + 20;) engine.runFrame();
        EXPECT_LT((view->offset() - Vec2{-2000, -2000} - c.moved).length(), 1) << c.right << " " << c.keys;
    }
    // The state of the modifier keys belongs to SDL as a whole, so a Shift left on would affect
    // later tests.
    SDL_SetModState(KMOD_NONE);
}

// Without a graphics card, the picture has at most 1920 x 1200 pixels, and is scaled.
TEST(Engine, DrawsForTheNewSizeAfterResizing) {
    setenv("SDL_VIDEODRIVER", "dummy", 1);
    WritableTempFolder folder;
    Engine engine({.width = 800, .height = 450, .silent = true, .writablePath = folder.path});
    Stage::run(make<Patch>(bluePicture()));
    const Size visible = Stage::size();
    auto wait = [&](double seconds) {
        for (const double end = Clock::uptime() + seconds; Clock::uptime() < end;) engine.runFrame();
    };
    // Each window is paired with the picture expected in it. Both keep the 16:9 of the first
    // window: 1600 x 1000 gives 1600 x 900, and 3840 x 2160 is halved to stay within 1920. The
    // visible size in points therefore doesn't change.
    for (const auto& [window, frame] :
         {std::pair<Size, Size>{{1600, 1000}, {1600, 900}}, {{3840, 2160}, {1920, 1080}}}) {
        const Size before = Stage::windowSize();
        SDL_SetWindowSize(SDL_RenderGetWindow(engine.renderer()), int(window.width), int(window.height));
        // The old size must still hold after 0.1 seconds and the new one after 0.5, so the engine
        // waits for the size to settle before it draws for it.
        wait(0.1);
        EXPECT_EQ(Stage::windowSize(), before);
        wait(0.4);
        EXPECT_EQ(Stage::windowSize(), frame);
        EXPECT_EQ(Stage::size(), visible);
    }
}

// This also holds if F11 is pressed quickly. A desktop may move the window down each time, by the height of its title
// bar.
TEST(Engine, ReturnsToItsPlaceAfterFullScreen) {
    setenv("SDL_VIDEODRIVER", "dummy", 1);
    WritableTempFolder folder;
    Engine engine({.width = 800, .height = 450, .silent = true, .writablePath = folder.path});
    SDL_Window* window = SDL_RenderGetWindow(engine.renderer());
    auto top = [&] {
        int y = 0;
        SDL_GetWindowPosition(window, nullptr, &y);
        return y;
    };
    const int before = top();
    // An even number of presses ends in a window again. The first wait is long enough for a calm
    // change; the others are short, so that presses come during a change.
    for (const double seconds : {0.3, 0.05, 0.05, 0.05}) {
        SDL_Event event{.key = {.type = SDL_KEYDOWN}};
        event.key.keysym.sym = SDLK_F11;
        SDL_PushEvent(&event);
        engine.runFrame();
        // Plays the desktop that moves a window down, here by 30 pixels. Without a correction by
        // the engine, these moves would add up.
        if (!(SDL_GetWindowFlags(window) & SDL_WINDOW_FULLSCREEN)) SDL_SetWindowPosition(window, 0, top() + 30);
        for (const double end = Clock::uptime() + seconds; Clock::uptime() < end;) engine.runFrame();
    }
    // The engine may need some time to put the window back. The loop ends as soon as it has, or
    // after 3 seconds.
    for (const double end = Clock::uptime() + 3; top() != before && Clock::uptime() < end;) engine.runFrame();
    EXPECT_EQ(top(), before);
}

TEST(Engine, AMinimisedWindowLetsTheScreenSleep) {
    setenv("SDL_VIDEODRIVER", "dummy", 1);
    WritableTempFolder folder;
    Engine engine({.silent = true, .writablePath = folder.path});
    for (const bool minimised : {false, true, false}) {
        SDL_Event event{.window = {.type = SDL_WINDOWEVENT}};
        event.window.event = minimised ? SDL_WINDOWEVENT_MINIMIZED : SDL_WINDOWEVENT_RESTORED;
        SDL_PushEvent(&event);
        for (int frame = 0; frame < 2; ++frame) engine.runFrame();
        // SDL's screen saver is enabled exactly while the window is minimised. The third pass
        // shows that restoring the window turns it off again.
        EXPECT_EQ(bool(SDL_IsScreenSaverEnabled()), minimised);
    }
}

TEST(Clock, AdvancesTheSystemsTimeToo) {
    Clock::useDevice();
    double now = Clock::now(), uptime = Clock::uptime();
    Clock::advance(100);
    // Real time also passes between the calls, so the times may be later than 100 seconds on, but
    // not earlier.
    EXPECT_GE(Clock::now(), now + 100);
    EXPECT_GE(Clock::uptime(), uptime + 100);
    // The clock is shared by the process. Later tests count on ticks, not on the device's time.
    Clock::useTicks(0);
}

TEST(Clock, FollowsTheSystemsTimeZone) {
    const char* oldZone = std::getenv("TZ");
    // Copied before setenv, which may invalidate the text behind the pointer. Afterwards the
    // pointer only tells whether there was a zone at all, since an empty TZ isn't the same as
    // none.
    const std::string restoredZone = oldZone ? oldZone : "";
    Clock::useDevice();
    // The sign in TZ is reversed: "CST-8" is 8 hours ahead of UTC. Second 0 is midnight in UTC, so
    // the local hour equals the offset.
    for (const auto& [zone, hour] : {std::pair{"CST-8", 8}, {"CET-1", 1}}) {
        setenv("TZ", zone, 1);
        EXPECT_EQ(Clock::local(0).hour, hour);
    }
    if (oldZone) setenv("TZ", restoredZone.c_str(), 1);
    else unsetenv("TZ");
    Clock::useTicks(0);
}

TEST(Pace, FollowsTheClockEvenly) {
    struct Case {
        double framesPerSecond;  // of the display
        int minTicks, maxTicks;  // in a frame
    };
    // A frame lasts 60 / framesPerSecond ticks. At 24 frames that is 2.5, so frames get 2 or 3
    // ticks; at 144 it is about 0.42, so many frames get none.
    const Case cases[] = {{60, 1, 1}, {59.94, 1, 2}, {65, 0, 1}, {30, 2, 2}, {120, 0, 1}, {144, 0, 1}, {24, 2, 3}};
    for (const Case& c : cases) {
        Pace pace;
        int ticks = 0, unevenFrames = 0;
        constexpr int kSeconds = 60;
        for (int frame = 0; frame < int(c.framesPerSecond * kSeconds); ++frame) {
            // The three deviations add up to 0, so they disturb single frames but not the sum.
            double late = frame % 3 == 1 ? 0.08 : frame % 3 == 2 ? -0.08 : 0;  // of a tick
            int due = pace.ticksDue(60 / c.framesPerSecond + late);
            EXPECT_GE(due, c.minTicks) << c.framesPerSecond;
            EXPECT_LE(due, c.maxTicks) << c.framesPerSecond;
            unevenFrames += due != 1;
            ticks += due;
        }
        EXPECT_NEAR(ticks, 60 * kSeconds, 2) << c.framesPerSecond;
        // At 59.94, the 3596 frames have to hold about 3600 ticks, so some 4 frames get a second
        // one and 5 are allowed. For the other rates, the limit is the number of frames and
        // excludes nothing.
        EXPECT_LE(unevenFrames, c.framesPerSecond == 59.94 ? 5 : int(c.framesPerSecond * kSeconds))
            << c.framesPerSecond;
    }
    Pace pace;
    // A long gap is cut to the maximum and the rest is dropped. Otherwise, the next call would
    // return more than 1.
    EXPECT_EQ(pace.ticksDue(600), Pace::kMaxTicks);
    EXPECT_EQ(pace.ticksDue(1), 1);
}

TEST(Pace, CatchesUpOnlyWithASlowDisplay) {
    Pace pace;
    std::vector<int> stalls, slow;
    for (int i = 0; i < 3; ++i) {
        pace.frameShown(1);
        stalls.push_back(pace.ticksDue(60));
    }
    // The first slow frame counts as a stall and gives 4 ticks. From the second in a row on, the
    // time is caught up: 60 ticks, then 120 of 600. The fast frame ends the series, so the last
    // slow one gives 4 again.
    for (const double displayTicks : {60, 60, 600, 1, 60}) {
        pace.frameShown(displayTicks);
        slow.push_back(pace.ticksDue(displayTicks));
    }
    EXPECT_EQ(stalls, (std::vector<int>{4, 4, 4}));
    EXPECT_EQ(slow, (std::vector<int>{4, 60, 120, 1, 4}));
}

// If the display can show that many frames, each tick gets a frame of its own, also if the display doesn't wait.
TEST(Pace, ShowsEachTick) {
    for (const double framesPerSecond : {60, 75, 120, 144, 165, 240, 10'000}) {
        Pace pace;
        int ticks = 0, frames = 0;
        double now = 0, last = 0;  // in ticks
        while (now < 600) {
            const int due = pace.ticksDue(now - last);
            last = now;
            ticks += due;
            frames += due > 0;
            // After drawing, time jumps to the display's next refresh. At 120 frames, a tick at 1
            // leads to (floor(2) + 1) / 2 = 1.5. The 1e-6 keeps a rounding error from yielding the
            // same refresh twice.
            if (due > 0) now = (std::floor(now * framesPerSecond / 60 + 1e-6) + 1) * 60 / framesPerSecond;
            // Then waits until the pace has a tick due. Without a drawn frame, this alone moves
            // the time on.
            now = std::max(now, last + pace.ticksUntilNext());
        }
        EXPECT_NEAR(ticks, 600, 1) << framesPerSecond;
        // Equal counts mean that no frame had to show two ticks at once.
        EXPECT_EQ(frames, ticks) << framesPerSecond;
    }
}
