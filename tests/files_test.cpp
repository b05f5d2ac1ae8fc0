// Tests of files and settings, also with a full disk, with a folder that can't be written, and when the program is
// killed while it writes.
#include <gtest/gtest.h>
#include <sys/stat.h>
#include <sys/wait.h>
#include <unistd.h>

#include "engine/base/Log.h"
#include "engine/io/Storage.h"
#include "tests/disk.h"

// The list passed to setSearchPaths starts with app/ alone. Passing true to addSearchPath puts
// pack/ in front, so the same relative name then yields the other copy.
TEST(Files, FollowsTheOrderOfTheSearchPaths) {
    WritableTempFolder temp;
    for (const char* folder : {"pack/", "app/"}) {
        ASSERT_TRUE(Files::makeFolder(temp.path + folder + "hall"));
        ASSERT_TRUE(Files::write(temp.path + folder + "hall/a.txt", folder));
    }
    // The explicit length matters: without it the string would end at the NUL and be empty. With
    // it, the read further down proves that binary bytes survive.
    ASSERT_TRUE(Files::write(temp.path + "saved.txt", std::string("\0\xFF", 2)));
    Files::setSearchPaths({temp.path + "app"});
    EXPECT_EQ(Files::read("hall/a.txt"), "app/");
    Files::addSearchPath(temp.path + "pack", true);
    EXPECT_EQ(Files::read("hall/a.txt"), "pack/");
    // This file lies in neither app/ nor pack/ but directly in the temp folder, so that folder is
    // looked in besides the listed search paths.
    EXPECT_EQ(Files::read("saved.txt"), std::string("\0\xFF", 2));
    // "hall" exists under both search paths, but it is a folder, and only files get a full path.
    EXPECT_EQ(Files::fullPath("hall"), "");
    EXPECT_EQ(Files::read("hall/missing.txt"), std::nullopt);
    EXPECT_EQ(Files::list(temp.path), (std::vector<std::string>{"app/", "pack/", "saved.txt"}));
}

TEST(Files, OnlyTheOwnerCanReadThem) {  // they may contain login tokens
    WritableTempFolder temp;
    ASSERT_TRUE(Files::write(temp.path + "phone.json", "{}"));
    struct stat info {};
    ASSERT_EQ(stat((temp.path + "phone.json").c_str(), &info), 0);
    // The mask drops the file type bits of st_mode and leaves the permissions.
    EXPECT_EQ(info.st_mode & 0777, mode_t(0600));
}

TEST(Files, BelongToTheOwnerOfTheirFolder) {  // also if root starts the game
    WritableTempFolder temp;
    constexpr uid_t kOtherUser = 12345;
    // Only root may give a folder to somebody else. For other users the owner is their own id, so
    // chown succeeds but changes nothing.
    const uid_t owner = geteuid() == 0 ? kOtherUser : geteuid();
    // gid_t(-1) leaves the group as it is.
    ASSERT_EQ(chown(temp.path.c_str(), owner, gid_t(-1)), 0);
    ASSERT_TRUE(Files::makeFolder(temp.path + "players/a/"));
    ASSERT_TRUE(Files::write(temp.path + "players/a/phone.json", "{}"));
    ASSERT_TRUE(Files::append(temp.path + "today.log", "a line"));
    // Files that exist keep their owner.
    ASSERT_EQ(chown(temp.path.c_str(), geteuid(), gid_t(-1)), 0);
    ASSERT_TRUE(Files::append(temp.path + "today.log", "another"));
    for (const char* name : {"players", "players/a", "players/a/phone.json", "today.log"}) {
        struct stat info {};
        ASSERT_EQ(stat((temp.path + name).c_str(), &info), 0) << name;
        EXPECT_EQ(info.st_uid, owner) << name;
    }
}

TEST(Files, ADamagedFileIsReplacedByTheNextOne) {
    WritableTempFolder temp;
    for (const char* folder : {"pack/", "app/"}) ASSERT_TRUE(Files::makeFolder(temp.path + folder));
    ASSERT_TRUE(Files::write(temp.path + "app/a.json", "[1]"));
    ASSERT_TRUE(Files::write(temp.path + "pack/a.json", "[1"));
    ASSERT_TRUE(Files::write(temp.path + "pack/b.json", "[1"));
    Files::setSearchPaths({temp.path + "pack", temp.path + "app"});
    EXPECT_EQ(Files::readJson("a.json").size(), 1u);
    // The earlier readJson found pack/a.json unreadable, and the plain path lookup now skips it
    // too, although pack/ comes first.
    EXPECT_EQ(Files::fullPath("a.json"), temp.path + "app/a.json");
    EXPECT_FALSE(Files::readJson("b.json").exists());
    EXPECT_EQ(Files::fullPath("b.json"), temp.path + "pack/b.json");  // there is no other file of this name
    ASSERT_TRUE(Files::write(temp.path + "pack/a.json", "[1, 2]"));
    Files::addSearchPath(temp.path + "pack", true);  // after a change of the search paths, the file is read again
    EXPECT_EQ(Files::readJson("a.json").size(), 2u);
}

TEST(Files, KeepsTheOldFileWhenAWriteFails) {
    WritableTempFolder temp;
    const std::string file = temp.path + "a.json";
    ASSERT_TRUE(Files::write(file, "old"));
    {
        FullDisk full(4096);
        // 10000 bytes don't fit into the limit of 4096, so the write fails midway and must report
        // it.
        EXPECT_FALSE(Files::write(file, std::string(10000, 'x')));
    }
    EXPECT_EQ(Files::read(file), "old");
    // The list also shows that the failed write leaves no partial file behind.
    EXPECT_EQ(Files::list(temp.path), std::vector<std::string>{"a.json"});
    // A regular file can't contain anything, so neither a file nor a folder can be made below it.
    EXPECT_FALSE(Files::write(file + "/below", "x"));
    EXPECT_FALSE(Files::makeFolder(file + "/below"));
    // write doesn't create missing parent folders; callers use makeFolder first.
    EXPECT_FALSE(Files::write(temp.path + "missing/a.json", "x"));
}

TEST(Files, StayCompleteWhenTheProgramIsKilled) {
    WritableTempFolder temp;
    const std::string file = temp.path + "a.txt";
    ASSERT_TRUE(Files::write(file, std::string(200000, 'a')));
    for (int run = 0; run < 10; ++run) {
        const pid_t writer = fork();
        if (writer == 0) {
            // The child never leaves this loop by itself. Each version repeats a single letter, b
            // to z and then b again, so a mixture of two versions can be recognised.
            for (char c = 'b';; c = c == 'z' ? 'b' : char(c + 1)) Files::write(file, std::string(200000, c));
        }
        // The delay grows from 2000 to 8300 microseconds over the ten runs, so that the kill hits
        // different moments of a write.
        usleep(useconds_t(2000 + 700 * run));
        kill(writer, SIGKILL);
        // Waiting makes sure the child has ended before the file is read, and leaves no zombie.
        waitpid(writer, nullptr, 0);
        const std::string content = Files::read(file).value_or("");
        ASSERT_EQ(content.size(), 200000u);
        // npos means that no letter differs from the first one, so the content stems from one
        // write.
        ASSERT_EQ(content.find_first_not_of(content[0]), content.npos);
    }
    EXPECT_TRUE(Files::write(file, "next"));
}

// Each window always reads one of the two contents as a whole.
TEST(Files, TwoWindowsCanWriteAtTheSameTime) {
    WritableTempFolder temp;
    // The lengths differ as well as the letters, so a long text cut short or a short one with an
    // old tail equals neither.
    const std::string file = temp.path + "a.txt", first(100000, 'a'), second(100, 'b');
    ASSERT_TRUE(Files::write(file, first));
    const auto writesCorrectly = [&](const std::string& content) {
        bool correct = true;
        for (int i = 0; i < 300; ++i) {
            correct &= Files::write(file, content);
            const std::string saved = Files::read(file).value_or("");
            correct &= saved == first || saved == second;
        }
        return correct;
    };
    const pid_t otherWindow = fork();
    // _exit ends the child at once; otherwise it would go on with the rest of this test and the
    // following ones.
    if (otherWindow == 0) _exit(writesCorrectly(second) ? 0 : 1);
    EXPECT_TRUE(writesCorrectly(first));
    // Starting at 1 makes the test fail if waitpid doesn't deliver a status.
    int failed = 1;
    waitpid(otherWindow, &failed, 0);
    EXPECT_EQ(failed, 0);
    EXPECT_EQ(Files::list(temp.path), std::vector<std::string>{"a.txt"});
}

TEST(Files, ChecksNamesFromOutside) {
    struct Case {
        std::string name;
        bool plain, relative;
    };
    // A plain name has no folder part, while a relative one may, as in a/b.png. Only a whole part
    // ".." is refused, so "..a" passes both checks.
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

TEST(Files, Md5IsLowerCaseHex) { EXPECT_EQ(md5("http://a.cn/1.png"), "9c37dab959b5db851dd5769b61da91b5"); }

TEST(Storage, KeepsAllTypesAfterARestart) {
    WritableTempFolder temp;
    // Nothing here creates settings/, so saving only works if Storage makes the folder.
    const std::string file = temp.path + "settings/store.json";
    Storage::open(file);
    EXPECT_FALSE(Storage::has("day"));
    EXPECT_EQ(Storage::text("day", "0_0_0"), "0_0_0");
    EXPECT_TRUE(Storage::setText("day", ""));
    EXPECT_TRUE(Storage::setFlag("first", true));
    // This is 2^53 + 1, the first whole number a double can't hold; passing through one would give
    // 9007199254740992.
    EXPECT_TRUE(Storage::setInteger("gold", 9007199254740993));
    EXPECT_TRUE(Storage::setNumber("D_MUSIC", 0.35));
    Storage::setText("gone", "x");
    Storage::erase("gone");
    // Opening the file again stands for the restart: the values below have to come from disk.
    Storage::open(file);
    EXPECT_TRUE(Storage::has("day"));
    // A stored empty text counts as present, so the default isn't used.
    EXPECT_EQ(Storage::text("day", "0_0_0"), "");
    EXPECT_TRUE(Storage::flag("first"));
    EXPECT_EQ(Storage::integer("gold"), 9007199254740993);
    EXPECT_EQ(Storage::number("D_MUSIC"), 0.35);
    EXPECT_FALSE(Storage::has("gone"));
    Storage::reset();
}

TEST(Storage, ReportsAFullDiskAndSavesLater) {
    WritableTempFolder temp;
    const std::string file = temp.path + "store.json";
    Storage::open(file);
    ASSERT_TRUE(Storage::setText("a", "1"));
    {
        FullDisk full(100);
        EXPECT_FALSE(Storage::setText("long", std::string(200, 'x')));
        // The value that couldn't be saved stays available in memory.
        EXPECT_EQ(Storage::text("long").size(), 200u);
        EXPECT_EQ(Files::read(file)->find("long"), std::string::npos);
    }
    // "a" already has this value, yet the call must still write, because "long" is waiting to be
    // saved.
    EXPECT_TRUE(Storage::setText("a", "1"));
    Storage::open(file);
    EXPECT_EQ(Storage::text("long").size(), 200u);
    Storage::reset();
}

// Each window reads the settings when it starts, and writes only its own changes.
TEST(Storage, KeepsChangesOfAnotherWindow) {
    WritableTempFolder temp;
    const std::string file = temp.path + "store.json";
    Storage::open(file);
    for (const char* key : {"mine", "both", "gone"}) Storage::setText(key, "old");
    // Writing the file directly plays the part of the other window, behind the back of Storage.
    Json other = Files::readJson(file);
    ASSERT_TRUE(Files::write(file, other.set("his", "1").set("both", "his").dump()));
    EXPECT_TRUE(Storage::setText("mine", "new"));
    Storage::erase("gone");
    // Saving merges into the file but doesn't load foreign changes, so memory still has the old
    // value.
    EXPECT_EQ(Storage::text("both"), "old");
    EXPECT_EQ(Files::readJson(file), (Json{{"mine", "new"}, {"both", "his"}, {"his", "1"}}));
    EXPECT_TRUE(Files::removeFile(file));
    EXPECT_TRUE(Storage::setText("mine", "newer"));
    // With the file gone, everything in memory is written, including the old "both". "his" was
    // never loaded and is therefore lost.
    EXPECT_EQ(Files::readJson(file), (Json{{"mine", "newer"}, {"both", "old"}}));

    ASSERT_TRUE(Files::write(file, R"({"both": "his", "his": "1"})"));
    // refresh takes over the state of the file for one key: "mine" is missing there and becomes
    // empty.
    for (const auto& [key, value] : {std::pair("mine", ""), {"both", "his"}, {"his", "1"}}) {
        Storage::refresh(key);
        EXPECT_EQ(Storage::text(key), value) << key;
    }
    Storage::reset();
}

TEST(Storage, RenamesADamagedFile) {
    WritableTempFolder temp;
    const std::string file = temp.path + "store.json", damaged = "{\"a\": \"1\",\n \"b\": ";
    Files::write(file, damaged);
    std::string log;
    Log::setSink([&](std::string_view line) { log += line; });
    Storage::open(file);
    // The sink refers to the local variable log, so it must be removed before the test ends.
    Log::setSink({});
    EXPECT_NE(log.find("store.json:2: "), std::string::npos) << log;
    // Nothing is taken from a damaged file, not even the entry before the damage.
    EXPECT_FALSE(Storage::has("a"));
    EXPECT_TRUE(Storage::setText("b", "2"));
    EXPECT_EQ(Files::read(file + ".broken"), damaged);
    Storage::reset();
}
