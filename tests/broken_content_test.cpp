// Tests that the game reports broken content files and malformed replies, and continues.

#include <filesystem>
#include <functional>
#include <regex>
#include <set>

#include "engine/base/Guard.h"
#include "engine/base/Log.h"
#include "engine/draw/Pictures.h"
#include "engine/io/Http.h"
#include "engine/scene/Loop.h"
#include "native/NativeLayer.h"
#include "src/base/hub/TagMg.h"
#include "src/features/shop/Catalogues.h"
#include "src/features/shop/Shop.h"
#include "src/features/shop/Treasure.h"
#include "src/features/shop/Vip.h"
#include "src/parts/requests/Requests.h"
#include "src/parts/windows/Panels.h"
#include "src/screens/hall/HallPanel.h"
#include "tests/disk.h"
#include "tests/logged_in.h"

namespace fs = std::filesystem;

// The broken pack comes before "res" in the search paths, so its files are found first. For each
// of them the log must name the place once, and the game must still reach the hall.
TEST(BrokenContent, ReportsBrokenFilesAndContinues) {
    struct Case {
        const char *file, *content;
        int line;
    };
    const Case cases[] = {
        {"layouts/hall/hall.xml", "<layout>\n  <text>\n</layout>", 3},
        {"tables/items.json", "{\n\"1\": {\"id\": 1,\n}}", 3},
        {"tables/unwantedWords.json", "[\n\"a\" \"b\"]", 2},
        {"tables/ads.json", "", 1},
        {"pictures/kit.svg", "<svg>\n<g id='a'>\n</svg>", 3},
        {"pictures/odd.json", "{\"pictures\": {\n\"odd\": {\"size\": [8\n}}", 2},
    };
    WritableTempFolder pack;
    for (const Case& c : cases) {
        // The parts are joined without a separator, so pack.path has to end with one.
        const std::string path = pack.path + c.file;
        ASSERT_TRUE(Files::makeFolder(path.substr(0, path.rfind('/'))) && Files::write(path, c.content));
    }
    PlayedGame game{{.engine = {.searchPaths = {pack.path, "res"}}}};
    std::vector<std::string> logLines;
    // The sink refers to the local logLines. Until it is replaced below, nothing may leave the
    // test early, which is why the checks in between are EXPECT and not ASSERT.
    Log::setSink([&](std::string_view line) { logLines.emplace_back(line); });
    game.start();
    EXPECT_TRUE(game.reach("hall"));
    game.driver.wait(1);
    native().call(NativeCommand::stringFilter, "a");
    EXPECT_FALSE(Pictures::find("odd"));
    // The game uses its own files instead.
    EXPECT_TRUE(Pictures::isDeclared("kit/asleep"));
    // The broken table has a single entry, so more than 10 can only come from the game's own file.
    EXPECT_GT(Files::readJson("tables/items.json").size(), 10u);
    EXPECT_TRUE(MainScene::root()->find("funcUp"));
    Log::setSink({});
    for (const Case& c : cases) {
        const std::string place = pack.path + c.file + ":" + std::to_string(c.line) + ": ";
        EXPECT_EQ(std::count_if(logLines.begin(), logLines.end(),
                                [&](const std::string& line) { return line.find(place) != line.npos; }),
                  1)
            << place;
    }
}

// Here "res" is not among the search paths, so there is nothing to fall back on. The test doesn't
// ask for the hall, only that there are still nodes after 20 seconds.
TEST(BrokenContent, StartsWithoutTables) {
    WritableTempFolder empty;
    PlayedGame game{{.engine = {.searchPaths = {empty.path}}}};
    game.start();
    game.driver.wait(20);
    EXPECT_FALSE(game.driver.tree("").empty());
}

namespace {
// Writes a resource pack with all layouts into `folder`, each changed by `damage`.
void writeLayouts(const std::string& folder, const std::function<std::string(const std::string& layout)>& damage) {
    const fs::path resources = fs::absolute("res");
    std::set<fs::path> files;  // in the same order on every computer
    for (const auto& entry : fs::recursive_directory_iterator(resources / "layouts"))
        if (entry.is_regular_file()) files.insert(entry.path());
    for (const fs::path& file : files) {
        // The path relative to "res" still begins with "layouts/", so the copy takes the place of
        // the original when the pack is searched first.
        const fs::path copy = folder / fs::relative(file, resources);
        // A failed ASSERT leaves only this function. The test that called it goes on with the
        // layouts written so far.
        ASSERT_TRUE(Files::makeFolder(copy.parent_path()) &&
                    Files::write(copy, damage(Files::read(file.string()).value())));
    }
}

// Opens each window by its name, gives it a second to load and closes it with the back key, then
// visits four scenes. The replies of play() are not checked: with damaged layouts a window may
// refuse to open, as long as the game survives it.
void openAllScreens(PlayedGame& game) {
    for (const std::string& screen : Panels::names()) {
        game.play("open " + screen);
        game.driver.wait(1);
        game.play("key back");
    }
    for (const auto state : {MainScene::login, MainScene::hall, MainScene::skip, MainScene::fight}) {
        MainScene::gotoScene(state);
        game.driver.wait(2);
    }
}
}  // namespace

// A resource pack may contain layouts that can be read, but lack nodes that the screens use.
TEST(BrokenContent, SurvivesLayoutsWithoutNodes) {
    WritableTempFolder pack;
    // Each layout stays valid XML but is empty, so a search for a node by name finds nothing.
    // Tables and pictures still come from "res".
    writeLayouts(pack.path, [](const std::string&) { return "<layout size=\"1334 750\"/>"; });
    PlayedGame game{{.engine = {.searchPaths = {pack.path, "res"}}}};
    game.start();
    game.driver.wait(20);
    // The damaged login must not hold the game up: it has to get to the hall by itself.
    EXPECT_EQ(game.app.state(), "hall");
    openAllScreens(game);
    EXPECT_FALSE(game.driver.tree("").empty());
}

// If only a few names are missing, the screens get further than without any node.
TEST(BrokenContent, SurvivesLayoutsWithoutSomeNames) {
    // Each 17th name is dropped, counted through all layouts and not anew in each. Starting at 0
    // this takes the 17th, 34th and so on, starting at 8 the 9th, 26th and so on, so the two
    // passes damage different nodes.
    constexpr int kEvery = 17;
    for (const int first : {0, 8}) {  // each takes some time
        SCOPED_TRACE(first);
        int number = first;
        // Captures number by reference, so the count goes on from file to file even though
        // writeLayouts gets a copy of this function.
        auto dropNames = [&](const std::string& layout) {
            // The space at the start keeps attributes out that merely end in "name". It is removed
            // together with the attribute, so the tag stays well formed.
            static const std::regex name(" name=\"[^\"]*\"");
            std::string damaged;
            auto rest = layout.begin();
            // Copies the text between the matches unchanged, and each match too unless its number
            // is a multiple of kEvery. rest always points behind the last match.
            for (std::sregex_iterator found(layout.begin(), layout.end(), name), end; found != end; ++found) {
                damaged.append(rest, (*found)[0].first);
                if (++number % kEvery != 0) damaged += found->str();
                rest = (*found)[0].second;
            }
            // Adds what follows the last match. A layout without names comes back whole.
            return damaged.append(rest, layout.end());
        };
        WritableTempFolder pack;
        writeLayouts(pack.path, dropNames);
        PlayedGame game{{.engine = {.searchPaths = {pack.path, "res"}}}};
        game.start();
        ASSERT_TRUE(game.reach("hall"));
        openAllScreens(game);
        EXPECT_FALSE(game.driver.tree("").empty());
    }
}

// The nodes that these layouts lack are passed to functions, or the screens keep them.
TEST(BrokenContent, SurvivesScreensWithoutOneName) {
    // Names the layout, the one node name to remove from it, and the lines to play that make the
    // screen use that node.
    struct Case {
        std::string layout, name;
        std::initializer_list<const char*> lines;
    };
    const Case cases[] = {
        {"rank/csb/rank", "boards", {"open RankPanel"}},
        {"manghe/manghePanel", "Image_icon", {"open ManghePanel", "wait 1", "tap ButtonBuy1"}},
        {"totalLenWJ/tier", "icon", {"open LenRewardPanel"}},
        {"userinfo/homePage/modifyTitle", "slot_8", {"open ModifyTitle", "wait 1", "tap tab_2", "wait 1", "tap tab_1"}},
        {"actCenter/timeActivity", "list", {"open ActCenterPanel"}},
    };
    for (const Case& c : cases) {
        SCOPED_TRACE(c.layout);
        const std::string file = "layouts/" + c.layout + ".xml", name = " name=\"" + c.name + "\"";
        std::string layout = Files::read("res/" + file).value();
        // If the layout no longer has this name, the test must fail here. Otherwise it would go on
        // with an undamaged file and prove nothing.
        ASSERT_NE(layout.find(name), layout.npos);
        // Removes only the first occurrence of the attribute. The node itself stays, but can't be
        // found by its name.
        layout.erase(layout.find(name), name.size());
        WritableTempFolder pack;
        ASSERT_TRUE(Files::makeFolder(fs::path(pack.path + file).parent_path()) &&
                    Files::write(pack.path + file, layout));
        PlayedGame game{{.engine = {.searchPaths = {pack.path, "res"}}}};
        game.start();
        ASSERT_TRUE(game.reach("hall"));
        game.driver.wait(1);
        PD::user.isVip = true;
        game.playAll(c.lines);
        game.driver.wait(2);
        Events::dispatch(TM::CLAIM_REFUSED);  // the open windows load their data again
        game.driver.wait(2);
        EXPECT_FALSE(game.driver.tree("").empty());
    }
}

// The status is 200 each time, so the request counts as delivered and only the body is bad: empty,
// no JSON, cut off, of the wrong type, or without usable data.
TEST(BrokenContent, SurvivesMalformedReplies) {
    const char* answers[] = {"",
                             "<html>502 Bad Gateway</html>",
                             "{\"code\": 0, \"data\": ",
                             "null",
                             "[]",
                             "{\"code\": 0}",
                             "{\"code\": 0, \"data\": false}"};
    for (const char* answer : answers) {
        PlayedGame game;
        // The counter may already hold failures from earlier, so only the difference counts.
        const int before = failureCount();
        int requests = 0;
        Http::setRoute([&](const HttpRequest&, const std::function<void(HttpReply)>& done) {
            ++requests;
            // Answers later and not within the call, as a network would. done is copied because
            // the reference may not outlive the call.
            Loop::postAfter(0.1, [done, answer] { done({.status = 200, .body = answer}); });
            return true;
        });
        game.start();
        game.driver.wait(20);
        // Without this check the test would also pass if the game never asked for anything.
        EXPECT_GT(requests, 0) << answer;
        EXPECT_EQ(failureCount(), before) << answer;
        EXPECT_FALSE(game.driver.tree("").empty()) << answer;
    }
}

// The game changes the data that it loads here. A list in place of an object must not stop it.
struct MalformedData : LoggedIn {
    // Set after the LoggedIn base is constructed, so failures from before that don't count against
    // the test.
    const int failuresBefore = failureCount();
    // data is pasted into the reply as it is, so it has to be JSON text itself.
    void reply(const std::string& link, const std::string& data) {
        EXPECT_EQ(play("reply " + link + " {\"code\":0,\"data\":" + data + "}"), "");
    }
};

// Each loader must call back exactly once whatever the data is like, or its caller would wait
// forever or go on twice.
TEST_F(MalformedData, IsIgnoredByLoaders) {
    int loaded = 0;
    const auto count = [&loaded] { ++loaded; };
    const std::pair<const char*, std::function<void()>> loaders[] = {
        {"headBoxList", [&] { AM::getHeadBoxList(count); }},
        {"head_portrait_list", [&] { AM::getHeadList(count); }},
        {"skinThemeList", [&] { AM::getSkinThemeList(count); }},
        {"treasure_index", [&] { AM::getTreasureData(count); }},
        {"skin_lottery_index", [&] { AM::getLimitedSkinLotteryData([&](bool, const Json&) { count(); }); }}};
    // First a list in place of the whole object, then an object with a wrong entry beside a good
    // one, at two depths. The order matters: the checks at the end look at what the second reply
    // left behind.
    for (const char* data : {"[1,2]", R"({"list":[[1],{"id":5,"skinLab":[[1],{"id":6}]}]})"}) {
        for (const auto& [link, load] : loaders) {
            loaded = 0;
            reply(link, data);
            load();
            driver.wait(1);
            EXPECT_EQ(loaded, 1) << link << " " << data;
        }
    }
    EXPECT_EQ(failureCount(), failuresBefore);
    // Of [1] and {"id":5} only the object is kept, hence a size of 1.
    EXPECT_EQ(PD::headBoxData.size(), 1u);
    EXPECT_EQ(PD::headListData["list"].size(), 1u);
    // The inner list is filtered like the outer one: [1] is gone, and the entry with id 6 has
    // moved to the front.
    EXPECT_EQ(PD::skinThemeData["list"][0]["skinLab"][0]["id"], 6);
}

// The refresh brings lists where the game expects something else. Neither the refresh itself nor
// the setter and the window that come after it may add a failure.
TEST_F(MalformedData, OfTheHallDoesNotStopOtherScreens) {
    reply("refresh_hall", R"({"carnivalSeasonTips":[1],"vvip":[1]})");
    HallPanel::current()->refushHall();
    driver.wait(1);
    PD::setVIPRedPacketConfig(1);
    EXPECT_EQ(play("open PassPortPanel"), "");
    driver.wait(1);
    EXPECT_EQ(failureCount(), failuresBefore);
}
