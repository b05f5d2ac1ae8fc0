// What gets onto the screen, pixel by pixel.

#include <gtest/gtest.h>

#include <latch>

#include "engine/base/Workers.h"
#include "engine/draw/Canvas.h"
#include "engine/draw/Texture.h"
#include "engine/scene/Stage.h"

namespace {
constexpr int kSide = 40;  // the screen: one pixel a point
// Packed as alpha, red, green, blue from the highest byte down. kBlack is opaque, so it equals a
// pixel of painted() that nothing has covered.
constexpr uint32_t kBlack = 0xFF000000, kRed = 0xFFFF0000, kGreen = 0xFF00FF00, kBlue = 0xFF0000FF;

// A test sets a state, draws, and then looks at painted(). Drawing calls are recorded in the
// canvas and reach pixels only in paint(), so painted() can be called again for the same
// recording.
struct Screen {
    Canvas canvas;
    Screen() { canvas.clear({kSide, kSide}); }
    // Replaces the whole state: what a call leaves out goes back to its default here, not to what
    // the call before had set.
    void state(Transform place = {}, Rect clip = {0, 0, kSide, kSide}, double opacity = 1, Color tint = {},
               bool grey = false) {
        canvas.setState({place, clip, opacity, tint, grey});
    }
    Pixels painted() {
        Pixels screen(kSide, kSide);
        // Opaque black below everything makes mixing predictable: white with alpha 128 drawn once
        // over it gives 0xFF808080.
        std::fill(screen.data.begin(), screen.data.end(), kBlack);
        canvas.paint(screen);
        return screen;
    }
};

// Row 0 of the pixels is the top of the screen, so y = 0 reads row 39.
uint32_t at(const Pixels& screen, int x, int y) { return screen.row(kSide - 1 - y)[x]; }  // y up

// Compares the four bytes one by one, alpha included, and a difference of exactly `by` still
// passes. The casts to int keep 0x7F minus 0x80 at -1, where unsigned numbers would wrap round.
bool near(uint32_t a, uint32_t b, int by = 2) {
    for (int shift = 0; shift < 32; shift += 8) {
        if (std::abs(int(a >> shift & 255) - int(b >> shift & 255)) > by) return false;
    }
    return true;
}

// Left half red, right half green, the lowest row blue.
FrameRef flag(int wide = 20, int high = 20) {
    Pixels pixels(wide, high);
    for (int y = 0; y < high; ++y) {
        // Rows run downwards, so y == high - 1 is the lowest one, and blue wins there over both
        // halves. At a width of 20, columns 0 to 9 are red and 10 to 19 green.
        for (int x = 0; x < wide; ++x) pixels.row(y)[x] = y == high - 1 ? kBlue : x < wide / 2 ? kRed : kGreen;
    }
    return Atlas::put(pixels, {double(wide), double(high)});
}

// Turns clockwise on a screen whose y points up. For 90 degrees and {10, 30} a point (x, y) goes
// to (10 + y, 30 - x), so a picture of 20 by 20 covers 10 to 30 both ways.
Transform turned(double degrees, Vec2 to) {
    double r = degrees * kPi / 180;
    return {std::cos(r), -std::sin(r), std::sin(r), std::cos(r), to.x, to.y};
}
}  // namespace

TEST(Drawing, CutsPicturesAtTheClipRectangleWithoutMovingThem) {
    Screen screen;
    FrameRef picture = flag();
    // The picture covers 10 to 30 and the clip lets 15 to 25 through. Were it squeezed into the
    // clip instead of cut, its left edge and blue row might still look right, so the colours are
    // checked on both sides of the clip's edges and of the seam at 20.
    screen.state({1, 0, 0, 1, 10, 10}, {15, 10, 10, 30});
    screen.canvas.picture(*picture, {0, 0, 20, 20});
    // This clip begins at 30, just where the picture ends. A shared edge is no overlap, so no
    // second quad may be recorded.
    screen.state({1, 0, 0, 1, 10, 10}, {30, 0, 10, 10});
    screen.canvas.picture(*picture, {0, 0, 20, 20});  // wholly outside
    EXPECT_EQ(screen.canvas.quadCount(), 1u);
    EXPECT_EQ(screen.canvas.batchCount(), 1u);
    Pixels shown = screen.painted();
    EXPECT_EQ(at(shown, 14, 20), kBlack);
    EXPECT_EQ(at(shown, 15, 20), kRed);
    EXPECT_EQ(at(shown, 19, 20), kRed);
    EXPECT_EQ(at(shown, 20, 20), kGreen);
    EXPECT_EQ(at(shown, 24, 20), kGreen);
    EXPECT_EQ(at(shown, 25, 20), kBlack);
    EXPECT_EQ(at(shown, 20, 10), kBlue);
}

TEST(Drawing, CutsWhatIsTurned) {
    Screen screen;
    const Rect clip{12, 8, 9, 17};
    screen.state(turned(30, {2, 20}), clip);
    screen.canvas.fill({0, 0, 30, 12}, Color::hex(0xFF0000));
    Pixels shown = screen.painted();
    int inside = 0;
    for (int y = 0; y < kSide; ++y) {
        for (int x = 0; x < kSide; ++x) {
            if (at(shown, x, y) == kBlack) continue;
            // A pixel counts by its centre, hence the half added to both coordinates.
            EXPECT_TRUE(clip.contains({x + 0.5, y + 0.5})) << x << " " << y;
            ++inside;
        }
    }
    // The clip holds 9 * 17 = 153 pixels. Without this lower bound an empty screen would pass too.
    EXPECT_GT(inside, 100);
}

TEST(Drawing, TrianglesThatMeetStillDoSoWhenTheyAreCut) {
    constexpr int kTriangles = 12;
    int wrong = 0;
    for (int i = 0; i < 1000; ++i) {
        const Vec2 middle{10 + i * 0.02,
                          12 + i * 0.015};  // around it they cover the screen once, and reach far beyond it
        // Half-transparent white tells all mistakes apart: a pixel covered once is 0x80 grey, one
        // in a gap between triangles stays black, and one covered twice is brighter.
        std::vector<Corner> corners{{middle, {}, {255, 255, 255, 128}}};
        std::vector<int> indices;
        for (int k = 1; k <= kTriangles; ++k) {
            // Adding i, in radians, turns the fan a little differently in each round, so the seams
            // cross the screen at a thousand different slopes.
            const double angle = i + 2 * kPi * k / kTriangles;
            corners.push_back({middle + Vec2{std::cos(angle), std::sin(angle)} * 3000, {}, corners[0].color});
            // Corner 0 is the middle and the rim has corners 1 to 12. For k = 12 the last index is
            // 12 % 12 + 1 = 1, which closes the fan.
            indices.insert(indices.end(), {0, k, k % kTriangles + 1});
        }
        Screen screen;
        screen.state();
        screen.canvas.triangles(nullptr, corners, indices);
        const Pixels shown = screen.painted();
        wrong += int(kSide * kSide - std::ranges::count(shown.data, 0xFF808080));
    }
    EXPECT_EQ(wrong, 0);
}

TEST(Drawing, TurnsAndMirrorsPictures) {
    FrameRef picture = flag();
    struct Case {
        Transform place;
        bool flipX, flipY;
        uint32_t leftMiddle, rightMiddle, middleBottom, middleTop;
    };
    // The probes at the top and bottom stand at x = 21, just right of the seam at 20, so they see
    // green as the picture is and red once it is mirrored. Mirroring by the transform in the third
    // case has to look like flipX in the second.
    const Case cases[] = {
        {{1, 0, 0, 1, 10, 10}, false, false, kRed, kGreen, kBlue, kGreen},
        {{1, 0, 0, 1, 10, 10}, true, false, kGreen, kRed, kBlue, kRed},
        {{-1, 0, 0, 1, 30, 10}, false, false, kGreen, kRed, kBlue, kRed},
        {{1, 0, 0, 1, 10, 10}, false, true, kRed, kGreen, kGreen, kBlue},
        {turned(90, {10, 30}), false, false, kBlue, kRed, kGreen, kRed},  // clockwise
    };
    for (const Case& c : cases) {
        Screen screen;
        screen.state(c.place);
        screen.canvas.picture(*picture, {0, 0, 20, 20}, {}, c.flipX, c.flipY);
        Pixels shown = screen.painted();
        // The loop takes c by reference, so the distance from the start of the array is the number
        // of the case that failed.
        size_t number = size_t(&c - cases);
        EXPECT_TRUE(near(at(shown, 10, 20), c.leftMiddle)) << number;
        EXPECT_TRUE(near(at(shown, 29, 20), c.rightMiddle)) << number;
        EXPECT_TRUE(near(at(shown, 21, 10), c.middleBottom)) << number;
        EXPECT_TRUE(near(at(shown, 21, 29), c.middleTop)) << number;
    }
}

TEST(Drawing, NothingBesideATurnedPictureShinesIn) {
    // An empty atlas lets the next frame be put where the flag has just been, with the flag's
    // colours still around it.
    Atlas::reset();
    flag(30, 30);  // gone again, its pixels still lie on the page
    FrameRef clear = Atlas::put(Pixels(10, 10), {10, 10});
    for (double degrees : {10, 30, 45, 80}) {
        Screen screen;
        screen.state(turned(degrees, {10, 20}));
        // Stretched to twice its size and turned, the frame is sampled right up to its rim.
        // Whatever isn't black afterwards was read from beside it.
        screen.canvas.picture(*clear, {0, 0, 20, 20});
        const Pixels shown = screen.painted();
        EXPECT_EQ(std::ranges::count(shown.data, kBlack), kSide * kSide) << degrees;
    }
}

TEST(Drawing, KeepsTheRimsOfStretchedFrames) {
    Pixels pixels(12, 12);
    for (int y = 0; y < 12; ++y) {
        for (int x = 0; x < 12; ++x) pixels.row(y)[x] = x < 4 ? kRed : x < 8 ? kGreen : kBlue;
    }
    FrameRef frame = Atlas::put(pixels, {12, 12});
    struct Case {
        double width;
        bool flip;
        std::vector<std::pair<int, uint32_t>> columns;
    };
    // The rims keep their 4 points and the middle takes the rest: at a width of 30, red fills
    // columns 0 to 3, green 4 to 25 and blue 26 to 29. At a width of 4 the two rims need 8, so
    // they shrink to 2 each and no green is left.
    const Case cases[] = {
        {30, false, {{0, kRed}, {3, kRed}, {8, kGreen}, {21, kGreen}, {26, kBlue}, {29, kBlue}}},
        {30, true, {{0, kBlue}, {3, kBlue}, {8, kGreen}, {21, kGreen}, {26, kRed}, {29, kRed}}},
        {4, false, {{0, kRed}, {1, kRed}, {2, kBlue}, {3, kBlue}, {4, kBlack}}},  // narrower than its rims
    };
    for (const Case& c : cases) {
        Screen screen;
        screen.state();
        screen.canvas.sliced(*frame, {0, 0, c.width, 20}, {4, 4, 4, 4}, {}, c.flip);
        Pixels shown = screen.painted();
        // The probes next to a seam may have a little of the neighbour mixed in, so 40 a channel
        // is allowed, still far from the 255 between the colours.
        for (auto [x, color] : c.columns)
            EXPECT_TRUE(near(at(shown, x, 10), color, 40)) << c.width << c.flip << " at " << x;
    }
}

TEST(Drawing, ThePiecesOfAStretchedFrameMeetAtEveryScale) {
    Pixels white(12, 12);
    std::fill(white.data.begin(), white.data.end(), 0xFFFFFFFF);
    FrameRef frame = Atlas::put(white, {12, 12});
    for (int wide = 700; wide < 2000; wide += 13) {
        Stage::setFrame(wide, wide / 2);
        // The start moves between 1 and 1.9 with the width, so the seams fall on different
        // fractions of a pixel: 700 gives 1 and 713 gives 1.9.
        double scale = Stage::pixelsPerPoint(), start = 1 + wide % 7 * 0.15;
        Screen screen;
        // At half opacity two pieces that overlap show as a brighter line, and a gap between them
        // as a darker one.
        screen.state({1, 0, 0, 1, start, start}, {0, 0, kSide, kSide}, 0.5);
        screen.canvas.sliced(*frame, {0, 0, 24, 24}, {4, 4, 4, 4});
        Pixels shown = screen.painted();
        // The outermost pixels may be covered only in part, so the bounds leave them out. What
        // remains has to be of one colour, that of its first pixel.
        int left = int(start * scale) + 2, right = std::min(kSide, int((start + 24) * scale) - 1), uneven = 0;
        int top = int((kSide - start - 24) * scale) + 2, bottom = std::min(kSide, int((kSide - start) * scale) - 1);
        for (int x = left; x < right; ++x) {
            for (int y = top; y < bottom; ++y) uneven += shown.row(y)[x] != shown.row(top)[left];
        }
        EXPECT_EQ(uneven, 0) << wide;
    }
    // The stage is shared by all tests in the program, and the others count on one pixel a point.
    Stage::setFrame(int(Stage::kDesignSize.width), int(Stage::kDesignSize.height));
}

// Painting no more than `changed` says gives the same screen as painting all.
TEST(Drawing, OnlyWhatHasChangedNeedsToBePainted) {
    FrameRef picture = flag();
    struct Moment {
        Vec2 at;
        double turn;
        int dots;
        bool changes;
    };
    // A dot that goes away is a change as well: from two dots to one, the place of the second has
    // to be painted over. In the last moment only one pixel of the picture is still on the screen,
    // at 39, 39.
    const Moment moments[] = {{{5, 5}, 0, 0, true},  {{5, 5}, 0, 0, false},  {{9, 5}, 0, 0, true},
                              {{9, 5}, 0, 2, true},  {{9, 5}, 0, 1, true},   {{9, 5}, 30, 1, true},
                              {{9, 5}, 31, 1, true}, {{9, 5}, 31, 1, false}, {{39, 39}, 0, 0, true}};
    Screen screen;
    // Carried from one moment to the next without being cleared, so a part missing from `changed`
    // leaves stale pixels that the comparison finds.
    Pixels kept(kSide, kSide);
    for (const Moment& moment : moments) {
        screen.canvas.clear({kSide, kSide});
        screen.state();
        // Covers the whole screen opaquely, so it makes no difference that painted() starts from
        // black and `kept` from the moment before.
        screen.canvas.fill({0, 0, kSide, kSide}, Color::hex(0x202020));
        for (int i = 0; i < moment.dots; ++i) screen.canvas.fill({double(i) * 8, 30, 4, 4}, Color::hex(0xFFFFFF));
        screen.state(turned(moment.turn, moment.at));
        screen.canvas.picture(*picture, {0, 0, 20, 20});
        Region changed({kSide, kSide});
        screen.canvas.addChanges(changed);
        EXPECT_EQ(!changed.empty(), moment.changes) << moment.at.x << " " << moment.turn << " " << moment.dots;
        for (const Rect& part : changed.parts()) screen.canvas.paint(kept, part);
        EXPECT_TRUE(kept.data == screen.painted().data) << moment.at.x << " " << moment.turn << " " << moment.dots;
    }
}

// A large screen is painted by all threads that are free. While none is, it doesn't wait, and who comes too late touches
// nothing of what has gone by then.
TEST(Drawing, ALargeScreenIsTheSameWhoeverPaintsIt) {
    constexpr int kWide = 900, kHigh = 700, kThreads = 8;
    const FrameRef picture = flag();
    // Declared outside the loop, as the waiting jobs refer to it beyond the end of a pass.
    std::latch done(1);
    for (const bool busy : {false, true}) {
        Canvas canvas;
        canvas.clear({kWide, kHigh});
        for (int i = 0; i < 60; ++i) {
            const double size = 1.3 + i * 0.37;
            Transform place = turned(i % 3 * 25, {i * 13.7, i * 9.1});
            // Only the four factors are scaled, so the picture grows from 1.3 to about 23 times
            // its size while its origin stays in place. At an opacity of 0.8 a wrong order of
            // overlapping pictures would show.
            canvas.setState({{place.a * size, place.b * size, place.c * size, place.d * size, place.tx, place.ty},
                             {0, 0, kWide, kHigh},
                             0.8});
            canvas.picture(*picture, {0, 0, 20, 20});
        }
        Pixels byRows(kWide, kHigh), byAll(kWide, kHigh);
        // The measure for the rest: the same recording painted in 700 strips, one row each.
        for (int y = 0; y < kHigh; ++y) canvas.paint(byRows, {0, double(y), kWide, 1});
        // In the second pass eight jobs sit on the latch, which opens only after the loop. A paint
        // that waited for one of them would never return.
        for (int i = 0; busy && i < kThreads; ++i) Workers::run([&done] { done.wait(); });
        for (int frame = 0; frame < 20; ++frame) {
            // Replaces the buffer of the frame before, so a helper that came late and still wrote
            // would have nothing valid to write to.
            byAll = Pixels(kWide, kHigh);
            canvas.paint(byAll);
            EXPECT_TRUE(byAll.data == byRows.data) << busy << " " << frame;
        }
    }
    done.count_down();
    // The jobs use `done` by reference, so they have to be through before it goes out of scope.
    Workers::waitUntilIdle();
}

TEST(Drawing, GlobalOrderGoesBeforeTheOrderOfRecording) {
    Screen screen;
    auto fill = [&](int order, Color color) {
        screen.canvas.setOrder(order);
        screen.state();
        screen.canvas.fill({0, 0, 10, 10}, color);
    };
    fill(0, Color::hex(0xFF0000));
    fill(98, Color::hex(0x00FF00));
    fill(0, Color::hex(0xFF0000));
    fill(98, Color::hex(0x0000FF));  // a tie: the later one lies above
    // Recorded last, yet below all the others, as -1 is the lowest order.
    fill(-1, Color::hex(0xFFFFFF));
    EXPECT_EQ(at(screen.painted(), 5, 5), kBlue);
}

TEST(Drawing, MixesOpacityTintGreyAndLight) {
    FrameRef picture = flag();
    struct Case {
        const char* what;
        double opacity;
        Color color, tint;
        bool grey, light;
        uint32_t below, expected;
    };
    // The probe lies in the red half. Opacity and the colour's alpha multiply: 0.5 * 128 / 255 is
    // about a quarter, so red comes to 0x40 and the blue below keeps 0xBF. Adding stops at 255 for
    // each channel: 0xF0 + 0xFF gives 0xFF.
    const Case cases[] = {
        {"as it is", 1, {}, {}, false, false, kBlue, kRed},
        {"half seen", 0.5, {}, {}, false, false, kBlue, 0xFF800080},
        {"a colour of its own, half seen too", 0.5, {255, 255, 255, 128}, {}, false, false, kBlue, 0xFF4000BF},
        {"tinted", 1, {}, {128, 255, 255, 255}, false, false, kBlue, 0xFF800000},
        {"grey", 1, {}, {}, true, false, kBlue, 0xFF494A52},
        {"added", 1, {}, {}, false, true, kBlue, 0xFFFF00FF},
        {"added, but no brighter than white", 1, {}, {}, false, true, 0xFFF0F0F0, 0xFFFFF0F0},
        {"added by half", 0.5, {}, {}, false, true, kBlue, 0xFF8000FF},
    };
    for (const Case& c : cases) {
        Screen screen;
        screen.state();
        screen.canvas.fill({0, 0, 20, 20}, Color::hex(c.below & 0xFFFFFF));
        screen.state({}, {0, 0, kSide, kSide}, c.opacity, c.tint, c.grey);
        // Set after the background has been recorded, so only the picture is added.
        screen.canvas.setAdditive(c.light);
        screen.canvas.picture(*picture, {0, 0, 20, 20}, c.color);
        uint32_t shown = at(screen.painted(), 5, 10);
        EXPECT_TRUE(near(shown, c.expected)) << c.what << ": " << std::hex << shown;
    }
}

TEST(Atlas, TakesPlacesBackAndNeverHandsOutAHeldOne) {
    Atlas::reset();
    std::vector<FrameRef> held;
    auto one = [](uint32_t color, int wide, int high) {
        Pixels pixels(wide, high);
        std::fill(pixels.data.begin(), pixels.data.end(), color);
        return Atlas::put(pixels, {1, 1});
    };
    // Each held picture has a colour of its own, so a single pixel written into its place by
    // another shows up when it is read back.
    for (int i = 0; i < 40; ++i) held.push_back(one(0xFF000000 + uint32_t(i), 20 + i * 3, 100 - i));
    for (int round = 0; round < 50; ++round) {
        // Goes out of scope with the round and gives its 60 places back. Only by using them again
        // can 3000 pictures pass through a single page.
        std::vector<FrameRef> passing;
        for (int i = 0; i < 60; ++i)
            passing.push_back(one(kRed, 30 + (round * 7 + i * 13) % 150, 20 + (round + i * 5) % 120));
    }
    EXPECT_EQ(Atlas::pages(), 1u);
    for (int i = 0; i < 40; ++i) {
        Pixels kept = held[size_t(i)]->texture->read(held[size_t(i)]->area);
        EXPECT_EQ(kept.data, std::vector<uint32_t>(kept.data.size(), 0xFF000000 + uint32_t(i)));
    }
    // The held frames have to go first: they are what still occupies the page.
    held.clear();
    Atlas::trim();
    EXPECT_EQ(Atlas::pages(), 0u);
}
