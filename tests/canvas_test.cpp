// Tests of Canvas and the software renderer, pixel by pixel.

#include <gtest/gtest.h>

#include <latch>

#include "engine/base/Workers.h"
#include "engine/draw/Canvas.h"
#include "engine/draw/Texture.h"
#include "engine/scene/Stage.h"

namespace {
constexpr int kSide = 40;  // of the screen, which has one pixel a point
// Colours are 0xAARRGGBB: kRed has FF for alpha and for red.
constexpr uint32_t kBlack = 0xFF000000, kRed = 0xFFFF0000, kGreen = 0xFF00FF00, kBlue = 0xFF0000FF;

// Records drawing commands in a canvas and paints them on a black screen. paint() leaves the
// recording as it is and starts from a new screen each time, so it can be called repeatedly.
struct Screen {
    Canvas canvas;
    Screen() { canvas.clear({kSide, kSide}); }
    // The defaults change nothing: no movement, the whole screen as clip, full opacity and a
    // default Color, which leaves the picture's colours as they are.
    void setState(Transform place = {}, Rect clip = {0, 0, kSide, kSide}, double opacity = 1, Color tint = {},
                  bool grey = false) {
        canvas.setState({place, clip, opacity, tint, grey});
    }
    Pixels paint() {
        Pixels screen(kSide, kSide);
        std::fill(screen.data.begin(), screen.data.end(), kBlack);
        canvas.paint(screen);
        return screen;
    }
};

// `y` counts up.
uint32_t pixelAt(const Pixels& screen, int x, int y) { return screen.row(kSide - 1 - y)[x]; }

// Compares the four channels one by one, as a difference of the whole numbers would weigh alpha
// and red far more than blue. With a tolerance of 2, 0xFF800080 is near 0xFF7E0082 but not near
// 0xFF7D0080.
bool near(uint32_t a, uint32_t b, int tolerance = 2) {
    for (int shift = 0; shift < 32; shift += 8) {
        if (std::abs(int(a >> shift & 255) - int(b >> shift & 255)) > tolerance) return false;
    }
    return true;
}

// Returns a picture with a red left half, a green right half and a blue lowest row.
FrameRef flag(int width = 20, int height = 20) {
    // Rows of Pixels count down from the top, so y == height - 1 is the lowest one. The three
    // colours make each turn or mirroring visible.
    Pixels pixels(width, height);
    for (int y = 0; y < height; ++y) {
        for (int x = 0; x < width; ++x) pixels.row(y)[x] = y == height - 1 ? kBlue : x < width / 2 ? kRed : kGreen;
    }
    return Atlas::put(pixels, {double(width), double(height)});
}

// Turns clockwise around the picture's origin, its lower left corner, and then moves that corner
// to position. At 90 degrees a point (x, y) lands at (position.x + y, position.y - x).
Transform rotated(double degrees, Vec2 position) {
    double r = degrees * kPi / 180;
    return {std::cos(r), -std::sin(r), std::sin(r), std::cos(r), position.x, position.y};
}
}  // namespace

// The picture covers 10 to 30, and the clip leaves columns 15 to 24 of it. The change from red to
// green must stay at 10 + 20 / 2 = 20. If the picture were squeezed or moved into the clip, it
// would be elsewhere.
TEST(Canvas, ClipsPicturesWithoutMovingThem) {
    Screen screen;
    FrameRef picture = flag();
    screen.setState({1, 0, 0, 1, 10, 10}, {15, 10, 10, 30});
    screen.canvas.drawPicture(*picture, {0, 0, 20, 20});
    screen.setState({1, 0, 0, 1, 10, 10}, {30, 0, 10, 10});
    screen.canvas.drawPicture(*picture, {0, 0, 20, 20});  // outside of the clip rectangle
    // The second picture lies wholly outside of its clip, so it must not even be recorded.
    EXPECT_EQ(screen.canvas.quadCount(), 1u);
    EXPECT_EQ(screen.canvas.batchCount(), 1u);
    Pixels shown = screen.paint();
    EXPECT_EQ(pixelAt(shown, 14, 20), kBlack);
    EXPECT_EQ(pixelAt(shown, 15, 20), kRed);
    EXPECT_EQ(pixelAt(shown, 19, 20), kRed);
    EXPECT_EQ(pixelAt(shown, 20, 20), kGreen);
    EXPECT_EQ(pixelAt(shown, 24, 20), kGreen);
    EXPECT_EQ(pixelAt(shown, 25, 20), kBlack);
    EXPECT_EQ(pixelAt(shown, 20, 10), kBlue);
}

TEST(Canvas, ClipsRotatedShapes) {
    Screen screen;
    const Rect clip{12, 8, 9, 17};
    screen.setState(rotated(30, {2, 20}), clip);
    screen.canvas.fill({0, 0, 30, 12}, Color::hex(0xFF0000));
    Pixels shown = screen.paint();
    int inside = 0;
    for (int y = 0; y < kSide; ++y) {
        for (int x = 0; x < kSide; ++x) {
            if (pixelAt(shown, x, y) == kBlack) continue;
            // A pixel belongs to the clip if its centre does, hence the 0.5.
            EXPECT_TRUE(clip.contains({x + 0.5, y + 0.5})) << x << " " << y;
            ++inside;
        }
    }
    // The clip holds 9 * 17 = 153 pixels. This makes sure that the shape really fills most of
    // them, as an empty screen would pass the check above.
    EXPECT_GT(inside, 100);
}

// The triangles are half transparent, so both faults show: a gap stays black, and a pixel that two
// triangles paint becomes brighter than 0x80. Only exactly 0xFF808080 is right.
TEST(Canvas, ClippedTrianglesLeaveNoGaps) {
    constexpr int kTriangles = 12;
    int wrongPixels = 0;
    for (int i = 0; i < 1000; ++i) {
        // The triangles around this point cover the screen once, and reach far beyond it.
        const Vec2 middle{10 + i * 0.02, 12 + i * 0.015};
        std::vector<Corner> corners{{middle, {}, {255, 255, 255, 128}}};
        std::vector<int> indices;
        for (int k = 1; k <= kTriangles; ++k) {
            // Adding i turns the fan a little differently each time, so its edges cross the pixels
            // at many angles.
            const double angle = i + 2 * kPi * k / kTriangles;
            corners.push_back({middle + Vec2{std::cos(angle), std::sin(angle)} * 3000, {}, corners[0].color});
            // The last triangle returns to the first outer corner: for k = 12, 12 % 12 + 1 = 1.
            indices.insert(indices.end(), {0, k, k % kTriangles + 1});
        }
        Screen screen;
        screen.setState();
        screen.canvas.drawTriangles(nullptr, corners, indices);
        const Pixels shown = screen.paint();
        wrongPixels += int(kSide * kSide - std::ranges::count(shown.data, 0xFF808080));
    }
    EXPECT_EQ(wrongPixels, 0);
}

TEST(Canvas, RotatesAndMirrorsPictures) {
    FrameRef picture = flag();
    struct Case {
        Transform place;
        bool flipX, flipY;
        uint32_t leftMiddle, rightMiddle, middleBottom, middleTop;
    };
    // A picture can be mirrored by a flag or by a negative scale. The second and third case do the
    // same in both ways: with -1 and a position of 30 the picture runs from 30 back to 10. In the
    // last one the blue lowest row ends up on the left.
    const Case cases[] = {
        {{1, 0, 0, 1, 10, 10}, false, false, kRed, kGreen, kBlue, kGreen},
        {{1, 0, 0, 1, 10, 10}, true, false, kGreen, kRed, kBlue, kRed},
        {{-1, 0, 0, 1, 30, 10}, false, false, kGreen, kRed, kBlue, kRed},
        {{1, 0, 0, 1, 10, 10}, false, true, kRed, kGreen, kGreen, kBlue},
        {rotated(90, {10, 30}), false, false, kBlue, kRed, kGreen, kRed},  // clockwise
    };
    for (const Case& c : cases) {
        Screen screen;
        screen.setState(c.place);
        screen.canvas.drawPicture(*picture, {0, 0, 20, 20}, {}, c.flipX, c.flipY);
        Pixels shown = screen.paint();
        size_t number = size_t(&c - cases);
        EXPECT_TRUE(near(pixelAt(shown, 10, 20), c.leftMiddle)) << number;
        EXPECT_TRUE(near(pixelAt(shown, 29, 20), c.rightMiddle)) << number;
        // Column 21 and not 20, to stay clear of the seam between red and green.
        EXPECT_TRUE(near(pixelAt(shown, 21, 10), c.middleBottom)) << number;
        EXPECT_TRUE(near(pixelAt(shown, 21, 29), c.middleTop)) << number;
    }
}

TEST(Canvas, RotatedPicturesShowNoNeighboursOnTheirPage) {
    Atlas::reset();
    flag(30, 30);  // is freed at once, but its pixels are still on the page
    // A fully transparent picture beside or on top of the red, green and blue left on the page. If
    // drawing read even slightly beyond its area, those colours would appear on the black screen.
    FrameRef clear = Atlas::put(Pixels(10, 10), {10, 10});
    for (double degrees : {10, 30, 45, 80}) {
        Screen screen;
        screen.setState(rotated(degrees, {10, 20}));
        // Drawn at twice its size and turned, so its edges fall between pixels, where a neighbour
        // would shine through first.
        screen.canvas.drawPicture(*clear, {0, 0, 20, 20});
        const Pixels shown = screen.paint();
        EXPECT_EQ(std::ranges::count(shown.data, kBlack), kSide * kSide) << degrees;
    }
}

// The frame has three columns of 4 pixels, and the edges are 4 wide too. At a width of 30 the red
// and blue edges keep their 4, and the green middle is stretched to 30 - 4 - 4 = 22. At a width of
// 4 there is no room for the middle, and each edge shrinks to 2.
TEST(Canvas, NineSliceKeepsItsEdges) {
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
    const Case cases[] = {
        {30, false, {{0, kRed}, {3, kRed}, {8, kGreen}, {21, kGreen}, {26, kBlue}, {29, kBlue}}},
        {30, true, {{0, kBlue}, {3, kBlue}, {8, kGreen}, {21, kGreen}, {26, kRed}, {29, kRed}}},
        {4, false, {{0, kRed}, {1, kRed}, {2, kBlue}, {3, kBlue}, {4, kBlack}}},  // narrower than its edges
    };
    for (const Case& c : cases) {
        Screen screen;
        screen.setState();
        screen.canvas.drawNineSlice(*frame, {0, 0, c.width, 20}, {4, 4, 4, 4}, {}, c.flip);
        Pixels shown = screen.paint();
        for (auto [x, color] : c.columns)
            EXPECT_TRUE(near(pixelAt(shown, x, 10), color, 40)) << c.width << c.flip << " at " << x;
    }
}

// Goes through 100 window widths, so that the seams between the slices fall on many fractions of a
// pixel. The frame is white at half opacity: a gap would be darker and an overlap brighter than
// the rest.
TEST(Canvas, SlicesMeetAtEveryScale) {
    Pixels white(12, 12);
    std::fill(white.data.begin(), white.data.end(), 0xFFFFFFFF);
    FrameRef frame = Atlas::put(white, {12, 12});
    for (int width = 700; width < 2000; width += 13) {
        Stage::setWindowSize(width, width / 2);
        // Moves the frame by 0 to 0.9 points as well, in steps of 0.15.
        double scale = Stage::pixelsPerPoint(), start = 1 + width % 7 * 0.15;
        Screen screen;
        screen.setState({1, 0, 0, 1, start, start}, {0, 0, kSide, kSide}, 0.5);
        screen.canvas.drawNineSlice(*frame, {0, 0, 24, 24}, {4, 4, 4, 4});
        Pixels shown = screen.paint();
        // The margins leave out the outer border, where pixels may be covered only in part.
        // Everything inside must have one colour.
        int left = int(start * scale) + 2, right = std::min(kSide, int((start + 24) * scale) - 1), wrongPixels = 0;
        // Rows count down while points count up, so the upper edge at start + 24 gives the first
        // row.
        int top = int((kSide - start - 24) * scale) + 2, bottom = std::min(kSide, int((kSide - start) * scale) - 1);
        for (int x = left; x < right; ++x) {
            for (int y = top; y < bottom; ++y) wrongPixels += shown.row(y)[x] != shown.row(top)[left];
        }
        EXPECT_EQ(wrongPixels, 0) << width;
    }
    // The window size is shared by all tests, so it has to be put back.
    Stage::setWindowSize(int(Stage::kDesignSize.width), int(Stage::kDesignSize.height));
}

TEST(Canvas, PaintingOnlyTheChangesGivesTheSameScreen) {
    FrameRef picture = flag();
    struct State {
        Vec2 position;
        double degrees;
        int dots;
        bool changes;
    };
    // Each state is compared with the one before it: moved, dots added and taken away, turned, or
    // left alone. In the last one only a single pixel of the picture remains on the screen, so its
    // old place has to be painted over.
    const State states[] = {{{5, 5}, 0, 0, true},  {{5, 5}, 0, 0, false},  {{9, 5}, 0, 0, true},
                            {{9, 5}, 0, 2, true},  {{9, 5}, 0, 1, true},   {{9, 5}, 30, 1, true},
                            {{9, 5}, 31, 1, true}, {{9, 5}, 31, 1, false}, {{39, 39}, 0, 0, true}};
    // The canvas and screenPixels outlive the loop: the canvas has to know the last state to find
    // the changes, and the pixels keep what isn't painted again.
    Screen screen;
    Pixels screenPixels(kSide, kSide);
    for (const State& current : states) {
        screen.canvas.clear({kSide, kSide});
        screen.setState();
        // Opaque and over the whole screen, so that painting a part again covers what was there.
        screen.canvas.fill({0, 0, kSide, kSide}, Color::hex(0x202020));
        for (int i = 0; i < current.dots; ++i) screen.canvas.fill({double(i) * 8, 30, 4, 4}, Color::hex(0xFFFFFF));
        screen.setState(rotated(current.degrees, current.position));
        screen.canvas.drawPicture(*picture, {0, 0, 20, 20});
        Region changed({kSide, kSide});
        screen.canvas.addChanges(changed);
        EXPECT_EQ(!changed.empty(), current.changes)
            << current.position.x << " " << current.degrees << " " << current.dots;
        // Only the changed parts are painted. If one is missing, old pixels remain and differ from
        // the full painting below.
        for (const Rect& part : changed.parts()) screen.canvas.paint(screenPixels, part);
        EXPECT_TRUE(screenPixels.data == screen.paint().data)
            << current.position.x << " " << current.degrees << " " << current.dots;
    }
}

// All free threads help to paint a large screen. If none is free, the main thread doesn't wait for them. A thread that
// comes too late must not touch anything, as the canvas may be gone.
TEST(Canvas, ThreadsPaintTheSamePixels) {
    constexpr int kWide = 900, kHigh = 700, kThreads = 8;
    const FrameRef picture = flag();
    // Holds the workers until the end. It is declared outside of the loop because their tasks
    // refer to it after the canvas is gone.
    std::latch done(1);
    for (const bool busy : {false, true}) {
        Canvas canvas;
        canvas.clear({kWide, kHigh});
        for (int i = 0; i < 60; ++i) {
            const double size = 1.3 + i * 0.37;
            // Turns by 0, 25 and 50 degrees in rotation. With the growing sizes and fractional
            // positions, a border between two threads' shares would cut many slanted edges.
            Transform place = rotated(i % 3 * 25, {i * 13.7, i * 9.1});
            canvas.setState({{place.a * size, place.b * size, place.c * size, place.d * size, place.tx, place.ty},
                             {0, 0, kWide, kHigh},
                             0.8});
            canvas.drawPicture(*picture, {0, 0, 20, 20});
        }
        Pixels byRows(kWide, kHigh), byThreads(kWide, kHigh);
        // Painted one row at a time, as the result that the full paintings have to match exactly.
        for (int y = 0; y < kHigh; ++y) canvas.paint(byRows, {0, double(y), kWide, 1});
        // Now all threads are busy until the end of the test.
        for (int i = 0; busy && i < kThreads; ++i) Workers::run([&done] { done.wait(); });
        // Repeated because the threads may share the work differently each time.
        for (int frame = 0; frame < 20; ++frame) {
            byThreads = Pixels(kWide, kHigh);
            canvas.paint(byThreads);
            EXPECT_TRUE(byThreads.data == byRows.data) << busy << " " << frame;
        }
    }
    // Frees the waiting workers. They must have finished before the test ends, as done is
    // destroyed then.
    done.count_down();
    Workers::waitUntilIdle();
}

// Order 98 is painted above 0 and -1, although the white of -1 is recorded last. If recording
// order alone counted, the result would be white.
TEST(Canvas, GlobalOrderPrecedesRecordingOrder) {
    Screen screen;
    auto fill = [&](int order, Color color) {
        screen.canvas.setOrder(order);
        screen.setState();
        screen.canvas.fill({0, 0, 10, 10}, color);
    };
    fill(0, Color::hex(0xFF0000));
    fill(98, Color::hex(0x00FF00));
    fill(0, Color::hex(0xFF0000));
    fill(98, Color::hex(0x0000FF));  // the later one of the same order is on top
    fill(-1, Color::hex(0xFFFFFF));
    EXPECT_EQ(pixelAt(screen.paint(), 5, 5), kBlue);
}

// Draws the red half over the background. Opacities multiply: 0.5 and 128 of 255 give about a
// quarter, so red becomes 0x40 and the blue keeps 0xBF. Additive light adds to the background
// without dimming it, and each channel stops at FF.
TEST(Canvas, AppliesOpacityTintGreyAndAdditiveLight) {
    FrameRef picture = flag();
    struct Case {
        const char* name;
        double opacity;
        Color color, tint;
        bool grey, additive;
        uint32_t background, expected;
    };
    const Case cases[] = {
        {"unchanged", 1, {}, {}, false, false, kBlue, kRed},
        {"half transparent", 0.5, {}, {}, false, false, kBlue, 0xFF800080},
        {"both half transparent", 0.5, {255, 255, 255, 128}, {}, false, false, kBlue, 0xFF4000BF},
        {"tinted", 1, {}, {128, 255, 255, 255}, false, false, kBlue, 0xFF800000},
        {"grey", 1, {}, {}, true, false, kBlue, 0xFF494A52},
        {"additive", 1, {}, {}, false, true, kBlue, 0xFFFF00FF},
        {"additive, up to white", 1, {}, {}, false, true, 0xFFF0F0F0, 0xFFFFF0F0},
        {"additive and half transparent", 0.5, {}, {}, false, true, kBlue, 0xFF8000FF},
    };
    for (const Case& c : cases) {
        Screen screen;
        screen.setState();
        screen.canvas.fill({0, 0, 20, 20}, Color::hex(c.background & 0xFFFFFF));
        // Set only after the background is recorded, so that opacity, tint and grey apply to the
        // picture alone.
        screen.setState({}, {0, 0, kSide, kSide}, c.opacity, c.tint, c.grey);
        screen.canvas.setAdditive(c.additive);
        screen.canvas.drawPicture(*picture, {0, 0, 20, 20}, c.color);
        // This point is in the red half, above the blue lowest row.
        uint32_t shown = pixelAt(screen.paint(), 5, 10);
        EXPECT_TRUE(near(shown, c.expected)) << c.name << ": " << std::hex << shown;
    }
}

TEST(Atlas, ReusesOnlyFreePlaces) {
    Atlas::reset();
    std::vector<FrameRef> held;
    auto addPicture = [](uint32_t color, int width, int height) {
        Pixels pixels(width, height);
        std::fill(pixels.data.begin(), pixels.data.end(), color);
        return Atlas::put(pixels, {1, 1});
    };
    for (int i = 0; i < 40; ++i) held.push_back(addPicture(0xFF000000 + uint32_t(i), 20 + i * 3, 100 - i));
    // The 60 pictures of a round are freed together at its end. The sizes shift from round to
    // round, so a freed place rarely fits the next picture exactly and has to be divided or joined
    // with others.
    for (int round = 0; round < 50; ++round) {
        std::vector<FrameRef> released;
        for (int i = 0; i < 60; ++i)
            released.push_back(addPicture(kRed, 30 + (round * 7 + i * 13) % 150, 20 + (round + i * 5) % 120));
    }
    // 3000 pictures have come and gone, yet one page is enough, as their places were used again.
    EXPECT_EQ(Atlas::pageCount(), 1u);
    for (int i = 0; i < 40; ++i) {
        // Each held picture has a colour of its own, so a new picture put over any part of it
        // would show here.
        Pixels kept = held[size_t(i)]->texture->read(held[size_t(i)]->area);
        EXPECT_EQ(kept.data, std::vector<uint32_t>(kept.data.size(), 0xFF000000 + uint32_t(i)));
    }
    // The references must go first: trim() can only drop pages on which no picture is held.
    held.clear();
    Atlas::trim();
    EXPECT_EQ(Atlas::pageCount(), 0u);
}
