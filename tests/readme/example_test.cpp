// Tests the README: its example of a screen works, and the programs have the options that it names.
#include <httplib.h>
#include <unistd.h>

#include <csignal>
#include <cstdio>
#include <fstream>
#include <iterator>
#include <regex>

#include "tests/disk.h"
#include "tests/harness.h"

namespace {
// Follows the README as a reader would: it builds the example screen from the shown snippets and
// plays it, compares the options in the commands with the help of the programs, and starts the
// server without naming a pack folder. Paths such as README.md and res are relative, so the tests
// depend on the working directory. SHOWN and PROGRAMS are string macros that the build has to
// define.
std::string textOf(const std::string& file) {
    std::ifstream in(file);
    return {std::istreambuf_iterator<char>(in), {}};
}

TEST(Readme, ExampleScreenWorks) {
    WritableTempFolder pack;
    for (const char* folder : {"layouts/sign", "tables"}) ASSERT_TRUE(Files::makeFolder(pack.path + folder));
    Files::write(pack.path + "layouts/sign/gift.xml", textOf(SHOWN "gift.xml"));
    std::string links = textOf("res/tables/links.json");
    // Inserts the snippet right after the brace that opens "links", ahead of the existing entries.
    // The snippet therefore needs its own comma at the end.
    Files::write(pack.path + "tables/links.json",
                 links.insert(links.find('{', links.find("links")) + 1, textOf(SHOWN "links.json")));

    PlayedGame game{{.engine = {.searchPaths = {pack.path, "res"}}}};
    game.start();
    game.playAll({"open GiftPanel", "expect text GiftPanel 每日礼包", "tap btn_get", "wait 1",
                  "expect text rewardPanel3 x500*", "expect sums", "tap rewardPanel3/sureBtn", "open GiftPanel",
                  "tap btn_get", "expect text TipPanel 今天已经领过啦"});
}

std::string helpOf(const std::string& program) {
    std::string help;
    FILE* out = popen((PROGRAMS + program + " --help 2>&1").c_str(), "r");
    for (char line[256]; out && fgets(line, sizeof line, out);) help += line;
    if (out) pclose(out);
    return help;
}

TEST(Readme, CommandsHaveValidOptions) {
    // Matches lines indented by four spaces, with or without "$ ". Group 1 is the program and
    // group 2 the rest of the line, where the options are searched.
    const std::regex command("\n    (?:\\$ )?(\\./run|build/snake-server)([^\n]*)"), option("--[a-z-]+");
    for (const char* file : {"README.md", "README.zh.md"}) {
        const std::string text = textOf(file);
        int commands = 0;
        for (std::sregex_iterator one(text.begin(), text.end(), command), end; one != end; ++one, ++commands) {
            const std::string help = helpOf((*one)[1] == "./run" ? "snake" : "snake-server"), rest = (*one)[2];
            // The spaces around the option make sure that it is a whole word in the help: "--port"
            // isn't found in "--ports".
            for (std::sregex_iterator word(rest.begin(), rest.end(), option); word != end; ++word)
                EXPECT_NE(help.find("  " + word->str() + " "), help.npos) << file << ": " << one->str();
        }
        // Without this, a README whose commands no longer match the pattern would pass unchecked.
        EXPECT_GE(commands, 4) << file;
    }
}

// The README starts the server without a pack folder, so the server must find its files by itself.
TEST(Readme, ServerFindsItsResourcePacks) {
    WritableTempFolder folder;
    // Derived from the process id so that parallel runs rarely collide: 12345 gives 20000 + 4 *
    // 345 = 21380. The highest is 31996.
    const int port = 20000 + 4 * (getpid() % 3000);
    // The shell prints its process id, and exec keeps that id for the server. So the number read
    // below can stop the server.
    const std::string start = "echo $$; exec " PROGRAMS "snake-server --port " + std::to_string(port) + " --accounts " +
                              folder.path + "server.db";
    FILE* out = popen(start.c_str(), "r");
    ASSERT_TRUE(out);
    int server = 0;
    char line[256];
    ASSERT_EQ(fscanf(out, "%d\n", &server), 1);
    ASSERT_TRUE(fgets(line, sizeof line, out));  // waits until the server has printed its address
    for (const char* file : {"/packs/carnival/cover.png", "/packs/games/index.html"}) {
        const auto answer = httplib::Client("127.0.0.1", port).Get(file);
        EXPECT_EQ(answer ? answer->status : 0, 200) << file;
    }
    // Must come before pclose, which waits until the process has ended.
    kill(server, SIGTERM);
    pclose(out);
}
}  // namespace
