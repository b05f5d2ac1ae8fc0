// From the start of the program to the login: resource packs are fetched, unpacked and used.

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

void zip(const std::string& file, const std::string& name, const std::string& content) {
    zip_t* archive = zip_open(file.c_str(), ZIP_CREATE | ZIP_TRUNCATE, nullptr);
    zip_file_add(archive, name.c_str(), zip_source_buffer(archive, content.data(), content.size(), 0), 0);
    ASSERT_EQ(zip_close(archive), 0);
}

// A server that offers packs. Each brings a login screen that names it.
class Welcome : public testing::Test {
protected:
    Welcome() {
        char name[] = "/tmp/snake-packs-XXXXXX";
        folder = mkdtemp(name);
        fs::create_directories(folder + "/packs/gamezip");
        options.engine.searchPaths = {folder, "res"};
    }
    ~Welcome() override { fs::remove_all(folder); }

    std::string offered(const std::string& file) const { return folder + "/packs/gamezip/203_android_online" + file; }
    void offer(int count) const {
        for (int i = 1; i <= count; ++i) {
            std::string number = std::to_string(i);
            zip(offered("_" + number + ".zip"), "layouts/login/login.xml",
                "<layout size='1334 750'><text name='pack'>" + number + "</text></layout>");
        }
    }
    static std::string path(const std::string& file) { return "/packs/gamezip/203_android_online" + file; }
    static std::string fetched(PlayedGame& game) {  // the numbers of the zips that were asked for
        std::string numbers;
        for (const std::string& line : game.house.sent()) {
            size_t at = line.find("\"identifier\":\"203_android_online_");
            if (at != line.npos) numbers += line[line.find(".zip", at) - 1];
        }
        return numbers;
    }

    std::string folder;
    AppOptions options;
};

TEST_F(Welcome, MissingPacksAreFetchedInOrderAndUsedByTheLogin) {
    offer(3);
    PlayedGame game(options);
    Storage::setInteger("gamezip_203_online", 1);
    game.start();
    ASSERT_TRUE(game.driver.waitUntil([&] { return game.driver.text("tip2") == "1/2"; }));
    MainConfig::onNativePack(NativeCommand::downloadFileInfo, R"({"status": 2, "percent": 57})");
    EXPECT_EQ(game.driver.text("tip3"), "57%");
    EXPECT_EQ(dynamic_cast<Bar&>(*game.driver.node("load2")).percent(), 57);
    ASSERT_TRUE(game.driver.waitUntil([&] { return game.driver.text("tip2") == "2/2"; }));
    ASSERT_TRUE(game.reach("login"));
    EXPECT_EQ(game.driver.text("pack"), "3");
    EXPECT_EQ(fetched(game), "23");
    EXPECT_EQ(MainConfig::getNumber(), 3);
}

TEST_F(Welcome, WithNothingNewerItGoesOn) {
    offer(1);
    for (int installed : {1, 5}) {
        PlayedGame game(options);
        Storage::setInteger("gamezip_203_online", installed);
        game.start();
        ASSERT_TRUE(game.reach("login"));
        EXPECT_EQ(fetched(game), "");
        EXPECT_EQ(MainConfig::getNumber(), installed);
    }
}

TEST_F(Welcome, ABrokenDownloadIsRepeatedUntilItSucceeds) {
    offer(1);
    const Json noVersion{{"version", "soon"}};
    const std::pair<std::string, ServerScript> faults[] = {
        {path(".ini"), {.action = ServerScript::Action::fail, .times = 3}},
        {path(".ini"), {.action = ServerScript::Action::reply, .body = noVersion, .times = 3}},
        {path("_1.zip"), {.action = ServerScript::Action::fail, .times = 3}},
        {path("_1.zip"), {.action = ServerScript::Action::reply, .body = "no zip", .times = 3}},
    };
    for (const auto& [file, fault] : faults) {
        SCOPED_TRACE(file);
        PlayedGame game(options);
        game.house.script(file, fault);
        game.start();
        EXPECT_FALSE(game.reach("login", 6.5));  // it waits 1, 2 and 4 seconds
        EXPECT_TRUE(game.reach("login", 2));
        EXPECT_EQ(MainConfig::getNumber(), 1);
    }
}

TEST_F(Welcome, FromTheThirdFailureOnItTellsUntilSomethingComes) {
    offer(2);
    for (const std::string& file : {path(".ini"), path("_1.zip")}) {
        SCOPED_TRACE(file);
        PlayedGame game(options);
        game.house.script(file, {.action = ServerScript::Action::fail, .times = 4});
        game.house.script(path("_2.zip"), {.action = ServerScript::Action::delay, .seconds = 5, .times = 1});
        game.start();
        const auto told = [&] { return game.driver.text("TipPanel"); };
        game.driver.wait(2.5);  // it has asked at 0 and 1 seconds, and asks again at 3, 7 and 15
        EXPECT_EQ(told(), "");
        for (double seconds : {1.5, 2.5, 1.5, 6.0}) {
            game.driver.wait(seconds);
            EXPECT_EQ(told(), "连不上服务器，正在重试");
        }
        ASSERT_TRUE(game.driver.waitUntil([&] { return game.driver.text("tip2") == "2/2"; }));
        EXPECT_EQ(told(), "");
        EXPECT_TRUE(game.reach("login"));
    }
}

TEST_F(Welcome, ItNamesTheAddressThatWasGiven) {
    PlayedGame game(options);
    game.house.script(path(".ini"), {.action = ServerScript::Action::fail, .times = 9});
    game.start();
    SET::host = "http://192.168.1.5:9700";
    game.driver.wait(5);
    EXPECT_EQ(game.driver.text("TipPanel"), "连不上服务器 192.168.1.5:9700，正在重试");
}

TEST_F(Welcome, ItBlamesNoServerForAFullDisk) {
    offer(1);
    for (const std::string file : {".ini", "_1.zip"}) {
        SCOPED_TRACE(file);
        PlayedGame game(options);
        // No file can be written where a folder is.
        ASSERT_TRUE(Files::makeFolder(Files::writablePath() + "gamezip_203_online/203_android_online" + file));
        game.start();
        game.driver.wait(10);
        EXPECT_GE(MainConfig::dlVer.failures, 3);
        EXPECT_EQ(game.driver.text("TipPanel"), "");
    }
}

TEST_F(Welcome, ASilentPhoneIsAskedAgain) {
    PlayedGame game(options);
    game.house.script("checkIsRelease", {.action = ServerScript::Action::drop, .times = 1});
    game.start();
    EXPECT_TRUE(game.reach("login"));
}

TEST_F(Welcome, EachKindAndEnvironmentHasPacksOfItsOwn) {
    offer(1);
    options.platform = Platform::ios;
    PlayedGame ios(options);
    ios.house.phone().options().release = false;
    ios.start();
    ASSERT_TRUE(ios.reach("login"));
    EXPECT_EQ(MainConfig::getIniName(), "203_ios_test.ini");
    EXPECT_EQ(fetched(ios), "");
}

TEST_F(Welcome, TheDesktopKindFetchesNothing) {
    offer(1);
    options.platform = Platform::windows;
    PlayedGame game(options);
    game.start();
    EXPECT_TRUE(game.reach("login", 0.1));
    EXPECT_EQ(fetched(game), "");
    for (const char* made : {"head", "photo", "logs", "chat", "resource"})
        EXPECT_TRUE(Files::isFolder(Files::writablePath() + made)) << made;
}
}  // namespace
