// Tests the start of the game up to the login: it downloads, unpacks and uses resource packs.

#include <gmock/gmock.h>
#include <zip.h>

#include <filesystem>
#include <fstream>

#include "engine/io/Files.h"
#include "engine/io/Storage.h"
#include "engine/widgets/Widgets.h"
#include "native/NativeLayer.h"
#include "src/base/settings/Setting.h"
#include "src/features/start/MainConfig.h"
#include "tests/harness.h"

namespace {
namespace fs = std::filesystem;

void writeZip(const std::string& file, const std::string& name, const std::string& content) {
    zip_t* archive = zip_open(file.c_str(), ZIP_CREATE | ZIP_TRUNCATE, nullptr);
    // The source does not copy the content. libzip reads it in zip_close, so the string must live
    // until then.
    zip_file_add(archive, name.c_str(), zip_source_buffer(archive, content.data(), content.size(), 0), 0);
    ASSERT_EQ(zip_close(archive), 0);
}

// A server with resource packs. The login screen in each pack shows the pack's number.
class Welcome : public testing::Test {
protected:
    Welcome() {
        // mkdtemp replaces the six X in place and therefore needs a writable array, not a string
        // literal.
        char name[] = "/tmp/snake-packs-XXXXXX";
        folder = mkdtemp(name);
        fs::create_directories(folder + "/packs/gamezip");
        // The temporary folder stands before the game's own resources, so the server's packs are
        // looked for there first.
        options.engine.searchPaths = {folder, "res"};
    }
    ~Welcome() override { fs::remove_all(folder); }

    std::string packFile(const std::string& file) const { return folder + "/packs/gamezip/203_android_online" + file; }
    void addPacks(int count) const {
        for (int i = 1; i <= count; ++i) {
            std::string number = std::to_string(i);
            writeZip(packFile("_" + number + ".zip"), "layouts/login/login.xml",
                     "<layout size='1334 750'><text name='pack'>" + number + "</text></layout>");
        }
    }
    // This is the address under which the server offers the file that packFile puts on the disk.
    // The two must keep the same ending.
    static std::string packAddress(const std::string& file) { return "/packs/gamezip/203_android_online" + file; }
    static std::string downloadedPacks(PlayedGame& game) {  // the numbers of the requested zips
        std::string numbers;
        for (const std::string& line : game.app.sent()) {
            // The underscore after "online" leaves out the ini file. The character before ".zip"
            // is the pack's number, so "online_2.zip" adds "2"; this works for numbers of one
            // digit.
            size_t position = line.find("\"identifier\":\"203_android_online_");
            if (position != line.npos) numbers += line[line.find(".zip", position) - 1];
        }
        return numbers;
    }

    std::string folder;
    AppOptions options;
};

TEST_F(Welcome, InstallsMissingPacksInOrder) {
    addPacks(3);
    PlayedGame game(options);
    // With pack 1 installed and 3 the newest, two downloads remain. The counter therefore runs
    // from 1/2 to 2/2, and the requested packs read "23".
    Storage::setInteger("gamezip_203_online", 1);
    game.start();
    ASSERT_TRUE(game.driver.waitUntil([&] { return game.driver.text("tip2") == "1/2"; }));
    // Passes in a progress message as the native side would send it, to see that the text and the
    // bar take the same percentage.
    MainConfig::onNativePack(NativeCommand::downloadFileInfo, R"({"status": 2, "percent": 57})");
    EXPECT_EQ(game.driver.text("tip3"), "57%");
    EXPECT_EQ(dynamic_cast<Bar&>(*game.driver.node("load2")).percent(), 57);
    ASSERT_TRUE(game.driver.waitUntil([&] { return game.driver.text("tip2") == "2/2"; }));
    ASSERT_TRUE(game.reach("login"));
    // The login screen must come from the last pack, which replaces the layout of those before it.
    EXPECT_EQ(game.driver.text("pack"), "3");
    EXPECT_EQ(downloadedPacks(game), "23");
    EXPECT_EQ(MainConfig::getNumber(), 3);
}

TEST_F(Welcome, ContinuesWithoutANewerPack) {
    addPacks(1);
    // Pack 1 equals the server's newest and 5 is above it. In both cases nothing is downloaded and
    // the installed number stays.
    for (int installed : {1, 5}) {
        PlayedGame game(options);
        Storage::setInteger("gamezip_203_online", installed);
        game.start();
        ASSERT_TRUE(game.reach("login"));
        EXPECT_EQ(downloadedPacks(game), "");
        EXPECT_EQ(MainConfig::getNumber(), installed);
    }
}

TEST_F(Welcome, RetriesAFailedDownload) {
    addPacks(1);
    const Json noVersion{{"version", "soon"}};
    // The ini file and the zip each fail in two ways: the request breaks, or it succeeds with
    // useless content. Three faults leave the fourth attempt to succeed.
    const std::pair<std::string, ServerScript> faults[] = {
        {packAddress(".ini"), {.action = ServerScript::Action::fail, .times = 3}},
        {packAddress(".ini"), {.action = ServerScript::Action::reply, .body = noVersion, .times = 3}},
        {packAddress("_1.zip"), {.action = ServerScript::Action::fail, .times = 3}},
        {packAddress("_1.zip"), {.action = ServerScript::Action::reply, .body = "no zip", .times = 3}},
    };
    for (const auto& [file, fault] : faults) {
        SCOPED_TRACE(file);
        PlayedGame game(options);
        game.app.script(file, fault);
        game.start();
        // Attempts follow at 0, 1, 3 and 7 seconds. At 6.5 the fourth has not begun, and 2 seconds
        // later it must have led to the login.
        EXPECT_FALSE(game.reach("login", 6.5));  // the game waits 1, 2 and 4 seconds between attempts
        EXPECT_TRUE(game.reach("login", 2));
        EXPECT_EQ(MainConfig::getNumber(), 1);
    }
}

TEST_F(Welcome, ShowsAToastFromTheThirdFailureOn) {
    addPacks(2);
    for (const std::string& file : {packAddress(".ini"), packAddress("_1.zip")}) {
        SCOPED_TRACE(file);
        PlayedGame game(options);
        // Four failures use up the attempts at 0, 1, 3 and 7 seconds, so the one at 15 succeeds.
        game.app.script(file, {.action = ServerScript::Action::fail, .times = 4});
        // The slow second pack keeps 2/2 on the screen long enough to see that the toast has gone.
        game.app.script(packAddress("_2.zip"), {.action = ServerScript::Action::delay, .seconds = 5, .times = 1});
        game.start();
        const auto toast = [&] { return game.driver.text("TipPanel"); };
        game.driver.wait(2.5);  // attempts follow at 0, 1, 3, 7 and 15 seconds
        EXPECT_EQ(toast(), "");
        // The toast is checked at 4, 6.5, 8 and 14 seconds. It appears with the third failure, at
        // 3 seconds, and must stay through the fourth until an attempt succeeds.
        for (double seconds : {1.5, 2.5, 1.5, 6.0}) {
            game.driver.wait(seconds);
            EXPECT_EQ(toast(), "连不上服务器，正在重试");
        }
        ASSERT_TRUE(game.driver.waitUntil([&] { return game.driver.text("tip2") == "2/2"; }));
        EXPECT_EQ(toast(), "");
        EXPECT_TRUE(game.reach("login"));
    }
}

TEST_F(Welcome, NamesAnAddressThatThePlayerHasEntered) {
    PlayedGame game(options);
    game.app.script(packAddress(".ini"), {.action = ServerScript::Action::fail, .times = 9});
    game.start();
    SET::host = "http://192.168.1.5:9700";
    game.driver.wait(5);
    EXPECT_EQ(game.driver.text("TipPanel"), "连不上服务器 192.168.1.5:9700，正在重试");
}

TEST_F(Welcome, DoesNotBlameTheServerForAFullDisk) {
    addPacks(1);
    for (const std::string file : {".ini", "_1.zip"}) {
        SCOPED_TRACE(file);
        PlayedGame game(options);
        // A folder with the file's name keeps the file from being written.
        ASSERT_TRUE(Files::makeFolder(Files::writablePath() + "gamezip_203_online/203_android_online" + file));
        game.start();
        game.driver.wait(10);
        // Three failures would bring up the toast if the server were the cause. Here the download
        // can't be stored, so the toast must stay away although attempts continue.
        EXPECT_GE(MainConfig::dlVer.failures, 3);
        EXPECT_EQ(game.driver.text("TipPanel"), "");
    }
}

TEST_F(Welcome, AsksAgainIfThePhoneDoesNotAnswer) {
    PlayedGame game(options);
    // The first question to the phone gets no answer, so the login is reached only if the game
    // repeats it.
    game.app.script("checkIsRelease", {.action = ServerScript::Action::drop, .times = 1});
    game.start();
    EXPECT_TRUE(game.reach("login"));
}

TEST_F(Welcome, UsesThePacksOfItsPlatformAndEnvironment) {
    addPacks(1);
    options.platform = Platform::ios;
    PlayedGame ios(options);
    // A phone that is not a release build selects the test packs. The server has none for this
    // platform, and the game must still reach the login.
    ios.app.phone().options().release = false;
    ios.start();
    ASSERT_TRUE(ios.reach("login"));
    EXPECT_EQ(MainConfig::getIniName(), "203_ios_test.ini");
    EXPECT_EQ(downloadedPacks(ios), "");
}

TEST_F(Welcome, DownloadsNothingOnTheDesktop) {
    addPacks(1);
    options.platform = Platform::windows;
    PlayedGame game(options);
    game.start();
    // A tenth of a second is enough because no pack is asked for. The writable folders must be
    // made all the same.
    EXPECT_TRUE(game.reach("login", 0.1));
    EXPECT_EQ(downloadedPacks(game), "");
    for (const char* name : {"head", "photo", "logs", "chat", "resource"})
        EXPECT_TRUE(Files::isFolder(Files::writablePath() + name)) << name;
}
}  // namespace
