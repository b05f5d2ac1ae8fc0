// Tests of pictures: how they are found, drawn and cached, and what happens if they are missing or malformed.

#include <gtest/gtest.h>
#include <SDL_image.h>

#include <filesystem>
#include <set>

#include "engine/base/Log.h"
#include "engine/draw/Canvas.h"
#include "engine/draw/Pictures.h"
#include "engine/draw/Redraw.h"
#include "engine/draw/Texture.h"
#include "engine/draw/VectorPicture.h"
#include "engine/io/PictureHeader.h"
#include "engine/scene/Loop.h"
#include "engine/scene/Stage.h"
#include "engine/text/Font.h"
#include "tests/disk.h"

namespace {
// 0xAARRGGBB, the layout of SDL_PIXELFORMAT_ARGB8888. One constant can therefore fill a surface in
// writePng and be compared with pixels read back from a texture.
constexpr uint32_t kRed = 0xFFFF0000, kBlue = 0xFF0000FF;

// Gives each test a temporary folder as its search path and collects the log lines in `warnings`.
// Files, Log and Pictures keep their state in static members, so whatever a test changes there
// outlives it unless it is put back.
class PicturesTest : public testing::Test {
protected:
    PicturesTest() {
        Files::setSearchPaths({folder.path});
        Log::reset();
        Log::setSink([this](std::string_view line) { warnings.emplace_back(line); });
    }
    // Runs while `folder` and `warnings` still exist. The sink captures `this`, so it has to be
    // replaced before the members are destroyed.
    ~PicturesTest() override {
        Pictures::reset();
        Log::setSink({});
    }
    void declare(const std::string& pictures, const std::string& sheets = "") {
        Files::write(folder.path + "pictures.json",
                     "{\"sheets\": {" + sheets + "},\n\"pictures\": {\n" + pictures + "\n}}");
        Pictures::reset();
    }
    // Writes a plain picture, 8 pixels high. The name is appended to the path of the folder, so it
    // may contain subfolders, which must exist already, or lead out of the folder with "../".
    void writePng(const std::string& name, uint32_t color, int width = 8) {
        SDL_Surface* surface = SDL_CreateRGBSurfaceWithFormat(0, width, 8, 32, SDL_PIXELFORMAT_ARGB8888);
        SDL_FillRect(surface, nullptr, color);
        IMG_SavePNG(surface, (folder.path + name).c_str());
        SDL_FreeSurface(surface);
    }
    // Returns the middle pixel, or 0 without a frame. A fully transparent middle gives 0 as well,
    // so tests that must tell the two apart also compare the frame with nullptr.
    static uint32_t colorOf(const FrameRef& frame) {
        if (!frame) return 0;
        Pixels pixels = frame->texture->read(frame->area);
        return pixels.row(pixels.height / 2)[pixels.width / 2];
    }
    bool hasWarning(const std::string& part) const {
        return std::any_of(warnings.begin(), warnings.end(),
                           [&](const std::string& line) { return line.find(part) != std::string::npos; });
    }

    // The path ends with a separator: file names are appended to it directly.
    WritableTempFolder folder;
    std::vector<std::string> warnings;
};
}  // namespace

TEST_F(PicturesTest, FindsNamesInRanges) {
    // `{n}` takes the number matched by the range, so "item_3" is 3 wide and "item_12" is 12 wide.
    // "item_7" also lies in the range 3-12, but its own declaration wins, hence blue and 9 wide.
    // In "star_", the word chooses the colour and the number doesn't: "star_on_2" gets the first
    // colour, "star_off_1" the second. Without a "size", the width comes from the shape, here 80.
    declare(R"("item_{3-12}": {"size": [{n}, 8], "round": [0, 0, 20, 8], "fill": "#FF0000"},
"item_7": {"size": [9, 9], "round": [0, 0, 9, 9], "fill": "#0000FF"},
"star_{on,off}_{1-2}": {"pick": {"c": ["#FF0000", "#0000FF"]}, "round": [0, 0, 80, 80], "fill": "{c}"})");
    struct Case {
        const char* name;
        uint32_t color;
        double width;
    };
    // Colour 0 marks names that must not be found: numbers just outside the range, a leading zero,
    // no number, trailing characters, and "offer", which merely starts with an allowed word.
    const Case cases[] = {
        {"item_3", kRed, 3},     {"item_12.png", kRed, 12}, {"item_7", kBlue, 9},   {"item_2", 0, 0},
        {"item_13", 0, 0},       {"item_03", 0, 0},         {"item_", 0, 0},        {"item_3x", 0, 0},
        {"star_on_2", kRed, 80}, {"star_off_1", kBlue, 80}, {"star_offer_1", 0, 0}, {"star_on_3", 0, 0},
    };
    for (const Case& c : cases) {
        FrameRef frame = Pictures::find(c.name);
        EXPECT_EQ(frame != nullptr, c.color != 0) << c.name;
        EXPECT_EQ(Pictures::isDeclared(c.name), c.color != 0) << c.name;
        EXPECT_EQ(colorOf(frame), c.color) << c.name;
        EXPECT_EQ(frame ? frame->size.width : 0, c.width) << c.name;
    }
}

TEST_F(PicturesTest, ImageFileReplacesADrawnPicture) {
    declare(R"("badge": {"round": [0, 0, 80, 80], "fill": "#0000FF"})");
    EXPECT_EQ(colorOf(Pictures::find("badge.png")), kBlue);
    WritableTempFolder pack;
    Files::setWritablePath(folder.path);
    // writePng starts from `folder`, so the path goes up and down again into `pack`; this needs
    // both temporary folders to have the same parent. parent_path() strips the trailing separator,
    // so that filename() gives the name of the folder instead of an empty one.
    writePng("../" + std::filesystem::path(pack.path).parent_path().filename().string() + "/badge.png", kRed);
    // No Pictures::reset() follows: the added path alone must make the lookups below drop the
    // drawn badge that was found before.
    Files::addSearchPath(pack.path, true);
    EXPECT_EQ(colorOf(Pictures::find("badge.png")), kRed);
    EXPECT_EQ(colorOf(Pictures::find("badge")), kRed);
}

TEST_F(PicturesTest, FrameIsLoadedWithAnyOfItsSheets) {
    // "prop_1" belongs to two sheets and "free" to none. A frame without a sheet counts as loaded
    // from the start; the others wait until one of their sheets is loaded.
    declare(R"("prop_{1-9}": {"round": [0, 0, 80, 80], "fill": "#FF0000"},
"free": {"round": [0, 0, 80, 80], "fill": "#FF0000"})",
            R"("common/prop": ["prop_*"], "shop/few": ["prop_1"])");
    EXPECT_TRUE(Pictures::isFrameLoaded("free"));
    EXPECT_FALSE(Pictures::isFrameLoaded("prop_1.png"));
    Pictures::loadSheet("common/prop.plist");
    EXPECT_TRUE(Pictures::isFrameLoaded("prop_1.png"));
    EXPECT_FALSE(Pictures::isFrameLoaded("prop_10.png"));  // matches the pattern of the sheet, but isn't declared
    Pictures::loadSheet("shop/few");
    // Names of sheets count as declared too, and endings such as ".plist" or ".skel" are ignored
    // in the comparison.
    for (const char* name : {"common/prop", "common/prop.png", "common/prop.plist", "free.atlas", "free.skel"}) {
        EXPECT_TRUE(Pictures::isDeclared(name)) << name;
    }
}

TEST_F(PicturesTest, HeldFrameKeepsItsPixelsWhenItIsUnloaded) {
    declare(
        R"("prop_1": {"round": [0, 0, 80, 80], "fill": "#FF0000"}, "x{1-50}": {"round": [0, 0, 80, 80], "fill": "#0000FF"})",
        R"("s": ["prop_*"])");
    Pictures::loadSheet("s");
    FrameRef held = Pictures::find("prop_1");
    // The FrameRef returned by find is gone at the end of this statement, so from here on only the
    // cache can keep "x1" alive.
    std::weak_ptr<const Frame> released = Pictures::find("x1");
    Pictures::unload("prop_1");
    Pictures::unloadUnused();
    EXPECT_TRUE(released.expired());
    // These pictures are blue and may take over places that were freed. If the place of `held` had
    // been given away, the red expected below would be overwritten.
    for (int i = 1; i <= 50; ++i) Pictures::find("x" + std::to_string(i));
    EXPECT_EQ(colorOf(held), kRed);
}

TEST_F(PicturesTest, ReportsAMalformedPictureAndShowsTheOthers) {
    struct Case {
        const char* broken;
        const char* message;
    };
    const Case cases[] = {
        {R"("bad": {"round": [0, 0, 80, 80}, "fill": "#FF0000"},)", "pictures.json:3: the picture \"bad\""},
        {R"("bad": {"round": [0, 0, 80, 80], "fill": "#FF0000",)", "pictures.json:3: the picture \"bad\""},
        {R"("bad": {"round": [0, 0, 80, 80], "fill: "#FF0000"},)", "pictures.json:3: the picture \"bad\""},
        {R"("bad: {"round": [0, 0, 80, 80], "fill": "#FF0000"},)", "pictures.json:3: the picture"},
        {R"("bad": {"round": [0, 0, 80, 80], "fill": "#FF00"},)", "pictures.json:3: the picture \"bad\": no colour"},
        {R"("bad": {"size": [0, 80], "round": [0, 0, 80, 80]},)", "pictures.json:3: the picture \"bad\": its size"},
        {R"("bad": {"draw": [{"picture": "bad"}]},)",
         "pictures.json:3: the picture \"bad\": it needs the picture \"bad\""},
        {R"("bad": {"rund": [0, 0, 80, 80]},)", "pictures.json:3: the picture \"bad\": no known piece"},
        {R"("b_{1,2}": {"emoji": "🎁"}, "b_{1,2}": {"emoji": "💎"},)", "the picture \"b_{1,2}\" is already declared in"},
    };
    for (const Case& c : cases) {
        // Without this, a message from the preceding case could satisfy hasWarning.
        warnings.clear();
        Log::reset();
        declare(std::string(c.broken) + "\n\"good\": {\"round\": [0, 0, 80, 80], \"fill\": \"#0000FF\"}");
        Pictures::find("bad");
        Pictures::find("bad");
        EXPECT_EQ(colorOf(Pictures::find("good")), kBlue) << c.broken;
        // Drawing can go on after find has returned, so problems met while drawing may be logged
        // only now.
        Atlas::waitUntilDrawn();
        EXPECT_TRUE(hasWarning(c.message)) << c.broken << (warnings.empty() ? "" : warnings[0]);
    }
    // When the whole file is garbage, there is no entry left to rescue and lookups give nullptr.
    // The file is written directly here, hence the separate reset.
    declare("");
    Files::write(folder.path + "pictures.json", "garbage");
    Pictures::reset();
    EXPECT_EQ(Pictures::find("good"), nullptr);
}

TEST_F(PicturesTest, ReportsAMissingPictureOnce) {
    declare("");
    EXPECT_EQ(Pictures::find("nowhere.png"), nullptr);
    EXPECT_EQ(Pictures::find("nowhere.png"), nullptr);
    // Two lookups of the same missing name must leave one line in the log, as a picture may be
    // asked for again and again.
    EXPECT_EQ(std::count_if(warnings.begin(), warnings.end(),
                            [](const std::string& l) { return l.find("nowhere") != l.npos; }),
              1);
    EXPECT_EQ(Pictures::find(""), nullptr);
    Files::write(folder.path + "broken.png", "no picture");
    // An unreadable file and an absent one give the same result, nullptr, so callers need a single
    // check.
    EXPECT_EQ(Pictures::fromFile(folder.path + "broken.png"), nullptr);
    EXPECT_EQ(Pictures::fromFile(folder.path + "absent.png"), nullptr);
}

TEST_F(PicturesTest, MaskedPictureHasTheShapeOfItsMask) {
    // The mask is black and the face red: the result must be red, which shows that the mask gives
    // its shape and size but not its colour. The 8 x 8 face is stretched to 40 x 40.
    declare(R"("mask": {"size": [40, 40], "circle": [20, 20, 20], "fill": "#000000"})");
    writePng("face.png", kRed);
    FrameRef face = Pictures::find("face.png"), mask = Pictures::find("mask");
    FrameRef masked = Pictures::masked(face, mask);
    Pixels pixels = masked->texture->read(masked->area);
    EXPECT_EQ(pixels.row(20)[20], kRed);
    EXPECT_EQ(pixels.row(0)[0], 0u);
    EXPECT_EQ(masked->size, mask->size);
    // The same pair gives the same frame instead of a second copy.
    EXPECT_EQ(Pictures::masked(face, mask), masked);
    // The two missing arguments differ: without a picture there is nothing to show, but without a
    // mask the picture is returned as it is.
    EXPECT_EQ(Pictures::masked(nullptr, mask), nullptr);
    EXPECT_EQ(Pictures::masked(face, nullptr), face);
}

TEST_F(PicturesTest, ReloadsAFileOnRequest) {
    writePng("cover.png", kRed);
    EXPECT_EQ(colorOf(Pictures::fromFile(folder.path + "cover.png")), kRed);
    writePng("cover.png", kBlue);
    // The file has changed on disk, but its path is already known, so the old pixels are returned
    // until the second argument asks for a reload.
    EXPECT_EQ(colorOf(Pictures::fromFile(folder.path + "cover.png")), kRed);
    EXPECT_EQ(colorOf(Pictures::fromFile(folder.path + "cover.png", true)), kBlue);
}

TEST_F(PicturesTest, ScalesDownVeryLargeFiles) {
    writePng("long.png", kRed, 10000);
    FrameRef frame = Pictures::find("long.png");
    // The size stays that of the file, so layouts don't notice that the texture has fewer pixels.
    EXPECT_EQ(frame->size, (Size{10000, 8}));
    EXPECT_LE(frame->texture->width(), 4096);
    EXPECT_EQ(colorOf(frame), kRed);
}

TEST_F(PicturesTest, DrawsInnerPicturesAtTheNeededResolution) {
    // "larger" shows the 10 x 10 "halves" at three times its size, and "finer" has 30 pixels for a
    // size of 10. The border between red and blue must lie exactly between columns 14 and 15 in
    // both, which enlarged pixels would blur. "endless" contains itself three times as large, so
    // the needed resolution would grow without end; "around" checks that the lookup still returns.
    declare(R"("halves": {"size": [10, 10], "middle": [4, 4, 2, 2], "draw": [
  {"round": [0, 0, 5, 10], "fill": "#FF0000"}, {"round": [5, 0, 5, 10], "fill": "#0000FF"}]},
"larger": {"size": [30, 30], "picture": "halves", "in": [0, 0, 30, 30]},
"finer": {"size": [10, 10], "middle": [4, 4, 2, 2], "finer": 3, "picture": "halves"},
"endless": {"size": [10, 10], "picture": "endless", "in": [0, 0, 30, 30]},
"around": {"size": [10, 10], "picture": "endless", "in": [0, 0, 20, 20]})");
    for (const char* name : {"larger", "finer"}) {
        const FrameRef frame = Pictures::find(name);
        const Pixels pixels = frame->texture->read(frame->area);
        ASSERT_EQ(pixels.width, 30) << name;
        EXPECT_EQ(pixels.row(15)[14], kRed) << name;
        EXPECT_EQ(pixels.row(15)[15], kBlue) << name;
    }
    // More pixels must change neither the size nor the stretchable middle, as both are measured in
    // points.
    EXPECT_EQ(Pictures::find("finer")->size, Pictures::find("halves")->size);
    EXPECT_EQ(Pictures::find("finer")->centreSlice, Pictures::find("halves")->centreSlice);
    // Drawing "halves" at a higher resolution for others leaves its own frame at 10 pixels.
    EXPECT_EQ(Pictures::find("halves")->area.width, 10);
    EXPECT_TRUE(Pictures::find("around"));
}

TEST_F(PicturesTest, ExtendsBackgroundsToTheEdgesOfTallScreens) {
    // 667 pixels show 1334 points in each direction, while the picture is 1050 high, so 142 points
    // are missing above and below.
    Stage::setWindowSize(667, 667);  // half a pixel a point
    declare(R"("sky": {"size": [1634, 1050], "draw": [{"round": [0, 0, 1634, 900], "fill": "#FF0000"},
                       {"round": [0, 900, 1634, 150], "fill": "#0000FF"}]})");
    FrameRef sky = Pictures::find("sky");
    ASSERT_TRUE(sky);
    EXPECT_EQ(sky->size, (Size{1634, 1334}));
    const Pixels pixels = sky->texture->read(sky->area);
    // The design is 750 points high and centred: (1334 - 750) / 2 = 292 points lie above it, which
    // is 146 pixels at half a pixel a point. The border between the colours, at height 900 of
    // 1050, falls on this row too: 142 added points and 150 blue ones.
    const int designTop = (1334 - 750) / 2 / 2;
    // Rows 0 and 666 lie outside the drawn 1050 points, so their colours come from the extension.
    // The rows close to `designTop` leave a little room for a softened border.
    EXPECT_EQ(pixels.row(0)[9], kBlue);
    EXPECT_EQ(pixels.row(designTop - 2)[9], kBlue);
    EXPECT_EQ(pixels.row(designTop + 1)[9], kRed);
    EXPECT_EQ(pixels.row(666)[9], kRed);
    // The size of the stage is static and would carry over into the following tests.
    Stage::setWindowSize(1334, 750);
}

// --- Redrawing at another scale

namespace {
// Changes the scale of the window while frames are held. A redraw has three steps: changeScale
// starts it, the atlas draws in the background, and Pictures::applyRedrawn puts the new pixels
// into the held frames.
class RedrawTest : public PicturesTest {
protected:
    RedrawTest() {
        Atlas::setCaching(false);  // as in a window
        // "photo" isn't declared and comes from a file. "both" mixes it with a drawn picture, and
        // "around" contains another picture, so that pictures depending on others are redrawn too.
        declare(R"("plain": {"size": [20, 10], "round": [0, 0, 20, 10], "fill": "#0000FF"},
"large": {"size": [600, 600], "round": [0, 0, 600, 600], "fill": "#FF0000"},
"both": {"size": [20, 10], "draw": [{"picture": "plain"}, {"picture": "photo", "in": [0, 0, 5, 5]}]},
"mask": {"size": [40, 40], "circle": [20, 20, 20], "fill": "#000000"},
"around": {"size": [40, 40], "picture": "mask"},
"unheld": {"size": [20, 10], "round": [0, 0, 20, 10], "fill": "#0000FF"})");
        writePng("photo.png", kRed);
    }
    // Runs before the destructor of PicturesTest, which resets the pictures.
    ~RedrawTest() override { Stage::setWindowSize(1334, 750); }
    // The design measures 1334 x 750 points, so `scale` is the number of pixels a point. This only
    // starts the redraw; finishRedraw completes it.
    static void changeScale(double scale) {
        Stage::resizeWindow(int(1334 * scale), int(750 * scale));
        Pictures::redraw();
    }
    // The order matters: new pixels can be applied only once they are drawn.
    static void finishRedraw() {
        Atlas::waitUntilDrawn();
        Pictures::applyRedrawn();
    }
};
}  // namespace

TEST_F(RedrawTest, HeldFramesGetNewPixelsAndKeepTheirSize) {
    const FrameRef mask = Pictures::find("mask"), photo = Pictures::find("photo"), plain = Pictures::find("plain");
    struct Case {
        FrameRef frame;
        double growth;
        uint32_t color;  // 0: several colours
    };
    // A photo from a file has no more pixels to offer, hence its growth of 1. Cut out by a drawn
    // mask it does grow, because the outline is drawn again.
    const Case cases[] = {{plain, 2, kBlue},
                          {Pictures::find("large.png"), 2, kRed},
                          {Pictures::find("both"), 2, kBlue},
                          {Pictures::emoji("🎁", 30), 2, 0},
                          {photo, 1, kRed},
                          {Pictures::masked(photo, mask), 2, kRed},
                          {Pictures::masked(plain, mask), 2, kBlue}};
    Atlas::waitUntilDrawn();
    std::vector<Frame> before;
    // Copies the frames themselves, not the references: the redraw changes the held frames in
    // place, which would change the values to compare with.
    for (const Case& c : cases) before.push_back(*c.frame);
    changeScale(2);
    // Applied without waiting on purpose: frames whose new pixels aren't ready yet must stay
    // drawable.
    Pictures::applyRedrawn();
    for (size_t i = 0; i < before.size(); ++i)
        EXPECT_TRUE(Atlas::isDrawn(*cases[i].frame)) << i;  // with its old pixels
    finishRedraw();
    for (size_t i = 0; i < before.size(); ++i) {
        const Frame& frame = *cases[i].frame;
        // Widths in pixels are rounded, so one pixel of difference is allowed.
        EXPECT_NEAR(frame.area.width, before[i].area.width * cases[i].growth, 1) << i;
        EXPECT_EQ(frame.size, before[i].size) << i;
        EXPECT_EQ(cases[i].color ? colorOf(cases[i].frame) : 0, cases[i].color) << i;
    }
}

TEST_F(RedrawTest, ShowsOldPixelsMeanwhileButMakesNoPicturesOfThem) {
    const FrameRef shown[] = {Pictures::find("mask.png"), Pictures::find("mask")};
    auto pixels = [](const FrameRef& frame) { return frame->texture->read(frame->area).data; };
    Atlas::waitUntilDrawn();
    changeScale(2);
    EXPECT_EQ(Pictures::find("mask.png"), shown[0]);
    EXPECT_EQ(Pictures::find("mask"), shown[1]);
    // Both are requested while the masks still have their old pixels. They must be made from masks
    // at the new scale, or they would stay blurred after the redraw.
    const auto around = pixels(Pictures::find("around")), cut = pixels(Pictures::masked(shown[0], shown[1]));
    finishRedraw();
    // Makes "around" be drawn again from the finished mask. If the first one had been made of old
    // pixels, the two would differ.
    Pictures::unload("around");
    EXPECT_EQ(pixels(Pictures::find("around")), around);
    // The arguments are swapped so that this is another pair than before and can't be answered
    // with the earlier result. Both frames show the same mask, so the pixels must be equal.
    EXPECT_EQ(pixels(Pictures::masked(shown[1], shown[0])), cut);
}

TEST_F(RedrawTest, DrawsOnlyHeldFramesAndOnlyForTheLastScale) {
    // Nobody holds this frame, so changing the scale must drop it instead of drawing it again;
    // nothing is pending then.
    std::weak_ptr<const Frame> released = Pictures::find("unheld");
    Atlas::waitUntilDrawn();
    changeScale(2);
    EXPECT_TRUE(released.expired());
    EXPECT_FALSE(Atlas::hasPending());
    const FrameRef held = Pictures::find("plain");
    // Three changes without waiting in between. The width must fit the last one, 20 * 1.5 = 30,
    // whichever drawing finishes first.
    for (const double scale : {3.0, 1.0, 1.5}) changeScale(scale);
    finishRedraw();
    EXPECT_EQ(held->area.width, 30);
    EXPECT_EQ(Pictures::find("plain")->texture, held->texture);  // it isn't drawn a second time
}

TEST_F(RedrawTest, FindsPicturesOfANewResourcePack) {
    // Stays held although the pack replaces its declaration: the lookup must give the new picture,
    // 30 wide, and the redraw must cope with the old frame.
    const FrameRef held = Pictures::find("plain");
    WritableTempFolder pack;
    Files::write(pack.path + "pictures.json",
                 R"({"pictures": {"plain": {"size": [30, 10], "round": [0, 0, 30, 10], "fill": "#FF0000"}}})");
    Files::addSearchPath(pack.path, true);
    changeScale(2);
    EXPECT_EQ(Pictures::find("plain")->size.width, 30);
    finishRedraw();
}

// --- Drawings

namespace {
// Writes SVG drawings, whose parts are found as "file/id".
class DrawingTest : public PicturesTest {
protected:
    void writeDrawing(const std::string& body, const std::string& name = "den", const std::string& parentFolder = "") {
        const std::string pictures = (parentFolder.empty() ? folder.path : parentFolder) + "pictures/";
        Files::makeFolder(pictures);
        Files::write(pictures + name + ".svg",
                     "<svg xmlns='http://www.w3.org/2000/svg' width='100' height='80'>\n" + body + "\n</svg>");
        Pictures::reset();
    }
    static uint32_t pixel(const FrameRef& frame, int x, int y) {  // y down
        return frame ? frame->texture->read(frame->area).row(y)[x] : 0;
    }
};
}  // namespace

TEST_F(DrawingTest, GroupsWithABoxArePictures) {
    // The box is given in coordinates of the whole drawing, not of the shifted group: the
    // rectangle starts at 0, 0 in its group, lands at 10, 20 and fills the box exactly. "bare" has
    // no box and so is no picture.
    writeDrawing(
        "<g transform='translate(10 20)'><g id='lamp' data-box='10 20 30 40'>"
        "<rect width='30' height='40' fill='#FF0000'/><text>灯</text></g><g id='bare'/></g>"
        "<g id='moon' data-box='50 50 8 8'><circle cx='54' cy='54' r='4' fill='#0000FF'/></g>");
    EXPECT_EQ(colorOf(Pictures::find("den/moon")), kBlue);
    FrameRef lamp = Pictures::find("den/lamp");
    ASSERT_TRUE(lamp);
    EXPECT_EQ(lamp->size, (Size{30, 40}));
    // The middle of the box: 10 + 30 / 2 = 25, and 80 - (20 + 40 / 2) = 40 from the bottom.
    EXPECT_EQ(lamp->drawingCentre, (Vec2{25, 40}));
    EXPECT_EQ(pixel(lamp, 0, 0), kRed);
    EXPECT_EQ(pixel(lamp, 29, 39), kRed);
    EXPECT_FALSE(Pictures::isDeclared("den/bare"));
    EXPECT_EQ(Pictures::declaredNames(), (std::vector<std::string>{"den/lamp", "den/moon"}));
}

// Each shape is red at 10, 10, and has the colour of its case at another place.
TEST_F(DrawingTest, DrawsShapesLikeOtherSvgViewers) {
    struct Case {
        const char* name;
        const char* body;
        int x, y;
        uint32_t color;
    };
    // Colours are premultiplied with their opacity: half-transparent red has 0x80 as its red too,
    // not 0xFF.
    const uint32_t kHalf = 0x80800000;
    // The stroke reaches 5 inwards and would cover 6, 6 if it were painted last. The gradient
    // follows the 20 x 10 shape: column 17 lies at 7.5 / 10 = 0.75 of the radius, before the
    // change at 0.9, while a circle of radius 5 would be blue there. `display='none'` is ignored
    // on the picture itself but obeyed inside it. The two overlapping rectangles are merged before
    // the opacity applies; fading each one separately would give about 0.75.
    const Case cases[] = {
        {"inherited colour", "<g fill='#FF0000'><g id='a' data-box='0 0 20 20'><rect width='20' height='20'/></g></g>",
         1, 1, kRed},
        {"<use>",
         "<defs><rect id='r' width='20' height='20' fill='#FF0000'/></defs>"
         "<g id='a' data-box='0 0 20 20'><use href='#r' x='5'/></g>",
         2, 10, 0},
        {"fill over the stroke",
         "<g paint-order='stroke' stroke='#0000FF' stroke-width='10'><g id='a' data-box='0 0 20 20'>"
         "<rect x='5' y='5' width='10' height='10' fill='#FF0000'/></g></g>",
         6, 6, kRed},
        {"radial gradient in an ellipse",
         "<defs><radialGradient id='l'><stop offset='0.9' stop-color='#FF0000'/><stop offset='0.95' "
         "stop-color='#0000FF'/>"
         "</radialGradient></defs><g id='a' data-box='0 0 20 20'><path d='M0 5H20V15H0Z' fill='url(#l)'/></g>",
         17, 10, kRed},
        {"hidden elements",
         "<g id='a' data-box='0 0 20 20' display='none'><rect width='20' height='20' fill='#FF0000'/>"
         "<rect display='none' width='5' height='20' fill='#0000FF'/></g>",
         1, 1, kRed},
        {"group with an opacity",
         "<g id='a' data-box='0 0 20 20'><rect x='5' width='15' height='20' fill='#FF0000'/><g opacity='0.5'>"
         "<rect width='4' height='20' fill='#FF0000'/><rect width='4' height='20' fill='#FF0000'/></g></g>",
         1, 10, kHalf},
        {"<use> of itself",
         "<g id='a' data-box='0 0 20 20'><rect width='20' height='20' fill='#FF0000'/><use href='#a'/></g>", 1, 1,
         kRed},
    };
    for (const Case& c : cases) {
        writeDrawing(c.body);
        FrameRef shown = Pictures::find("den/a");
        EXPECT_EQ(pixel(shown, 10, 10), kRed) << c.name;
        EXPECT_EQ(pixel(shown, c.x, c.y), c.color) << c.name;
    }
    // The message is evaluated only if the check fails, so `warnings[0]` isn't touched when the
    // list is empty.
    EXPECT_TRUE(warnings.empty()) << warnings[0];
}

TEST_F(DrawingTest, ReportsMalformedPartsAndShowsTheOthers) {
    const std::string good = "<g id='good' data-box='0 0 8 8'><rect width='8' height='8' fill='#FF0000'/></g>";
    // Stays on disk through all the cases, which rewrite only "den.svg", and shows that a broken
    // drawing doesn't affect its neighbours.
    writeDrawing(good, "other");
    struct Case {
        std::string body;
        const char* message;
        bool showsGood;
    };
    const Case cases[] = {
        {"<g id='bad' data-box='0 0 8 8'>\n<rect\n</g>", "den.svg:", false},
        {"\n<g id='bad' data-box='0 0 wide 8'/>\n" + good, "den.svg:3: the box of \"bad\"", true},
        {good + "\n" + good, "den.svg:3: \"good\" appears twice", true},
    };
    for (const Case& c : cases) {
        warnings.clear();
        writeDrawing(c.body);
        EXPECT_EQ(Pictures::isDeclared("den/bad"), false);
        EXPECT_EQ(colorOf(Pictures::find("den/good")), c.showsGood ? kRed : 0) << c.message;
        EXPECT_EQ(colorOf(Pictures::find("other/good")), kRed);
        EXPECT_TRUE(hasWarning(c.message)) << c.message << (warnings.empty() ? "" : warnings[0]);
    }
}

TEST_F(DrawingTest, ResourcePackReplacesDrawingsWithoutWarnings) {
    auto square = [](const std::string& color) {
        return "<g id='a' data-box='0 0 8 8'><rect width='8' height='8' fill='" + color + "'/></g>";
    };
    writeDrawing(square("#FF0000"));
    declare(R"("plain": {"round": [0, 0, 80, 80], "fill": "#FF0000"})");
    WritableTempFolder pack;
    writeDrawing(square("#0000FF"), "den", pack.path);
    // The same name in the folder and in the pack is a replacement, unlike a name declared twice
    // within one file, which is reported.
    for (const std::string& parentFolder : {folder.path, pack.path}) {
        Files::write(parentFolder + "pictures/more.json",
                     R"({"pictures": {"more": {"round": [0, 0, 80, 80], "fill": "#0000FF"}}})");
    }
    Files::addSearchPath(pack.path, true);
    EXPECT_EQ(colorOf(Pictures::find("den/a")), kBlue);
    EXPECT_EQ(colorOf(Pictures::find("more")), kBlue);
    // The pack has no "pictures.json", so declarations it doesn't replace must remain.
    EXPECT_EQ(colorOf(Pictures::find("plain")), kRed);
    EXPECT_TRUE(warnings.empty()) << warnings[0];
}

TEST_F(DrawingTest, ImageFileReplacesAPart) {
    writeDrawing("<g id='a' data-box='10 10 8 8'><rect width='8' height='8' fill='#FF0000'/></g>");
    // IMG_SavePNG doesn't create folders.
    Files::makeFolder(folder.path + "den");
    writePng("den/a.png", kBlue);
    FrameRef shown = Pictures::find("den/a");
    EXPECT_EQ(colorOf(shown), kBlue);
    // The pixels come from the file but the place still from the drawing: 10 + 8 / 2 = 14, and 80
    // - 14 = 66 from the bottom.
    EXPECT_EQ(shown->drawingCentre, (Vec2{14, 66}));
}

TEST_F(DrawingTest, OwnEmojiPrecedeTheEmojiFont) {
    auto emojiGroup = [](const std::string& id, const std::string& color) {
        return "<g id='" + id + "' data-box='0 0 136 128'><rect width='136' height='128' fill='" + color + "'/></g>";
    };
    writeDrawing(emojiGroup("🎁", "#FF0000") + emojiGroup("❤", "#FF0000") + emojiGroup("👩", "#FF0000"), "signs");
    // A declaration with such a name is ignored, as it would contain itself.
    declare(R"("chest": {"size": [60, 60], "emoji": "🎁"}, "signs/🎂": {"emoji": "🎂"})");
    const FrameRef gift = Pictures::emoji("🎁", 64);
    EXPECT_EQ(colorOf(gift), kRed);
    // The height is the requested one and the width follows the box: 136 * 64 / 128 = 68.
    EXPECT_EQ(gift->size, (Size{68, 64}));
    EXPECT_EQ(colorOf(Pictures::find("chest")), kRed);

    // Renders a text and takes its middle pixel, to check that text uses the same emoji as
    // pictures do.
    auto middleOfText = [](const char* text) {
        const Pixels pixels = Fonts::renderText(text, {}, 1);
        return pixels.row(pixels.height / 2)[pixels.width / 2];
    };
    // The heart in the text carries a variation selector that the id lacks, and the snake sequence
    // has no drawing of its own, only its first part has. Both must still show the red drawing.
    for (const char* ownEmoji : {"🎁", "❤️", "👩‍🐍"}) EXPECT_EQ(middleOfText(ownEmoji), kRed) << ownEmoji;
    // The astronaut also starts with 👩, but it must come from the font as a whole instead of being
    // replaced by the drawing of its first part.
    for (const char* fontEmoji : {"🎂", "👩‍🚀"}) {
        EXPECT_TRUE(Fonts::emoji(fontEmoji, 20).draw) << fontEmoji;
        EXPECT_FALSE(Fonts::ownEmoji(fontEmoji, 20).draw) << fontEmoji;
    }

    WritableTempFolder pack;
    Files::makeFolder(pack.path + "signs");
    // writePng writes into `folder`, so the file is moved to the pack afterwards.
    writePng("🎁.png", kBlue);
    std::filesystem::rename(folder.path + "🎁.png", pack.path + "signs/🎁.png");
    Files::addSearchPath(pack.path, true);
    EXPECT_EQ(colorOf(Pictures::emoji("🎁", 64)), kBlue);
    // "chest" was found before the pack was added and only contains the emoji, yet it has to
    // change as well.
    EXPECT_EQ(colorOf(Pictures::find("chest")), kBlue);
    EXPECT_EQ(middleOfText("🎁"), kBlue);
    EXPECT_TRUE(warnings.empty()) << warnings[0];
}

// --- Sizes and limits

TEST_F(PicturesTest, ShowsPicturesOnlyWhenTheyAreDrawn) {
    declare(R"("large": {"size": [900, 900], "round": [0, 0, 900, 900], "fill": "#FF0000"}, )"
            R"("small": {"size": [9, 9], "round": [0, 0, 9, 9], "fill": "#FF0000"})");
    for (const char* name : {"large", "small"}) {
        FrameRef frame = Pictures::find(name);
        Canvas canvas;
        canvas.drawPicture(*frame, {0, 0, 9, 9});
        // An undrawn picture must add no quad. The count of 1 after waiting confirms that the
        // first call left nothing in the canvas.
        EXPECT_EQ(canvas.quadCount(), Atlas::isDrawn(*frame) ? 1u : 0u);
        EXPECT_FALSE(Atlas::isDrawn(*frame)) << name;
        Atlas::waitUntilDrawn();
        canvas.drawPicture(*frame, {0, 0, 9, 9});
        EXPECT_EQ(canvas.quadCount(), 1u);
    }
}

TEST_F(PicturesTest, FullCacheDropsTheLeastRecentlyUsedPictures) {
    // 1000 x 1000 pixels of 4 bytes each. All 40 would need 160 MB, more than the cache is
    // expected to keep.
    declare(R"("big_{1-40}": {"size": [1000, 1000], "round": [0, 0, 1000, 1000], "fill": "#FF0000"})");  // 4 MB each
    FrameRef shown = Pictures::find("big_1");
    std::vector<std::weak_ptr<const Frame>> frames;
    for (int i = 1; i <= 40; ++i) {
        frames.push_back(Pictures::find("big_" + std::to_string(i)));
        Atlas::waitUntilDrawn();
        // Looking it up in each round keeps it recently used, while "big_3" and its successors
        // grow old.
        Pictures::find("big_2");
    }
    auto isCached = [&](int number) { return !frames[size_t(number) - 1].expired(); };
    EXPECT_TRUE(isCached(1));  // `shown` holds it
    EXPECT_TRUE(isCached(2));  // looked up again and again
    EXPECT_FALSE(isCached(3));
    EXPECT_TRUE(isCached(40));
    long cachedCount = std::count_if(frames.begin(), frames.end(), [](const auto& frame) { return !frame.expired(); });
    // Between 20 and 26 pictures of 4 MB are about 80 to 104 MB. The range leaves room for how the
    // limit is applied.
    EXPECT_GE(cachedCount, 20);
    EXPECT_LE(cachedCount, 26);
}

TEST_F(PicturesTest, UnusedPicturesFreeTheirPlaces) {
    Atlas::setCaching(true);  // as in the headless mode
    // The addresses are only compared: the textures needn't exist any longer.
    std::set<const Texture*> pages;
    for (int i = 0; i < 1000; ++i)
        pages.insert(Atlas::putAsync(
                         {}, 500, 500, [] { return Pixels(500, 500); }, std::to_string(i))
                         ->texture.get());
    Atlas::setCaching(false);
    // Without reuse, 1000 pictures would need 1000 / 16, rounded up to 63 pages.
    EXPECT_LT(pages.size(), 20u);  // a page has room for 16 of them
}

TEST_F(PicturesTest, DrawsPicturesWithAbsurdNumbers) {
    // The numbers are far beyond the range of int, and many beyond that of float. "far" has no
    // size either, so one must be derived from such numbers. The test asks for no particular
    // pixels, only that a frame is returned and the drawing ends.
    declare(R"("far": {"draw": [{"round": [-1e300, 0, 2e300, 80], "radius": 1e200, "fill": "#FF0000"},
  {"circle": [1e99, 1e99, 1e300], "border": "#0000FF", "width": 1e300}, {"line": [[0, -1e99], [1e99, 5]], "border": "#0000FF"},
  {"text": "大", "font": 1e99}, {"emoji": "🎁", "height": 1e99}, {"picture": "dot", "in": [0, 0, 1e99, 1e99]}]},
"dot": {"size": [1, 1], "round": [0, 0, 1, 1], "fill": "#FF0000"})");
    EXPECT_EQ(colorOf(Pictures::find("dot")), kRed);
    EXPECT_TRUE(Pictures::find("far"));
    Atlas::waitUntilDrawn();
}

TEST(PictureHeader, ReadsTheSizeOfEachKindOfFile) {
    using namespace std::string_literals;
    // The suffix `s` keeps the zero bytes, at which a plain C string would end. The size is stored
    // with the highest byte first: 0x4E20 is 20000 and 0x0102 is 258.
    const std::string png = "\x89PNG\r\n\x1a\n\0\0\0\rIHDR\0\0\x4E\x20\0\0\x01\x02"s;
    struct Case {
        std::string bytes;
        int width, height;
        bool isUsable;
    };
    // A header can be read and still be unusable, as with 20000 x 20000. Cut or malformed headers
    // and other formats give 0 x 0. JPEG stores the height before the width, so 0x0100 and 0x0200
    // mean 512 x 256. WebP stores sizes less one, so 0x0F means 16.
    const Case cases[] = {
        {png, 20000, 258, true},
        {"\x89PNG\r\n\x1a\n\0\0\0\rIHDR\0\0\x4E\x20\0\0\x4E\x20"s, 20000, 20000, false},
        {"\x89PNG\r\n\x1a\n\0\0\0\rIHDR\xFF\0\0\0\0\0\0\x01"s, 0, 0, false},
        {png.substr(0, 14), 0, 0, false},
        {"\xFF\xD8\xFF\xE0\0\x04--\xFF\xC2\0\x0B\x08\x01\0\x02\0\x03"s, 512, 256, true},
        {"\xFF\xD8\xFF\xE0\0\0"s, 0, 0, false},
        {"\xFF\xD8\xFF\x01\0\x04--\xFF\xC2\0\x0B\x08\x01\0\x02\0\x03"s, 0, 0, false},
        {"\xFF\xD8\xFF\xD9\0\x04--\xFF\xC2\0\x0B\x08\x01\0\x02\0\x03"s, 0, 0, false},
        {"GIF89a\x10\0\x08\0"s, 0, 0, false},
        {"RIFF\0\0\0\0WEBPVP8X\0\0\0\0\0\0\0\0\x0F\0\0\x07\0\0"s, 16, 8, true},
        {"RIFF\0\0\0\0WEBPVP8L\0\0\0\0\x2F\x0F\xC0\x01\0"s, 16, 8, true},
        {"<html>", 0, 0, false},
        {"", 0, 0, false},
    };
    for (const Case& c : cases) {
        PictureHeader header = PictureHeader::read(c.bytes);
        EXPECT_EQ(header.width, c.width) << c.bytes;
        EXPECT_EQ(header.height, c.height) << c.bytes;
        EXPECT_EQ(header.hasUsableSize(), c.isUsable) << c.bytes;
    }
}

TEST_F(PicturesTest, RejectsFilesThatAreTooLargeToDecode) {
    using namespace std::string_literals;
    // The file has about 48 KB but claims 400 million pixels, 1.6 GB at 4 bytes each. It must be
    // refused by its header, before memory for the pixels is requested.
    Files::write(folder.path + "trap.png",
                 "\x89PNG\r\n\x1a\n\0\0\0\rIHDR\0\0\x4E\x20\0\0\x4E\x20"s + std::string(48'000, 'x'));
    EXPECT_EQ(Pictures::fromFile(folder.path + "trap.png"), nullptr);
    EXPECT_TRUE(hasWarning("trap.png is too large: 20000 x 20000"));
}

TEST_F(PicturesTest, RejectsFilesThatWouldTakeTooLongToDecode) {
    using namespace std::string_literals;
    writePng("good.png", kRed);
    // A complete chunk without data: a length of 0, the type and four bytes in place of the
    // checksum.
    const std::string png = *Files::read(folder.path + "good.png"), text = "\0\0\0\0iTXt----"s;
    // 8 bytes of signature, then 4 for the length, 4 for the type, 13 of data and 4 for the
    // checksum. Chunks can be inserted at this position without splitting another one.
    constexpr size_t kHeaderBytes = 33;  // the signature and the chunk with the size
    std::string texts;
    for (int i = 0; i < 1000; ++i) texts += text;
    std::string faultyChunks;
    for (int i = 0; i < 20'000; ++i) faultyChunks += "\0\0\0\0tIME----"s;
    SDL_Surface* surface = SDL_CreateRGBSurfaceWithFormat(0, 8, 8, 32, SDL_PIXELFORMAT_ARGB8888);
    IMG_SaveJPG(surface, (folder.path + "good.jpg").c_str(), 90);
    SDL_FreeSurface(surface);
    const std::string jpeg = *Files::read(folder.path + "good.jpg");
    // Starts a comment segment of 0x0BBA = 3002 bytes: 2 for the length itself and 3 for each of
    // the 1000 scan markers. The markers are thus inside a comment, and the file must be refused
    // all the same.
    std::string scans = "\xFF\xFE\x0B\xBA"s;
    for (int i = 0; i < 1000; ++i) scans += "\xFF\xDA\0"s;
    struct Case {
        const char* name;
        std::string bytes;
        bool isReadable = false;
    };
    // One extra text chunk is accepted, a thousand are not. "beyond.png" has a chunk that claims
    // 65536 bytes, more than the file holds. "drawing.jpg" starts like a JPEG but goes on as SVG,
    // and mustn't be drawn as one.
    const Case cases[] = {
        {"whole.png", png, true},
        {"cut.png", png.substr(0, kHeaderBytes + 8)},
        {"beyond.png", png.substr(0, kHeaderBytes) + "\0\1\0\0tEXt"s + png.substr(kHeaderBytes)},
        {"noted.png", png.substr(0, kHeaderBytes) + text + png.substr(kHeaderBytes), true},
        {"texts.png", png.substr(0, kHeaderBytes) + texts + png.substr(kHeaderBytes)},
        {"faults.png", png.substr(0, kHeaderBytes) + faultyChunks + png.substr(kHeaderBytes)},
        {"whole.jpg", jpeg, true},
        {"layers.jpg", jpeg.substr(0, 2) + scans + jpeg.substr(2)},
        {"drawing.jpg",
         "\xFF\xD8\xFF\xC0\0\x0B\x08\0\x08\0\x08"s +
             "<svg xmlns='http://www.w3.org/2000/svg' width='8' height='8'><rect width='8' height='8'/></svg>"},
    };
    for (const Case& c : cases) {
        Files::write(folder.path + c.name, c.bytes);
        Pictures::fromFile(folder.path + c.name);
        // Files may be decoded after fromFile has returned, so the warning is looked for only
        // after waiting.
        Atlas::waitUntilDrawn();
        EXPECT_EQ(hasWarning(c.name + " is no picture that can be read"s), !c.isReadable) << c.name;
    }
}

TEST(VectorPicture, DrawsPiecesInTheirPlaces) {
    struct Case {
        const char* piece;
        std::vector<std::tuple<int, int, uint32_t>> pixels;  // x, y up
    };
    const uint32_t kClear = 0, kHalf = 0x80800000;
    // Places are measured from the bottom left, except inside "svg", which measures from the top:
    // its rectangle at y 0 shows at 35 and not at 25. Gradients start at the top. The last two
    // digits of "#FF000080" are the opacity, so the result is the premultiplied half red.
    const Case cases[] = {
        {R"({"round": [10, 20, 20, 10], "fill": "#FF0000"})",
         {{10, 20, kRed}, {29, 29, kRed}, {9, 20, kClear}, {10, 19, kClear}, {30, 29, kClear}}},
        {R"({"round": [0, 0, 40, 40], "radius": 12, "fill": "#FF000080"})",
         {{0, 0, kClear}, {39, 39, kClear}, {20, 0, kHalf}, {20, 20, kHalf}}},
        {R"({"round": [0, 0, 40, 40], "border": "#FF0000", "width": 4})",
         {{2, 20, kRed}, {20, 37, kRed}, {20, 20, kClear}}},
        {R"({"circle": [20, 10, 10], "fill": "#FF0000"})", {{20, 1, kRed}, {20, 18, kRed}, {20, 30, kClear}}},
        {R"({"polygon": [[0, 0], [40, 0], [40, 20], [0, 20]], "fill": "#FF0000"})",
         {{20, 2, kRed}, {20, 18, kRed}, {20, 22, kClear}}},
        {R"({"line": [[0, 30], [40, 30]], "border": "#FF0000", "width": 4})", {{20, 30, kRed}, {20, 25, kClear}}},
        {R"({"svg": "<rect x='0' y='0' width='40' height='10' fill='#FF0000'/>"})", {{20, 35, kRed}, {20, 25, kClear}}},
        {R"({"round": [0, 0, 40, 40], "fill": ["#FF0000", "#FF0000 0.5", "#0000FF 0.5", "#0000FF"]})",
         {{20, 35, kRed}, {20, 5, kBlue}}},
    };
    for (double scale : {1.0, 2.0}) {
        for (const Case& c : cases) {
            std::vector<std::string> problems;
            VectorPicture picture(Json::list({Json::parse(c.piece)}), {40, 40}, scale, problems);
            Pixels drawn = picture.draw(0, picture.height(), problems);
            EXPECT_TRUE(problems.empty()) << c.piece;
            for (auto [x, y, color] : c.pixels) {
                // Takes the middle of the point and turns y round, as rows count from the top. At
                // scale 2, the point 10, 20 gives column 10.5 * 2 = 21 and row 19.5 * 2 = 39.
                int column = int((x + 0.5) * scale), row = int((40 - y - 0.5) * scale);
                EXPECT_EQ(drawn.row(row)[column], color) << c.piece << " at " << x << " " << y << " times " << scale;
            }
        }
    }
}
