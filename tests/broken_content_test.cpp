// Broken files among the content: each is told once, with its line, and the game goes on.

#include "engine/base/Log.h"
#include "engine/draw/Pictures.h"
#include "native/NativeLayer.h"
#include "src/app/Tools/Ads.h"
#include "tests/disk.h"
#include "tests/harness.h"

TEST(BrokenContent, IsToldWithItsLineAndTheGameGoesOn) {
    struct Case {
        const char *file, *content;
        int line;
    };
    const Case cases[] = {
        {"layouts/hall/hall.xml", "<layout>\n  <text>\n</layout>", 3},
        {"tables/items.json", "{\n\"1\": {\"id\": 1,\n}}", 3},
        {"tables/unwantedWords.json", "[\n\"a\" \"b\"]", 2},
        {"tables/ads.json", "", 1},
        {"pictures/odd.json", "{\"pictures\": {\n\"odd\": {\"size\": [8\n}}", 2},
    };
    OwnFolder pack;
    for (const Case& c : cases) {
        const std::string path = pack.path + c.file;
        ASSERT_TRUE(Files::makeFolder(path.substr(0, path.rfind('/'))) && Files::write(path, c.content));
    }
    PlayedGame game{{.engine = {.searchPaths = {pack.path, "res"}}}};
    std::vector<std::string> told;
    Log::setSink([&](std::string_view line) { told.emplace_back(line); });
    game.start();
    EXPECT_TRUE(game.reach("hall"));
    game.driver.wait(1);
    native().call(NativeCommand::stringFilter, "a");
    AM::getADPara({}, "AD");
    EXPECT_FALSE(Pictures::find("odd"));
    Log::setSink({});
    for (const Case& c : cases) {
        const std::string place = pack.path + c.file + ":" + std::to_string(c.line) + ": ";
        EXPECT_EQ(std::count_if(told.begin(), told.end(),
                                [&](const std::string& line) { return line.find(place) != line.npos; }),
                  1)
            << place;
    }
}
