// Files and settings, also when the disk is full, the folder cannot be written or the program is
// killed while it writes.
#include <gtest/gtest.h>
#include <sys/stat.h>
#include <sys/wait.h>
#include <unistd.h>

#include "engine/base/Log.h"
#include "engine/io/Storage.h"
#include "shell/PhoneAccounts.h"
#include "tests/disk.h"

TEST(Files, FindsANameInTheOrderOfTheSearchPaths) {
    OwnFolder own;
    for (const char* folder : {"pack/", "app/"}) {
        ASSERT_TRUE(Files::makeFolder(own.path + folder + "hall"));
        ASSERT_TRUE(Files::write(own.path + folder + "hall/a.txt", folder));
    }
    ASSERT_TRUE(Files::write(own.path + "saved.txt", std::string("\0\xFF", 2)));
    Files::setSearchPaths({own.path + "app"});
    EXPECT_EQ(Files::read("hall/a.txt"), "app/");
    Files::addSearchPath(own.path + "pack", true);
    EXPECT_EQ(Files::read("hall/a.txt"), "pack/");
    EXPECT_EQ(Files::read("saved.txt"), std::string("\0\xFF", 2));
    EXPECT_EQ(Files::fullPath("hall"), "");
    EXPECT_EQ(Files::read("hall/missing.txt"), std::nullopt);
    EXPECT_EQ(Files::list(own.path), (std::vector<std::string>{"app/", "pack/", "saved.txt"}));
}

TEST(Files, AreForTheirOwnerAlone) {  // login tokens are among them
    OwnFolder own;
    ASSERT_TRUE(Files::write(own.path + "phone.json", "{}"));
    struct stat about {};
    ASSERT_EQ(stat((own.path + "phone.json").c_str(), &about), 0);
    EXPECT_EQ(about.st_mode & 0777, mode_t(0600));
}

TEST(Files, BelongToTheOwnerOfTheirFolder) {  // also after an evening as root
    OwnFolder own;
    constexpr uid_t kSomebody = 12345;
    const uid_t owner = geteuid() == 0 ? kSomebody : geteuid();
    ASSERT_EQ(chown(own.path.c_str(), owner, gid_t(-1)), 0);
    ASSERT_TRUE(Files::makeFolder(own.path + "players/a/"));
    ASSERT_TRUE(Files::write(own.path + "players/a/phone.json", "{}"));
    ASSERT_TRUE(Files::append(own.path + "today.log", "a line"));
    // What is another's stays his, in whoever's folder.
    ASSERT_EQ(chown(own.path.c_str(), geteuid(), gid_t(-1)), 0);
    ASSERT_TRUE(Files::append(own.path + "today.log", "another"));
    for (const char* made : {"players", "players/a", "players/a/phone.json", "today.log"}) {
        struct stat about {};
        ASSERT_EQ(stat((own.path + made).c_str(), &about), 0) << made;
        EXPECT_EQ(about.st_uid, owner) << made;
    }
}

TEST(Files, AnUnreadableOneGivesWayToTheNext) {
    OwnFolder own;
    for (const char* folder : {"pack/", "app/"}) ASSERT_TRUE(Files::makeFolder(own.path + folder));
    ASSERT_TRUE(Files::write(own.path + "app/a.json", "[1]"));
    ASSERT_TRUE(Files::write(own.path + "pack/a.json", "[1"));
    ASSERT_TRUE(Files::write(own.path + "pack/b.json", "[1"));
    Files::setSearchPaths({own.path + "pack", own.path + "app"});
    EXPECT_EQ(Files::readJson("a.json").size(), 1u);
    EXPECT_EQ(Files::fullPath("a.json"), own.path + "app/a.json");
    EXPECT_FALSE(Files::readJson("b.json").exists());
    EXPECT_EQ(Files::fullPath("b.json"), own.path + "pack/b.json");  // there is no other
    ASSERT_TRUE(Files::write(own.path + "pack/a.json", "[1, 2]"));
    Files::addSearchPath(own.path + "pack", true);  // a new pack is read again
    EXPECT_EQ(Files::readJson("a.json").size(), 2u);
}

TEST(Files, KeepsTheOldFileWhenAWriteFails) {
    OwnFolder own;
    const std::string file = own.path + "a.json";
    ASSERT_TRUE(Files::write(file, "old"));
    {
        FullDisk full(4096);
        EXPECT_FALSE(Files::write(file, std::string(10000, 'x')));
    }
    EXPECT_EQ(Files::read(file), "old");
    EXPECT_EQ(Files::list(own.path), std::vector<std::string>{"a.json"});
    EXPECT_FALSE(Files::write(file + "/below", "x"));
    EXPECT_FALSE(Files::makeFolder(file + "/below"));
    EXPECT_FALSE(Files::write(own.path + "missing/a.json", "x"));
}

TEST(Files, SurviveBeingKilledWhileTheyAreWritten) {
    OwnFolder own;
    const std::string file = own.path + "a.txt";
    ASSERT_TRUE(Files::write(file, std::string(200000, 'a')));
    for (int run = 0; run < 10; ++run) {
        const pid_t writer = fork();
        if (writer == 0) {
            for (char c = 'b';; c = c == 'z' ? 'b' : char(c + 1)) Files::write(file, std::string(200000, c));
        }
        usleep(useconds_t(2000 + 700 * run));
        kill(writer, SIGKILL);
        waitpid(writer, nullptr, 0);
        const std::string content = Files::read(file).value_or("");
        ASSERT_EQ(content.size(), 200000u);
        ASSERT_EQ(content.find_first_not_of(content[0]), content.npos);
    }
    EXPECT_TRUE(Files::write(file, "next"));
}

// Each gets one of them whole, however the two windows hit on each other.
TEST(Files, OfTwoWindowsThatWriteAtOnceNoneFails) {
    OwnFolder own;
    const std::string file = own.path + "a.txt", here(100000, 'a'), there(100, 'b');
    ASSERT_TRUE(Files::write(file, here));
    const auto writes = [&](const std::string& content) {
        bool all = true;
        for (int i = 0; i < 300; ++i) {
            all &= Files::write(file, content);
            const std::string found = Files::read(file).value_or("");
            all &= found == here || found == there;
        }
        return all;
    };
    const pid_t other = fork();
    if (other == 0) _exit(writes(there) ? 0 : 1);
    EXPECT_TRUE(writes(here));
    int failed = 1;
    waitpid(other, &failed, 0);
    EXPECT_EQ(failed, 0);
    EXPECT_EQ(Files::list(own.path), std::vector<std::string>{"a.txt"});
}

TEST(Files, JudgesNamesFromOutside) {
    struct Case {
        std::string name;
        bool plain, relative;
    };
    const Case cases[] = {{"a.png", true, true},
                          {"头像 1.png", true, true},
                          {"a/b.png", false, true},
                          {"", false, false},
                          {"..", false, false},
                          {"a/../b", false, false},
                          {"/etc/x", false, false},
                          {"C:/x", false, false},
                          {"a\\..\\b", false, false},
                          {"a\nb", false, false},
                          {"..a", true, true},
                          {"a/..", false, false},
                          {std::string("a\0b", 3), false, false}};
    for (const Case& c : cases) {
        EXPECT_EQ(Files::isPlainName(c.name), c.plain) << c.name;
        EXPECT_EQ(Files::isSafeRelative(c.name), c.relative) << c.name;
    }
}

TEST(Files, DigestIsLowerCaseHex) { EXPECT_EQ(md5("http://a.cn/1.png"), "9c37dab959b5db851dd5769b61da91b5"); }

TEST(Storage, KeepsEveryKindOfEntryAcrossRuns) {
    OwnFolder own;
    const std::string file = own.path + "settings/store.json";
    Storage::open(file);
    EXPECT_FALSE(Storage::has("day"));
    EXPECT_EQ(Storage::text("day", "0_0_0"), "0_0_0");
    EXPECT_TRUE(Storage::setText("day", ""));
    EXPECT_TRUE(Storage::setFlag("first", true));
    EXPECT_TRUE(Storage::setInteger("gold", 9007199254740993));
    EXPECT_TRUE(Storage::setNumber("D_MUSIC", 0.35));
    Storage::setText("gone", "x");
    Storage::erase("gone");
    Storage::open(file);
    EXPECT_TRUE(Storage::has("day"));
    EXPECT_EQ(Storage::text("day", "0_0_0"), "");
    EXPECT_TRUE(Storage::flag("first"));
    EXPECT_EQ(Storage::integer("gold"), 9007199254740993);
    EXPECT_EQ(Storage::number("D_MUSIC"), 0.35);
    EXPECT_FALSE(Storage::has("gone"));
    Storage::reset();
}

TEST(Storage, TellsWhenTheDiskIsFullAndCatchesUpLater) {
    OwnFolder own;
    const std::string file = own.path + "store.json";
    Storage::open(file);
    ASSERT_TRUE(Storage::setText("a", "1"));
    {
        FullDisk full(100);
        EXPECT_FALSE(Storage::setText("long", std::string(200, 'x')));
        EXPECT_EQ(Storage::text("long").size(), 200u);
        EXPECT_EQ(Files::read(file)->find("long"), std::string::npos);
    }
    EXPECT_TRUE(Storage::setText("a", "1"));
    Storage::open(file);
    EXPECT_EQ(Storage::text("long").size(), 200u);
    Storage::reset();
}

// Each window has the settings as they were when it began, and adds what is set in it.
TEST(Storage, KeepsWhatAnotherWindowHasSetMeanwhile) {
    OwnFolder own;
    const std::string file = own.path + "store.json";
    Storage::open(file);
    for (const char* key : {"mine", "both", "gone"}) Storage::setText(key, "old");
    Json other = Files::readJson(file);
    ASSERT_TRUE(Files::write(file, other.set("his", "1").set("both", "his").dump()));
    EXPECT_TRUE(Storage::setText("mine", "new"));
    Storage::erase("gone");
    EXPECT_EQ(Storage::text("both"), "old");
    EXPECT_EQ(Files::readJson(file), (Json{{"mine", "new"}, {"both", "his"}, {"his", "1"}}));
    EXPECT_TRUE(Files::removeFile(file));
    EXPECT_TRUE(Storage::setText("mine", "newer"));
    EXPECT_EQ(Files::readJson(file), (Json{{"mine", "newer"}, {"both", "old"}}));
    Storage::reset();
}

TEST(Storage, PutsABrokenFileAside) {
    OwnFolder own;
    const std::string file = own.path + "store.json", broken = "{\"a\": \"1\",\n \"b\": ";
    Files::write(file, broken);
    std::string told;
    Log::setSink([&](std::string_view line) { told += line; });
    Storage::open(file);
    Log::setSink({});
    EXPECT_NE(told.find("store.json:2: "), std::string::npos) << told;
    EXPECT_FALSE(Storage::has("a"));
    EXPECT_TRUE(Storage::setText("b", "2"));
    EXPECT_EQ(Files::read(file + ".broken"), broken);
    Storage::reset();
}

// They are the only key to an account.
TEST(PhoneAccounts, AreNeverWrittenOver) {
    OwnFolder own;
    const std::string file = own.path + "phone.json";
    const std::string first = PhoneAccounts(file, "").current().accid;
    EXPECT_EQ(PhoneAccounts(file, "").current().accid, first);
    const std::string whole = Files::read(file).value_or(""), half = whole.substr(0, whole.size() / 2);
    Log::setSink([](std::string_view) {});
    for (const std::string& spoilt : {half, std::string()}) {
        ASSERT_TRUE(Files::write(file, spoilt));
        EXPECT_NE(PhoneAccounts(file, "").current().accid, first);
    }
    ASSERT_TRUE(Files::removeFile(file) && Files::makeFolder(file));
    const std::string last = PhoneAccounts(file, "").current().accid;
    Log::setSink({});
    EXPECT_EQ(PhoneAccounts(file, "").current().accid, last);
    EXPECT_EQ(Files::read(file + ".broken"), half);
    EXPECT_EQ(Files::read(file + ".broken2"), "");
    EXPECT_TRUE(Files::isFolder(file + ".broken3"));
    PhoneAccounts(file, "").switchTo("other");  // who played last plays on
    EXPECT_EQ(PhoneAccounts(file, "").current().accid, "other");
}

// `sudo` has put them back as root's, at times while somebody plays.
TEST(PhoneAccounts, ThatMayNotBeOpenedAreNotTakenForDamaged) {
    OwnFolder own;
    const std::string file = own.path + "phone.json", settings = own.path + "settings.json";
    PhoneAccounts playing(file, "");
    const std::string first = playing.current().accid;
    ASSERT_TRUE(Files::write(settings, "{\"a\": \"1\"}"));
    {
        const ClosedFile closed(file);
        EXPECT_THROW(PhoneAccounts(file, ""), std::runtime_error);
    }
    {
        const ClosedFile closed(settings);
        EXPECT_THROW(Storage::open(settings), std::runtime_error);
    }
    EXPECT_EQ(Files::list(own.path), (std::vector<std::string>{"phone.json", "settings.json"}));
    EXPECT_EQ(PhoneAccounts(file, "").current().accid, first);
    Log::setSink([](std::string_view) {});
    {
        const ClosedFile closed(file);
        playing.refresh();
        EXPECT_EQ(playing.current().accid, first);
    }
    Log::setSink({});
    EXPECT_EQ(PhoneAccounts(file, "").current().accid, first);
}

// As two children do who play at one computer, each with an account of his own.
TEST(PhoneAccounts, OfTwoWindowsNeitherUndoesWhatTheOtherHasDone) {
    OwnFolder own;
    const std::string file = own.path + "phone.json";
    PhoneAccounts here(file, ""), there(file, "");
    const std::string first = here.current().accid;
    const auto kept = [&](const std::string& accid) {
        const PhoneAccounts now(file, "");
        const auto found = std::ranges::find(now.all(), accid, &PhoneAccounts::Account::accid);
        return found == now.all().end() ? PhoneAccounts::Account() : *found;
    };
    const auto change = [](PhoneAccounts& window) {
        window.changeSettings({{"isPlayMusic", !window.settings()["isPlayMusic"].flag()}});
    };
    there.switchTo("");
    const PhoneAccounts::Account brother = there.current();
    there.setVisitor(true);
    there.rename(brother.accid, "弟弟");
    change(here);
    EXPECT_EQ(kept(brother.accid).token, brother.token);
    EXPECT_EQ(kept(brother.accid).nickname, "弟弟");
    EXPECT_TRUE(kept(brother.accid).visitor);
    EXPECT_EQ(here.current().accid, first);
    EXPECT_EQ(there.current().accid, brother.accid);

    // Nor the switches that the other has turned; each plays on with its own.
    there.changeSettings({{"isPlayEffect", false}});
    here.changeSettings({{"isPlayVibrate", false}});
    EXPECT_TRUE(here.settings()["isPlayEffect"].flag());
    const PhoneAccounts next(file, "");
    for (const char* off : {"isPlayEffect", "isPlayVibrate"}) EXPECT_FALSE(next.settings()[off].flag()) << off;

    // The month brings its money once, and what is spent stays spent.
    const auto order = [](const std::string& accid, const char* id) {
        return Json{{"accid", accid}, {"id", id}, {"params", Json::object()}, {"paid", 30}};
    };
    EXPECT_EQ(here.playMoney(), PhoneAccounts::kMonthlyMoney);
    here.keepOrder(order(first, "1"));
    there.switchTo(first);
    EXPECT_EQ(there.playMoney(), PhoneAccounts::kMonthlyMoney - 30);
    there.keepOrder(order(first, "2"));
    change(here);
    EXPECT_EQ(here.orders().size(), 2u);
    EXPECT_EQ(here.playMoney(), PhoneAccounts::kMonthlyMoney - 60);
    // Both hear that one was refused, and neither brings back what is done.
    here.endOrder(order(first, "1"), true);
    there.endOrder(order(first, "1"), true);
    there.endOrder(order(first, "2"), false);
    change(here);
    EXPECT_TRUE(PhoneAccounts(file, "").orders().empty());
    EXPECT_EQ(kept(first).money, PhoneAccounts::kMonthlyMoney - 30);
}

TEST(PhoneAccounts, OfTwoWindowsThatWriteAtOnceNoneLosesAnAccount) {
    OwnFolder own;
    const std::string file = own.path + "phone.json";
    constexpr int kEach = 50;
    PhoneAccounts window(file, "");
    const pid_t other = fork();
    for (int i = 0; i < kEach; ++i) window.switchTo("");
    if (other == 0) _exit(0);
    waitpid(other, nullptr, 0);
    EXPECT_EQ(PhoneAccounts(file, "").all().size(), 2u * kEach + 1);
}

TEST(PhoneAccounts, WhatCouldNotBeWrittenIsWrittenLaterBesideWhatTheOtherWindowHasDone) {
    OwnFolder own;
    const std::string file = own.path + "phone.json";
    PhoneAccounts here(file, ""), there(file, "");
    const std::string first = here.current().accid;
    EXPECT_EQ(here.playMoney(), PhoneAccounts::kMonthlyMoney);
    Log::setSink([](std::string_view) {});
    {
        FullDisk full(100);
        here.keepOrder({{"accid", first}, {"id", "1"}, {"paid", 30}});
        here.switchTo("new");
        here.refresh();
        EXPECT_EQ(here.orders().size(), 1u);
    }
    there.switchTo("brother");
    here.refresh();
    EXPECT_EQ(PhoneAccounts(file, "").all().size(), 3u);
    there.switchTo(first);
    EXPECT_EQ(there.playMoney(), PhoneAccounts::kMonthlyMoney - 30);
    EXPECT_EQ(there.orders().size(), 1u);

    // Whatever becomes of the file, who plays plays on, and finds the account again at the next start.
    for (const std::string bytes : {"{\"acc", "{}", ""}) {
        ASSERT_TRUE(bytes.empty() ? Files::removeFile(file) : Files::write(file, bytes));
        bytes == "{}" ? here.save() : here.refresh();
        EXPECT_EQ(here.current().accid, "new");
        EXPECT_EQ(PhoneAccounts(file, "").all().size(), 3u) << bytes;
    }
    Log::setSink({});
}
