// The file under the accounts: what gets into it, and what becomes of everybody when it can't be read or written.
#include "server/Accounts.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>
#include <sqlite3.h>
#include <sys/wait.h>

#include <csignal>
#include <thread>

#include "server/features/PeriodEnds.h"
#include "server/features/RateLimits.h"
#include "server/Players.h"
#include "tests/disk.h"
#include "tests/ground.h"

namespace {
using testing::Contains;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;
using testing::ThrowsMessage;

int64_t countOf(const LocalServer& server, const std::string& who = "a") {
    return server.readAccount(who)["server_test"]["count"].integer();
}

int closedWeeks = 0;
const OnSharedPeriodEnd week("accounts_test", "week", Period::week, [](LocalServer&, int64_t) { ++closedWeeks; });
Feature paced("accounts_test", [](Handlers& on) {
    on.link("test_pace", [](Call& call) { return ok({{"heard", withinRateLimit(call, "test", 1, 10'000)}}); });
});

// As a backup or a viewer does.
int runIn(const std::string& file, const char* sql) {
    sqlite3* viewer = nullptr;
    sqlite3_open(file.c_str(), &viewer);
    const int result = sqlite3_exec(viewer, sql, nullptr, nullptr, nullptr);
    sqlite3_close(viewer);
    return result;
}

// While it lasts, databases have room for their logs alone, and for the first page of their files.
class RoomForLogs {
public:
    RoomForLogs() {
        full = *disk;
        full.zName = "full";
        full.xOpen = [](sqlite3_vfs*, const char* name, sqlite3_file* file, int how, int* got) {
            const int result = disk->xOpen(disk, name, file, how, got);
            if (result != SQLITE_OK || !(how & SQLITE_OPEN_MAIN_DB)) return result;
            ways = file->pMethods;
            fullWays = *ways;
            fullWays.xWrite = [](sqlite3_file* to, const void* bytes, int size, sqlite3_int64 at) {
                return at == 0 ? ways->xWrite(to, bytes, size, at) : SQLITE_FULL;
            };
            file->pMethods = &fullWays;
            return result;
        };
        sqlite3_vfs_register(&full, true);
    }
    ~RoomForLogs() {
        sqlite3_vfs_unregister(&full);
        sqlite3_vfs_register(disk, true);
    }

private:
    static inline sqlite3_vfs* const disk = sqlite3_vfs_find(nullptr);
    static inline sqlite3_vfs full;
    static inline const sqlite3_io_methods* ways;
    static inline sqlite3_io_methods fullWays;
};

// Until the disk has all of it: it is waited for on a thread of its own.
void settle(Ground& ground) {
    for (int i = 0; i < 1000 && !ground.waiting.empty(); ++i) {
        ground.pass(0.5);
        std::this_thread::sleep_for(std::chrono::milliseconds(2));
    }
}
}  // namespace

TEST(Accounts, WhatIsWrittenGetsIntoTheFileAndTheLogStaysShort) {
    Ground ground;
    Folder folder;
    const std::string file = folder.file("accounts.db"), copy = folder.file("copy.db");
    LocalServer server(ground.options(file));
    Visitor player(server, Channel::game);
    player.logIn("a");
    uintmax_t longest = 0;
    const int many = 600;
    for (int i = 0; i < many; ++i) {
        server.shared("all").set("count", i + 1);
        link(server, "test_count");
        ground.pass(0.01);
        longest = std::max(longest, std::filesystem::file_size(file + "-wal"));
    }
    EXPECT_LT(longest, 20u << 20);
    settle(ground);
    std::filesystem::copy_file(file, copy);
    const LocalServer later(ground.options(copy));
    EXPECT_EQ(countOf(later), many);
    EXPECT_EQ(later.sharedRecord("all")["count"], many);
}

TEST(Accounts, AnotherProgramMayLookIntoTheFile) {
    Folder folder;
    const std::string file = folder.file("accounts.db");
    int answered[2];
    ASSERT_EQ(pipe(answered), 0);
    const pid_t serving = fork();
    if (serving == 0) {
        Ground ground;
        LocalServer server(ground.options(file));
        Visitor player(server, Channel::game);
        player.logIn("a");
        while (link(server, "test_count")["code"] == 0 && write(answered[1], "1", 1) == 1) ground.pass(0.1);
        _exit(1);
    }
    close(answered[1]);
    int64_t heard = 0;
    char some[50];
    const auto hear = [&] {
        const ssize_t size = read(answered[0], some, sizeof some);
        heard += std::max<ssize_t>(size, 0);
        return size > 0;
    };
    for (int look = 0; look < 20 && hear(); ++look) EXPECT_EQ(runIn(file, "select count(*) from records"), SQLITE_OK);
    kill(serving, SIGKILL);
    waitpid(serving, nullptr, 0);
    while (hear()) {
    }
    close(answered[0]);
    EXPECT_GE(heard, 20);
    Ground ground;
    EXPECT_GE(countOf(LocalServer(ground.options(file))), heard);
}

TEST(Accounts, AMoveThatFailsIsToldOnce) {
    Ground ground;
    Folder folder;
    const std::string file = folder.file("accounts.db");
    LocalServer server(ground.options(file));
    for (int i = 0; i < 20; ++i) {
        const std::string name = "player" + std::to_string(i);
        Visitor player(server, Channel::game);
        player.logIn(name);
        link(server, "test_count", {}, identity(name));
    }
    settle(ground);
    {
        FullDisk full(std::filesystem::file_size(file) / 2);  // there is room for the log, which begins anew
        EXPECT_EQ(link(server, "test_count", {}, identity("player7"))["code"], 0);
        for (int i = 0; i < 100; ++i) {
            ground.pass(0.5);
            std::this_thread::sleep_for(std::chrono::milliseconds(1));
        }
    }
    EXPECT_THAT(ground.log, ElementsAre(HasSubstr("cannot be moved")));
    settle(ground);
    EXPECT_TRUE(ground.waiting.empty());
}

TEST(Accounts, WhatCannotBeReadForAMomentMakesNobodyABeginner) {
    Ground ground;
    Folder folder;
    const std::string file = folder.file("accounts.db");
    {
        LocalServer server(ground.options(file));
        for (const char* who : {"a", "b", "c", "d"}) {
            Visitor player(server, Channel::game);
            player.logIn(who);
            link(server, "test_count", {}, identity(who));
        }
    }
    LocalServer server(ground.options(file));
    Visitor a(server, Channel::game), b(server, Channel::game);
    a.logIn("a");
    link(server, "test_count");
    settle(ground);
    const auto forget = [&] {
        return runIn(file, "begin immediate; pragma user_version = 1; commit");
    };  // what was read
    ASSERT_EQ(forget(), SQLITE_OK);
    std::string bytes;
    ASSERT_TRUE(readFile(file, bytes));
    std::filesystem::resize_file(file, 0);
    EXPECT_EQ(link(server, "test_count", {}, identity("c"))["code"], 500);
    b.logIn("b");
    EXPECT_EQ(b.heard.back().second["code"], 500);
    EXPECT_EQ(link(server, "test_give", {{"to", "d"}})["code"], 500);
    EXPECT_EQ(link(server, "test_read")["code"], 500);  // nobody knows yet what the call before has left
    std::ofstream(file, std::ios::binary) << bytes;
    forget();
    EXPECT_EQ(link(server, "test_give", {{"to", "d"}})["code"], 0);
    EXPECT_EQ(countOf(server), 3);
    for (const char* who : {"b", "c", "d"}) EXPECT_EQ(countOf(server, who), 1) << who;
    EXPECT_EQ(server.readAccount("d")["server_test"]["gifts"], 1);
}

TEST(Accounts, WhatTheServerOwesIsPaidOnceThereIsRoomOnTheDisk) {
    Ground ground;
    Folder folder;
    LocalServer server(ground.options(folder.file("accounts.db")));
    Visitor player(server, Channel::game);
    player.logIn("a");
    link(server, "test_count");
    {
        FullDisk full(4096);
        server.schedule("a", "test_count", Json::object());
        ground.pass(5);
    }
    EXPECT_EQ(countOf(server), 1);
    ground.pass(15);
    EXPECT_EQ(countOf(server), 2);
    server.schedule("a", "test_count", Json::object());
    {
        FullDisk full(4096);
        ground.pass(5);
    }
    EXPECT_EQ(countOf(server), 2);
    ground.pass(60);
    EXPECT_EQ(countOf(server), 3);
}

TEST(Accounts, OfADamagedFileAllIsTakenOverThatCanBeRead) {
    Ground ground;
    Folder folder;
    const std::string file = folder.file("accounts.db");
    const auto name = [](int i) { return "player" + std::to_string(i); };
    const int many = 60;
    {
        LocalServer server(ground.options(file));
        for (int i = 0; i < many; ++i) {
            Visitor player(server, Channel::game);
            player.logIn(name(i));
            link(server, "test_count", {}, identity(name(i)));
        }
    }
    std::string whole;
    ASSERT_TRUE(readFile(file, whole));
    constexpr size_t kPage = 4096;
    const auto spoilt = [&](size_t at) { return std::string(whole).replace(at / kPage * kPage, kPage, kPage, '\x7f'); };
    struct Case {
        std::string bytes;
        int fewest;
        const char* told;
    };
    for (const Case& c : {Case{spoilt(whole.find("\"accid\":\"player7\"")), many - 2, "player7"},
                          {spoilt(0), many, "0 are lost"},          // by which it is known as what it is
                          {spoilt(kPage), many, "0 are lost"},      // by which all records are found
                          {spoilt(2 * kPage), many, "0 are lost"},  // where the names are
                          {whole.substr(0, whole.size() * 99 / 100), many - 3, "are lost: "}}) {
        std::ofstream(file, std::ios::binary) << c.bytes;
        ground.log.clear();
        {
            LocalServer server(ground.options(file));
            int known = 0;
            for (int i = 0; i < many; ++i) known += countOf(server, name(i)) == 1;
            EXPECT_GE(known, c.fewest);
            EXPECT_THAT(ground.log, Contains(HasSubstr(c.told)));
            EXPECT_EQ(link(server, "test_count", {}, identity(name(1)))["data"]["count"], 2);
        }
        ground.log.clear();
        EXPECT_EQ(countOf(LocalServer(ground.options(file)), name(1)), 2);
        EXPECT_THAT(ground.log, IsEmpty());
    }
    EXPECT_EQ(std::filesystem::file_size(file + ".broken"), whole.size());
    EXPECT_TRUE(std::filesystem::exists(file + ".broken5"));
}

// The pass counted them itself; the bag had all that were ever won.
TEST(Accounts, AnOlderPassBringsTheCoinsThatWereLeft) {
    Ground ground;
    Folder folder;
    const std::string file = folder.file("accounts.db");
    {
        LocalServer older(ground.options(file));
        Visitor player(older, Channel::game);
        player.logIn("a");
        link(older, "txz_get_info");
        older.account("a").ensure("pass").set("coin", 12);
        older.account("a").ensure("bag").set("45015", 90);
        link(older, "userInfo");
    }
    LocalServer today(ground.options(file));
    EXPECT_EQ(today.readAccount("a")["bag"]["45015"], 12);
    EXPECT_EQ(link(today, "txz_get_info")["data"]["coin"], 12);
}

TEST(Accounts, ANewFileThatIsNotWholeYetTakesNoOldOnesPlace) {
    Ground ground;
    Folder folder;
    const std::string file = folder.file("accounts.db");
    const auto name = [](int i) { return "player" + std::to_string(i); };
    const int many = 60;
    std::string damaged;
    Json earlier;  // as earlier versions wrote them
    {
        LocalServer server(ground.options(file));
        for (int i = 0; i < many; ++i) {
            link(server, "pay", {{"productId", 1}}, identity(name(i)));
            earlier.set(name(i), server.readAccount(name(i)));
        }
    }
    ASSERT_TRUE(readFile(file, damaged));
    damaged.replace(0, 4096, 4096, '\x7f');
    for (const std::string& bytes : {damaged, earlier.dump()}) {
        folder.write("accounts.db", bytes);
        {
            const RoomForLogs full;
            EXPECT_THROW(LocalServer{ground.options(file)}, std::runtime_error);
        }
        std::string kept;
        EXPECT_TRUE(readFile(file, kept) && kept == bytes);
        const LocalServer server(ground.options(file));
        int known = 0;
        for (int i = 0; i < many; ++i) known += server.readAccount(name(i))["wallet"]["diamonds"].integer() >= 60;
        EXPECT_EQ(known, many);
    }
}

// The log of the later file still lies there after a power cut. It spoils the copy, also when the disk is full at first.
TEST(Accounts, ACopyThatIsPutBackBesideALaterLogMakesNobodyABeginner) {
    Ground ground;
    Folder folder;
    const std::string file = folder.file("accounts.db"), copy = folder.file("copy"), log = folder.file("log");
    const auto name = [](int i) { return "player" + std::to_string(i); };
    const int many = 40;
    const auto play = [&](LocalServer& server, int from, int to, int step = 1) {
        for (int i = from; i < to; i += step) {
            link(server, "pay", {{"productId", 1}, {"requestId", std::to_string(ground.now++)}}, identity(name(i)));
            link(server, "test_count", {}, identity(name(i)));
        }
    };
    {
        LocalServer server(ground.options(file));
        play(server, 0, many);
    }
    std::filesystem::copy_file(file, copy);
    {
        LocalServer server(ground.options(file));
        for (int i = 0; i < 8; ++i) play(server, 0, many + i);
        settle(ground);
        play(server, 1, many, 3);
        std::filesystem::copy_file(file + "-wal", log);
    }
    for (const bool full : {false, true}) {
        SCOPED_TRACE(full);
        const auto over = std::filesystem::copy_options::overwrite_existing;
        std::filesystem::copy_file(copy, file, over);
        std::filesystem::copy_file(log, file + "-wal", over);
        if (full) {
            FullDisk disk(std::filesystem::file_size(file) / 2);
            EXPECT_THROW(LocalServer{ground.options(file)}, std::runtime_error);
        }
        ground.log.clear();
        LocalServer server(ground.options(file));
        EXPECT_THAT(ground.log, Contains(HasSubstr("0 are lost")));
        for (int i = 0; i < many; ++i) EXPECT_GE(countOf(server, name(i)), 1) << i;
    }
}

// Of `a` the log has only the page on which the record begins: with the copy's other one it would read like a whole record.
TEST(Accounts, WhatIsMixedFromACopyAndALaterLogReplacesNoWholeRecord) {
    Ground ground;
    Folder folder;
    const std::string file = folder.file("accounts.db"), copy = folder.file("copy"), log = folder.file("log");
    {
        LocalServer server(ground.options(file));
        for (const char* who : {"a", "b", "c"}) link(server, "pay", {{"productId", 1}}, identity(who));
    }
    EXPECT_EQ(runIn(file,
                    "update records set record = '{\"early\":1,' || substr(json_set(record, '$.long', "
                    "printf('%08000d', 0), '$.late', 1), 2) where accid = 'a'"),
              SQLITE_OK);
    std::filesystem::copy_file(file, copy);
    sqlite3* other = nullptr;
    sqlite3_open(file.c_str(), &other);
    for (const char* change :
         {"update records set record = json_set(record, '$.late', 2) where accid = 'a'",
          "pragma wal_checkpoint(truncate)",
          "update records set record = json_set(record, '$.early', 2) where accid = 'a'",
          "update records set record = 'half' where accid = 'b'",
          "update records set record = json_set(record, '$.wallet.diamonds', 7000) where accid = 'c'"})
        EXPECT_EQ(sqlite3_exec(other, change, nullptr, nullptr, nullptr), SQLITE_OK);
    std::filesystem::copy_file(file + "-wal", log);
    sqlite3_close(other);
    std::filesystem::rename(copy, file);
    std::filesystem::rename(log, file + "-wal");
    const LocalServer server(ground.options(file));
    EXPECT_EQ(server.readAccount("a")["early"].integer(), 1);
    EXPECT_EQ(server.readAccount("a")["late"].integer(), 1);
    EXPECT_GE(server.readAccount("b")["wallet"]["diamonds"].integer(), 60);
    EXPECT_EQ(server.readAccount("c")["wallet"]["diamonds"].integer(), 7000);
}

TEST(Accounts, AServerForManyDoesNotBeginAnewOverAFileThatItCannotRead) {
    Ground ground;
    Folder folder;
    ServerOptions options = ground.options(folder.file("accounts.db"));
    options.resetIfUnreadable = false;
    EXPECT_NO_THROW(LocalServer{options});
    folder.write("accounts.db-wal", "of players");
    for (std::string bytes :
         {std::string(), std::string("{\"a\": {\"wal"), "SQLite format 3" + std::string(9000, '\0')}) {
        folder.write("accounts.db", bytes);
        for (int start = 1; start <= 2; ++start) EXPECT_THROW(LocalServer{options}, std::runtime_error);
        std::string kept;
        EXPECT_TRUE(readFile(options.accountFile, kept));
        EXPECT_EQ(kept, bytes);
    }
}

TEST(Accounts, AFileThatMayNotBeOpenedMakesNobodyABeginner) {  // `sudo` has put it back as root's
    Ground ground;
    Folder folder;
    const ServerOptions options = ground.options(folder.file("accounts.db"));
    folder.write("accounts.db", R"({"a": {"server_test": {"count": 1}}})");  // as earlier servers left it
    folder.write("accounts.db.journal", R"({"a": {"server_test": {"count": 2}}})");
    const auto start = [&] { LocalServer{options}; };
    const auto refused = [&](const std::string& file) {
        const ClosedFile closed(file);
        EXPECT_THAT(start, ThrowsMessage<std::runtime_error>(HasSubstr(file + " cannot be opened: ")));
    };
    refused(options.accountFile + ".journal");
    for (int count = 3; count <= 4; ++count) {
        refused(options.accountFile);
        LocalServer server(options);
        EXPECT_EQ(link(server, "test_count")["data"]["count"], count);
    }
    const std::string lock = options.accountFile + ".lock";
    const LocalServer playing(options);
    chmod(lock.c_str(), 0);
    refused(options.accountFile);
    chmod(lock.c_str(), 0600);
    EXPECT_THROW(start(), AccountsInUse) << "whom it refuses leaves the other one's lock alone";
}

TEST(Accounts, ALockThatMayNotBeOpenedLetsNoTwoServersIn) {
    Ground ground;
    Folder folder;
    const ServerOptions options = ground.options(folder.file("accounts.db"));
    { LocalServer{options}; }
    const ClosedFile lock(options.accountFile + ".lock");
    const LocalServer server(options);
    EXPECT_THROW(LocalServer{options}, AccountsInUse);
}

TEST(Accounts, AFirstStartOnAFullDiskKeepsNobodyFromTheNextOne) {
    for (const rlim_t room : {0, 1, 1000, 4096, 5000, 8192, 12'000, 20'000, 40'000}) {
        Ground ground;
        Folder folder;
        ServerOptions options = ground.options(folder.file("accounts.db"));
        options.resetIfUnreadable = false;
        try {
            FullDisk full(room);
            LocalServer server(options);
        } catch (const std::exception&) {
        }
        for (int64_t start = 1; start <= 2; ++start) {
            LocalServer server(options);
            Visitor player(server, Channel::game);
            player.logIn("a");
            EXPECT_EQ(link(server, "test_count")["data"]["count"], start) << room;
        }
    }
}

TEST(Accounts, AClockThatGoesBackPaysNothingTwiceAndSilencesNobody) {
    constexpr int64_t kDay = 24 * 3600'000, kWeek = 7 * kDay;
    Ground ground;
    LocalServer server(ground.options());
    const auto heard = [&] { return link(server, "test_pace")["data"]["heard"].flag(); };
    EXPECT_TRUE(heard());
    EXPECT_FALSE(heard());
    ground.now -= kDay;
    EXPECT_FALSE(heard());
    ground.now += 11'000;
    EXPECT_TRUE(heard());

    const int64_t start = ground.now;
    closedWeeks = 0;
    struct Case {
        int week, closed;
    };
    for (const Case& c : {Case{0, 1}, {1, 2}, {0, 2}, {1, 2}, {2, 3}, {500, 4}, {2, 4}, {3, 4}, {4, 5}}) {
        ground.now = start + c.week * kWeek;
        closeSharedPeriods(server);
        EXPECT_EQ(closedWeeks, c.closed) << c.week;
    }

    // Two days that have become one have one list.
    for (int day : {10, 11, 10, 12, 13, 14}) {
        ground.now = start + day * kDay;
        addScore(server.account("a"), "endless", 100 + day, ground.now);
        EXPECT_TRUE(server.save());
        EXPECT_EQ(server.rankedList("endless day " + std::to_string(periodAt(Period::day, ground.now)) + " ").size(),
                  1);
    }
}

// A pause is as long as ever, and stamina grows, once the clock is right again.
TEST(Accounts, NobodyWaitsForAClockThatWasAhead) {
    constexpr int64_t kHour = 3600'000;
    for (const int64_t ahead : {5 * kHour, 24 * kHour}) {
        Ground ground;
        ServerOptions options = ground.options();
        options.veterans = true;
        LocalServer server(options);
        Visitor player(server, Channel::game), friendly(server, Channel::game);
        player.logIn("a"), friendly.logIn("b");
        server.account("a").ensure("wallet").set("diamonds", 100'000);
        const auto answers = [&](int message, const Json& body = Json::object()) {
            player.heard.clear();
            player.send(message, body);
            return std::ranges::any_of(player.heard, [&](const auto& one) { return one.first == message; });
        };
        const auto good = [&](const char* name, const Json& params) { return link(server, name, params)["code"] == 0; };
        friendly.send(Messages::FAMILY_CREATE, {{"familyName", "星星"}, {"styles", Json::object()}});
        const Json home{{"familyIndex", server.account("b")["familyId"]}};
        const std::pair<const char*, std::function<bool()>> all[] = {
            {"free food value", [&] { return good("foodValueReceive", {}); }},
            {"a revival card",
             [&] {
                 return good("seeAdGetReward", {{"id", 1}});
             }},
            {"an invitation",
             [&] {
                 return answers(Messages::Invitation, {{"accid", "b"}, {"gameModel", "rank"}});
             }},
            {"families for all", [&] { return answers(Messages::FAMILY_FAST_APPLY); }},
            {"a family", [&] { return answers(Messages::FAMILY_JOIN, home) && answers(Messages::FAMILY_QUIT); }},
        };
        ground.now += ahead;
        const auto power = [&] { return link(server, "classic_index")["data"]["power"]["power"].integer(); };
        link(server, "classic_start", {{"stage", 1}});
        const int64_t left = power();
        for (const auto& [what, get] : all) EXPECT_TRUE(get()) << what;
        for (const auto& [what, get] : all) EXPECT_FALSE(get()) << what;
        ground.now -= ahead;
        power();
        for (const auto& [what, get] : all) EXPECT_TRUE(get()) << what;
        for (const auto& [what, get] : all) EXPECT_FALSE(get()) << what;
        ground.now += kHour;
        EXPECT_GT(power(), left);
    }
}
