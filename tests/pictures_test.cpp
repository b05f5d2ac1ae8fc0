// Pictures by name: where they come from, their sheets, and what happens when they are missing or malformed.

#include <gtest/gtest.h>
#include <SDL_image.h>

#include <filesystem>

#include "engine/base/Log.h"
#include "engine/draw/Pictures.h"
#include "engine/draw/Sketch.h"
#include "engine/draw/Texture.h"
#include "engine/scene/Loop.h"
#include "tests/disk.h"

namespace {
constexpr uint32_t kRed = 0xFFFF0000, kBlue = 0xFF0000FF;

class PictureFiles : public testing::Test {
protected:
    PictureFiles() {
        Files::setSearchPaths({folder.path});
        Log::reset();
        Log::setSink([this](std::string_view line) { told.emplace_back(line); });
    }
    ~PictureFiles() override {
        Pictures::reset();
        Log::setSink({});
    }
    void declare(const std::string& pictures, const std::string& sheets = "") {
        Files::write(folder.path + "pictures.json",
                     "{\"sheets\": {" + sheets + "},\n\"pictures\": {\n" + pictures + "\n}}");
        Pictures::reset();
    }
    void raster(const std::string& name, uint32_t color, int width = 8) {
        SDL_Surface* surface = SDL_CreateRGBSurfaceWithFormat(0, width, 8, 32, SDL_PIXELFORMAT_ARGB8888);
        SDL_FillRect(surface, nullptr, color);
        IMG_SavePNG(surface, (folder.path + name).c_str());
        SDL_FreeSurface(surface);
    }
    static uint32_t colorOf(const FrameRef& frame) {
        if (!frame) return 0;
        Pixels pixels = frame->texture->read(frame->area);
        return pixels.row(pixels.height / 2)[pixels.width / 2];
    }
    bool wasTold(const std::string& part) const {
        return std::any_of(told.begin(), told.end(),
                           [&](const std::string& line) { return line.find(part) != std::string::npos; });
    }

    OwnFolder folder;
    std::vector<std::string> told;
};
}  // namespace

TEST_F(PictureFiles, FindsARangeByItsNumbersAndWords) {
    declare(R"("item_{3-12}": {"size": [{n}, 8], "round": [0, 0, 20, 8], "fill": "#FF0000"},
"item_7": {"size": [9, 9], "round": [0, 0, 9, 9], "fill": "#0000FF"},
"star_{on,off}_{1-2}": {"pick": {"c": ["#FF0000", "#0000FF"]}, "round": [0, 0, 80, 80], "fill": "{c}"})");
    struct Case {
        const char* name;
        uint32_t color;
        double width;
    };
    const Case cases[] = {
        {"item_3", kRed, 3},     {"item_12.png", kRed, 12}, {"item_7", kBlue, 9},   {"item_2", 0, 0},
        {"item_13", 0, 0},       {"item_03", 0, 0},         {"item_", 0, 0},        {"item_3x", 0, 0},
        {"star_on_2", kRed, 80}, {"star_off_1", kBlue, 80}, {"star_offer_1", 0, 0}, {"star_on_3", 0, 0},
    };
    for (const Case& c : cases) {
        FrameRef frame = Pictures::find(c.name);
        EXPECT_EQ(frame != nullptr, c.color != 0) << c.name;
        EXPECT_EQ(Pictures::declared(c.name), c.color != 0) << c.name;
        EXPECT_EQ(colorOf(frame), c.color) << c.name;
        EXPECT_EQ(frame ? frame->size.width : 0, c.width) << c.name;
    }
}

TEST_F(PictureFiles, ARasterFileWinsAlsoWhenItComesLater) {
    declare(R"("badge": {"round": [0, 0, 80, 80], "fill": "#0000FF"})");
    EXPECT_EQ(colorOf(Pictures::find("badge.png")), kBlue);
    OwnFolder pack;
    Files::setWritablePath(folder.path);
    raster("../" + std::filesystem::path(pack.path).parent_path().filename().string() + "/badge.png", kRed);
    Files::addSearchPath(pack.path, true);
    EXPECT_EQ(colorOf(Pictures::find("badge.png")), kRed);
    EXPECT_EQ(colorOf(Pictures::find("badge")), kRed);
}

TEST_F(PictureFiles, AFrameCountsAsLoadedWhileOneOfItsSheetsIs) {
    declare(R"("prop_{1-9}": {"round": [0, 0, 80, 80], "fill": "#FF0000"},
"free": {"round": [0, 0, 80, 80], "fill": "#FF0000"})",
            R"("common/prop": ["prop_*"], "shop/few": ["prop_1"])");
    EXPECT_TRUE(Pictures::frameLoaded("free"));
    EXPECT_FALSE(Pictures::frameLoaded("prop_1.png"));
    Pictures::loadSheet("common/prop.plist");
    EXPECT_TRUE(Pictures::frameLoaded("prop_1.png"));
    EXPECT_FALSE(Pictures::frameLoaded("prop_10.png"));  // matches the sheet, but nobody declared it
    Pictures::loadSheet("shop/few");
    Pictures::unloadSheet("common/prop");
    EXPECT_TRUE(Pictures::frameLoaded("prop_1.png"));
    EXPECT_FALSE(Pictures::frameLoaded("prop_2.png"));
    for (const char* name : {"common/prop", "common/prop.png", "common/prop.plist", "free.atlas", "free.skel"}) {
        EXPECT_TRUE(Pictures::declared(name)) << name;
    }
}

TEST_F(PictureFiles, ASheetStaysWhileALayoutHoldsIt) {
    declare("", R"("common/prop": ["prop_*"])");
    const std::string sheet = "common/prop";
    Pictures::unloadSheet(sheet);  // never loaded: harmless
    Pictures::holdSheet(sheet, +1);
    Pictures::holdSheet(sheet, +1);
    EXPECT_TRUE(Pictures::sheetLoaded(sheet));
    Pictures::unloadSheet(sheet + ".plist");
    Pictures::holdSheet(sheet, -1);
    EXPECT_TRUE(Pictures::sheetLoaded(sheet));
    Pictures::holdSheet(sheet, -1);
    EXPECT_FALSE(Pictures::sheetLoaded(sheet));
    // Asked for again before the last holder went: it stays.
    Pictures::holdSheet(sheet, +1);
    Pictures::unloadSheet(sheet);
    Pictures::loadSheet(sheet);
    Pictures::holdSheet(sheet, -1);
    EXPECT_TRUE(Pictures::sheetLoaded(sheet));
    Pictures::unloadSheet(sheet);
    EXPECT_FALSE(Pictures::sheetLoaded(sheet));
}

TEST_F(PictureFiles, WhoHoldsAFrameKeepsItsPicture) {
    declare(
        R"("prop_1": {"round": [0, 0, 80, 80], "fill": "#FF0000"}, "x{1-50}": {"round": [0, 0, 80, 80], "fill": "#0000FF"})",
        R"("s": ["prop_*"])");
    Pictures::loadSheet("s");
    FrameRef held = Pictures::find("prop_1");
    std::weak_ptr<const Frame> unheld = Pictures::find("x1");
    Pictures::unloadSheet("s");
    Pictures::drop("prop_1");
    Pictures::dropUnused();
    EXPECT_TRUE(unheld.expired());
    for (int i = 1; i <= 50; ++i) Pictures::find("x" + std::to_string(i));
    EXPECT_EQ(colorOf(held), kRed);
}

TEST_F(PictureFiles, OneMalformedPictureIsNamedAndLeavesTheOthersAlone) {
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
    };
    for (const Case& c : cases) {
        told.clear();
        Log::reset();
        declare(std::string(c.broken) + "\n\"good\": {\"round\": [0, 0, 80, 80], \"fill\": \"#0000FF\"}");
        Pictures::find("bad");
        Pictures::find("bad");
        EXPECT_EQ(colorOf(Pictures::find("good")), kBlue) << c.broken;
        EXPECT_TRUE(wasTold(c.message)) << c.broken << (told.empty() ? "" : told[0]);
    }
    declare("");
    Files::write(folder.path + "pictures.json", "garbage");
    Pictures::reset();
    EXPECT_EQ(Pictures::find("good"), nullptr);
}

TEST_F(PictureFiles, AMissingPictureIsToldOnceAndStillAnswered) {
    declare("");
    EXPECT_EQ(Pictures::find("nowhere.png"), nullptr);
    EXPECT_EQ(Pictures::find("nowhere.png"), nullptr);
    EXPECT_EQ(std::count_if(told.begin(), told.end(), [](const std::string& l) { return l.find("nowhere") != l.npos; }),
              1);
    EXPECT_EQ(Pictures::find(""), nullptr);
    int answers = 0;
    Pictures::loadLater("nowhere.png", [&](FrameRef frame) {
        EXPECT_EQ(frame, nullptr);
        ++answers;
    });
    EXPECT_EQ(answers, 0);
    Loop::tick();
    EXPECT_EQ(answers, 1);
    Files::write(folder.path + "broken.png", "no picture");
    EXPECT_EQ(Pictures::fromFile(folder.path + "broken.png"), nullptr);
    EXPECT_EQ(Pictures::fromFile(folder.path + "absent.png"), nullptr);
}

TEST_F(PictureFiles, AMaskTakesThePicturesColourAndItsOwnShape) {
    declare(R"("mask": {"size": [40, 40], "circle": [20, 20, 20], "fill": "#000000"})");
    raster("face.png", kRed);
    FrameRef face = Pictures::find("face.png"), mask = Pictures::find("mask");
    FrameRef cut = Pictures::masked(face, mask);
    Pixels pixels = cut->texture->read(cut->area);
    EXPECT_EQ(pixels.row(20)[20], kRed);
    EXPECT_EQ(pixels.row(0)[0], 0u);
    EXPECT_EQ(cut->size, mask->size);
    EXPECT_EQ(Pictures::masked(face, mask), cut);
    EXPECT_EQ(Pictures::masked(nullptr, mask), nullptr);
    EXPECT_EQ(Pictures::masked(face, nullptr), face);
}

TEST_F(PictureFiles, ReadsAFileAfreshWhenAsked) {
    raster("cover.png", kRed);
    EXPECT_EQ(colorOf(Pictures::fromFile(folder.path + "cover.png")), kRed);
    raster("cover.png", kBlue);
    EXPECT_EQ(colorOf(Pictures::fromFile(folder.path + "cover.png")), kRed);
    EXPECT_EQ(colorOf(Pictures::fromFile(folder.path + "cover.png", true)), kBlue);
}

TEST_F(PictureFiles, AVeryLargeFileIsShownWithFewerPixels) {
    raster("long.png", kRed, 10000);
    FrameRef frame = Pictures::find("long.png");
    EXPECT_EQ(frame->size, (Size{10000, 8}));
    EXPECT_LE(frame->texture->width(), 4096);
    EXPECT_EQ(colorOf(frame), kRed);
}

TEST(Sketch, DrawsItsPiecesWhereTheyAreSaidToBe) {
    struct Case {
        const char* piece;
        std::vector<std::tuple<int, int, uint32_t>> pixels;  // x, y up
    };
    const uint32_t kClear = 0, kHalf = 0x80800000;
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
            Pixels drawn = sketch(Json::list({Json::parse(c.piece)}), {40, 40}, scale, problems);
            EXPECT_TRUE(problems.empty()) << c.piece;
            for (auto [x, y, color] : c.pixels) {
                int column = int((x + 0.5) * scale), row = int((40 - y - 0.5) * scale);
                EXPECT_EQ(drawn.row(row)[column], color) << c.piece << " at " << x << " " << y << " times " << scale;
            }
        }
    }
}
