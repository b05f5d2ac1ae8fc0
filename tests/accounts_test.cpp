// Tests the accounts and their file: what is saved, and what happens if the file can't be read or written.
#include "server/Accounts.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>
#include <pthread.h>
#include <sqlite3.h>
#include <sys/wait.h>

#include <csignal>
#include <thread>

#include "native/Messages.h"
#include "server/features/Families.h"
#include "server/features/PeriodEnds.h"
#include "server/features/RateLimits.h"
#include "server/Players.h"
#include "tests/disk.h"
#include "tests/server_host.h"

namespace {
using testing::Contains;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;
using testing::ThrowsMessage;

// Reads the counter that the link `test_count` raises. The default is the account for which
// `callLink` works if it gets no identity.
int64_t countOf(const LocalServer& server, const std::string& accid = "a") {
    return server.readAccount(accid)["server_test"]["count"].integer();
}

constexpr int kChangesAll = 990101, kRefuses = 990102, kNews = 990103;
// One record exists before a failing request and the other is made by it, so a rollback has to
// restore the one and remove the other.
const std::string kResident = Resident{7}.accid(), kRecords[] = {"accounts_test", "accounts_test new"};
// Counts calls of a handler, because a resident has no connection that could receive the message.
// Reset it before a request whose messages matter.
int newsToResidents = 0;

// Changes accounts and shared records in all ways that a handler can, and sends messages about it.
Json changeAll(Call& call) {
    // The four stand for different cases: a connected player, a guest who isn't saved, an account
    // that doesn't exist yet, and a resident.
    const std::string others[] = {"b", "guest", "new", kResident};
    // A rollback must cope with a change inside an object, a removal from it, and the removal and
    // replacement of the whole object. `data` refers into the object that is erased two lines
    // below, so it must not be used after that.
    Json& data = call.account.ensure("server_test").addTo("count", 1);
    data.erase("list");
    call.account.erase("server_test");
    call.account.set("server_test", {{"count", 70}, {"score", 70}}).set("changed", true);
    for (const std::string& accid : others) {
        call.server.account(accid).ensure("server_test").addTo("gifts", 1);
        // Messages of a request that fails later must not go out, so the server has to hold them
        // back until the request has succeeded.
        call.push(accid, kNews, Json::object());
    }
    call.server.shared(kRecords[0]).ensure("list").push(1);
    call.server.shared(kRecords[1]) = {{"made", true}};
    writableFamily(call.server, "1").set("name", "changed");
    // Lets the server cache both changes.
    EXPECT_EQ(familyNames(call.server).at("1"), "changed");
    // Reads the list after the change, as the line above does with the names. A rollback that
    // forgot these caches would restore the records but go on answering with the new values.
    EXPECT_EQ(call.server.valueOnList("test", call.accid), 70);
    // Both plans would run after the request. The second sends a resident the message whose
    // handler calls this function again, so a plan that survives a rollback changes the records
    // visibly.
    call.server.schedule(call.accid, "test_count", Json::object());
    call.server.scheduleResident(kResident, 1, "#" + std::to_string(kChangesAll));
    return ok();
}

int closedWeeks = 0;
// Registers the links and messages during static initialization, before a test creates a server.
Feature testFeature("accounts_test", [](Handlers& on) {
    on.link("test_change_all", changeAll);
    on.link("test_change_all_and_throw", [](Call& call) -> Json {
        changeAll(call);
        throw std::runtime_error("no good");
    });
    on.link("test_change_all_and_refuse", [](Call& call) -> Json {
        changeAll(call);
        // A refusal can carry a correction, a message for the player that must go out although
        // everything else is undone.
        throw Refusal{.why = "no good", .code = 7, .correctionId = kNews, .correction = {{"count", 0}}};
    });
    // The inner call fails, but this handler doesn't throw: it returns the inner reply as its own.
    // So the inner call has to undo its changes itself.
    on.link("test_nested_failure",
            [](Call& call) { return callLink(call.server, "test_change_all_and_throw", {}, identity(call.accid)); });
    // Changes records before and after a nested call fails, through the same references.
    on.link("test_continue_after_failure", [](Call& call) {
        // Takes the addresses before the nested call and uses them after it. The rollback must
        // therefore restore these records in place. If it replaced the objects, the second loop
        // would write into memory that is gone.
        Json* const changed[] = {&call.account, &call.server.account("b"), &call.server.shared(kRecords[0])};
        for (Json* record : changed) record->ensure("server_test").addTo("changes", 1);
        const Json failed = callLink(call.server, "test_change_all_and_throw", {}, identity(call.accid));
        for (Json* record : changed) record->ensure("server_test").addTo("changes", 1);
        // The reply itself is a success, so the outer changes are saved. The failure of the inner
        // call is passed on as a value.
        return ok({{"nested", failed["code"]}});
    });
    on.message(kChangesAll, [](Call& call) { changeAll(call); });
    on.message(kRefuses, replyWith([](Call& call) -> Json {
                   changeAll(call);
                   throw Refusal{"no good"};
               }));
    on.residentMessage(kNews, [](Call&) { ++newsToResidents; });
    // Allows one call in ten seconds and reports the decision, so a test can move the clock around
    // this limit.
    on.link("test_pace", [](Call& call) { return ok({{"allowed", withinRateLimit(call, "test", 1, 10'000)}}); });
    on.sharedPeriodEnd("accounts_test", "week", Period::week, [](LocalServer&, int64_t) { ++closedWeeks; });
});

// Runs an SQL command on the file, as a backup or a viewer would.
int runIn(const std::string& file, const char* sql) {
    // Uses a connection of its own. It has no busy timeout, so if the server held a lock against
    // it, the command would fail at once with SQLITE_BUSY and the caller would see it in the
    // result.
    sqlite3* viewer = nullptr;
    sqlite3_open(file.c_str(), &viewer);
    const int result = sqlite3_exec(viewer, sql, nullptr, nullptr, nullptr);
    sqlite3_close(viewer);
    return result;
}

// During its lifetime, databases have room only for their logs and for the first page of their files.
class RoomForLogs {
public:
    RoomForLogs() {
        // Starts from a copy of the normal file layer of SQLite, so that just opening has to be
        // replaced. The functions are lambdas without captures, as SQLite wants plain function
        // pointers, so what they need is in static members.
        full = *disk;
        full.zName = "full";
        full.xOpen = [](sqlite3_vfs*, const char* name, sqlite3_file* file, int flags, int* resultFlags) {
            // Passes `disk` and not the first parameter, so the real layer works with its own
            // structure.
            const int result = disk->xOpen(disk, name, file, flags, resultFlags);
            // Logs and journals keep their normal methods and can grow. Just the main file of a
            // database is limited.
            if (result != SQLITE_OK || !(flags & SQLITE_OPEN_MAIN_DB)) return result;
            methods = file->pMethods;
            // The table of methods belongs to SQLite and is shared, so a copy is changed. The file
            // gets a pointer to the copy, which is static and thus outlives the file.
            fullMethods = *methods;
            fullMethods.xWrite = [](sqlite3_file* file, const void* bytes, int size, sqlite3_int64 offset) {
                // The first page starts at the offset 0 and can be written. A write further on
                // reports a full disk, so a new database gets its header but can't take over the
                // contents of its log.
                return offset == 0 ? methods->xWrite(file, bytes, size, offset) : SQLITE_FULL;
            };
            file->pMethods = &fullMethods;
            return result;
        };
        // Becomes the default, because the server opens its file without naming a layer.
        sqlite3_vfs_register(&full, true);
    }
    // Puts the normal layer back as the default. Databases opened from now on have room again.
    ~RoomForLogs() {
        sqlite3_vfs_unregister(&full);
        sqlite3_vfs_register(disk, true);
    }

private:
    // Found during static initialization, before a test can register the limited layer. Looked up
    // later, the default could be the limited layer itself, and `xOpen` would call itself without
    // end.
    static inline sqlite3_vfs* const disk = sqlite3_vfs_find(nullptr);
    static inline sqlite3_vfs full;
    static inline const sqlite3_io_methods* methods;
    static inline sqlite3_io_methods fullMethods;
};

// During its lifetime, no thread can be started, because its stack would be larger than the address space.
class NoNewThreads {
public:
    NoNewThreads() {
        // Keeps the default attributes, because they apply to the whole process and have to be put
        // back for later tests.
        pthread_getattr_default_np(&before_);
        pthread_attr_t huge;
        pthread_attr_init(&huge);
        // 2^50 bytes are 1024 TiB, while a process with addresses of 47 bits has 128 TiB. The
        // memory for the stack can't be reserved, so creating a thread with the default attributes
        // fails.
        pthread_attr_setstacksize(&huge, size_t{1} << 50);
        pthread_setattr_default_np(&huge);
    }
    ~NoNewThreads() { pthread_setattr_default_np(&before_); }

private:
    pthread_attr_t before_;
};

// Waits until everything is on the disk. Checkpoints run on a thread of their own.
void settle(ServerHost& host) {
    // The timers follow the test's clock, but a checkpoint on its thread needs real time, so each
    // turn gives both. After 1000 turns it gives up, which is up to 500 seconds on the test's
    // clock. Callers that need certainty check `host.timers` afterwards, and callers with plans
    // must allow for the time that passes.
    for (int i = 0; i < 1000 && !host.timers.empty(); ++i) {
        host.advance(0.5);
        std::this_thread::sleep_for(std::chrono::milliseconds(2));
    }
}

// Calls `action` while the accounts that are not in memory can't be read.
void withUnreadableFile(ServerHost& host, const std::string& file, const std::function<void()>& action) {
    // Moves everything from the log into the file first. Otherwise SQLite could still find records
    // in the log after the file has been emptied.
    settle(host);
    // SQLite reads the file again after another program has changed it.
    const char* clearCache = "begin immediate; pragma user_version = 1; commit";
    ASSERT_EQ(runIn(file, clearCache), SQLITE_OK);
    std::string bytes;
    ASSERT_TRUE(readFile(file, bytes));
    // Leaves the file in place with the size 0, so that reading a page fails while the server
    // still has it open.
    std::filesystem::resize_file(file, 0);
    action();
    // Writes into the same file instead of replacing it, because the server's open handle would
    // stay with the old one. The stream is closed at the end of this statement, before the next
    // command opens the database.
    std::ofstream(file, std::ios::binary) << bytes;
    ASSERT_EQ(runIn(file, clearCache), SQLITE_OK);
}
}  // namespace

TEST(Accounts, SavesChangesWhileTheLogStaysShort) {
    ServerHost host;
    TempFolder folder;
    const std::string file = folder.file("accounts.db"), copy = folder.file("copy.db");
    LocalServer server(host.options(file));
    TestClient player(server, Channel::game);
    player.logIn("a");
    uintmax_t longest = 0;
    const int count = 600;
    for (int i = 0; i < count; ++i) {
        // This change is made outside a request. It has to reach the disk along with the changes
        // of the requests.
        server.shared("all").set("count", i + 1);
        callLink(server, "test_count");
        host.advance(0.01);
        // Looks at the log after each request, since a checkpoint can empty it in between and the
        // final size would hide a long log. The bound is 20 MiB.
        longest = std::max(longest, std::filesystem::file_size(file + "-wal"));
    }
    EXPECT_LT(longest, 20u << 20);
    settle(host);
    // Copies the file without its log. The copy can have the last count just if the checkpoints
    // have moved everything.
    std::filesystem::copy_file(file, copy);
    const LocalServer restarted(host.options(copy));
    EXPECT_EQ(countOf(restarted), count);
    EXPECT_EQ(restarted.sharedRecord("all")["count"], count);
}

TEST(Accounts, LetsAnotherProgramReadTheFile) {
    TempFolder folder;
    const std::string file = folder.file("accounts.db");
    // The child writes one byte for each successful reply, so the parent knows how many changes
    // the server has confirmed at any time.
    int answered[2];
    ASSERT_EQ(pipe(answered), 0);
    const pid_t child = fork();
    if (child == 0) {
        ServerHost host;
        LocalServer server(host.options(file));
        TestClient player(server, Channel::game);
        player.logIn("a");
        while (callLink(server, "test_count")["code"] == 0 && write(answered[1], "1", 1) == 1) host.advance(0.1);
        // Ends the child at once. A normal return would let it run the rest of the tests a second
        // time.
        _exit(1);
    }
    // The parent must close its copy of the writing end. While it's open, reading would wait for
    // ever instead of reporting the end after the child is dead.
    close(answered[1]);
    int64_t replies = 0;
    char buffer[50];
    // Waits for at least one byte and adds what has come. Returns false at the end of the pipe or
    // after an error.
    const auto readReplies = [&] {
        const ssize_t size = read(answered[0], buffer, sizeof buffer);
        replies += std::max<ssize_t>(size, 0);
        return size > 0;
    };
    // Reads the database between replies, so the other program and the server use the file at the
    // same time. The server must go on answering, and the reader must not find the file locked.
    for (int i = 0; i < 20 && readReplies(); ++i) EXPECT_EQ(runIn(file, "select count(*) from records"), SQLITE_OK);
    // The server gets no chance to close its file in order.
    kill(child, SIGKILL);
    waitpid(child, nullptr, 0);
    // Collects the bytes that were still in the pipe when the child died. They count as replies
    // too.
    while (readReplies()) {
    }
    close(answered[0]);
    EXPECT_GE(replies, 20);
    ServerHost host;
    // The child writes its byte after the reply, so it may have died between them. The file can
    // have more changes than replies, but a confirmed change must not be missing.
    EXPECT_GE(countOf(LocalServer(host.options(file))), replies);
}

TEST(Accounts, LogsAFailedCheckpointOnce) {
    ServerHost host;
    TempFolder folder;
    const std::string file = folder.file("accounts.db");
    LocalServer server(host.options(file));
    // Twenty accounts make the file large enough that half its size is a real limit for the
    // checkpoint.
    for (int i = 0; i < 20; ++i) {
        const std::string name = "player" + std::to_string(i);
        TestClient player(server, Channel::game);
        player.logIn(name);
        callLink(server, "test_count", {}, identity(name));
    }
    settle(host);
    {
        FullDisk full(std::filesystem::file_size(file) / 2);  // there is room for the log, which is empty again
        // The change fits into the log, so the player gets a normal reply although the file itself
        // can't be written.
        EXPECT_EQ(callLink(server, "test_count", {}, identity("player7"))["code"], 0);
        // Passes 50 seconds on the test's clock, with a little real time for the thread in each
        // turn. The checkpoint can be tried many times, but must be logged just once.
        for (int i = 0; i < 100; ++i) {
            host.advance(0.5);
            std::this_thread::sleep_for(std::chrono::milliseconds(1));
        }
    }
    EXPECT_THAT(host.log, ElementsAre(HasSubstr("cannot be moved")));
    settle(host);
    // With room on the disk again, the work must come to an end. A timer that was still there
    // would mean that the server keeps trying.
    EXPECT_TRUE(host.timers.empty());
}

TEST(Accounts, SavesChangesIfNoCheckpointCanStart) {
    ServerHost host;
    TempFolder folder;
    const std::string file = folder.file("accounts.db"), copy = folder.file("copy.db");
    LocalServer server(host.options(file));
    {
        TestClient player(server, Channel::game);
        player.logIn("a");
        callLink(server, "test_count");
    }
    {
        const NoNewThreads none;
        // 26 pictures of 200,000 bytes make 5.2 MB. They replace each other in the account, but
        // without a checkpoint the log keeps them all, which is why it is larger than 5 MB below.
        for (char letter = 'a'; letter <= 'z'; ++letter)
            EXPECT_EQ(callLink(server, "test_picture", {{"picture", std::string(200'000, letter)}})["code"], 0);
        host.advance(1);
    }
    EXPECT_GT(std::filesystem::file_size(file + "-wal"), 5'000'000);
    // One message, although the log could not be moved during 26 requests and the second after
    // them.
    EXPECT_THAT(host.log, ElementsAre(HasSubstr("cannot be moved")));
    settle(host);
    EXPECT_TRUE(host.timers.empty());
    // As soon as threads can start, the long log has to be moved. The copy without the log must
    // have the last picture.
    std::filesystem::copy_file(file, copy);
    EXPECT_EQ(LocalServer(host.options(copy)).readAccount("a")["server_test"]["picture"], std::string(200'000, 'z'));
}

TEST(Accounts, KeepsAccountsWhileTheFileCannotBeRead) {
    ServerHost host;
    TempFolder folder;
    const std::string file = folder.file("accounts.db");
    {
        // This server saves four accounts with the count 1 and ends. The next one starts with none
        // of them in memory.
        LocalServer server(host.options(file));
        for (const char* accid : {"a", "b", "c", "d"}) {
            TestClient player(server, Channel::game);
            player.logIn(accid);
            callLink(server, "test_count", {}, identity(accid));
        }
    }
    LocalServer server(host.options(file));
    TestClient a(server, Channel::game), b(server, Channel::game);
    // Loads the account `a` and raises its count to 2. The others stay on the disk, so they are
    // the ones that can't be read below.
    a.logIn("a");
    callLink(server, "test_count");
    settle(host);
    // SQLite reads the file again after another program has changed it.
    const auto clearCache = [&] { return runIn(file, "begin immediate; pragma user_version = 1; commit"); };
    ASSERT_EQ(clearCache(), SQLITE_OK);
    std::string bytes;
    ASSERT_TRUE(readFile(file, bytes));
    std::filesystem::resize_file(file, 0);
    // A failed read must lead to an error, not to a new empty account. Saved later, such an
    // account would overwrite the player's real one.
    EXPECT_EQ(callLink(server, "test_count", {}, identity("c"))["code"], ReplyCode::serverError);
    b.logIn("b");
    EXPECT_EQ(b.messages.back().second["code"], ReplyCode::serverError);
    // The giver is in memory but the receiver isn't. The request fails as a whole, so the giver's
    // count stays 2.
    EXPECT_EQ(callLink(server, "test_give", {{"to", "d"}})["code"], ReplyCode::serverError);
    EXPECT_EQ(countOf(server), 2);
    EXPECT_EQ(callLink(server, "test_read")["code"], 0);  // needs only the caller's account, which is in memory
    std::ofstream(file, std::ios::binary) << bytes;
    clearCache();
    EXPECT_EQ(callLink(server, "test_give", {{"to", "d"}})["code"], 0);
    EXPECT_EQ(countOf(server), 3);
    // The failed requests for `b` and `c` and the failed gift to `d` have left their saved counts
    // as they were.
    for (const char* accid : {"b", "c", "d"}) EXPECT_EQ(countOf(server, accid), 1) << accid;
    EXPECT_EQ(server.readAccount("d")["server_test"]["gifts"], 1);
}

TEST(Accounts, CachesNoIncompleteScoresOfResidents) {
    ServerHost host;
    TempFolder folder;
    const std::string file = folder.file("accounts.db");
    const auto scores = [&](LocalServer& server) { return residentScores(server, "endless", Period::all, host.now); };
    std::vector<int64_t> expected;
    {
        LocalServer server(host.options(file));
        // The saved score differs from what the resident would have without it, so a result that
        // lacks it can be recognized.
        addScore(server.account(kResident), "endless", 1'000'000, host.now);
        expected = scores(server);
    }
    LocalServer server(host.options(file));
    // The scores need the saved record. If it can't be read, the function has to throw instead of
    // working with the other residents alone.
    withUnreadableFile(host, file, [&] { EXPECT_THROW(scores(server), Store::Failure); });
    // The same server must compute the list again. If the failed attempt had left a partial list
    // in the cache, it would show up here.
    EXPECT_EQ(scores(server), expected);
}

TEST(Accounts, RestoresAllRecordsIfARequestFails) {
    // Makes a failing request out of the name of a link, in the form that the table needs. The
    // player isn't used, because a link returns its code directly.
    const auto link = [](const char* name) {
        return [name](LocalServer& server, TestClient&) { return callLink(server, name)["code"].integer(); };
    };
    const struct {
        const char* name;
        std::function<int64_t(LocalServer& server, TestClient& player)>
            failingRequest;  // returns the code of the reply
        int64_t code;
        // Marks the case that makes sense just with a file: without one, a full disk changes
        // nothing.
        bool needsFile = false;
    } cases[] = {{"exception", link("test_change_all_and_throw"), ReplyCode::serverError},
                 {"nested call", link("test_nested_failure"), ReplyCode::serverError},
                 {"refusal",
                  [](LocalServer&, TestClient& player) {
                      player.messages.clear();
                      player.send(kRefuses);
                      // A refused message is answered by the server's error message, here with the
                      // default code of a refusal.
                      EXPECT_THAT(player.messageIds(), ElementsAre(Messages::SYSTEM_ERROR));
                      return player.messages.back().second["code"].integer();
                  },
                  Refusal{}.code},
                 {"refusal of a link",
                  [](LocalServer& server, TestClient& player) {
                      player.messages.clear();
                      const Json reply = callLink(server, "test_change_all_and_refuse", {{"requestId", "1"}});
                      EXPECT_EQ(reply["message"], "no good");
                      EXPECT_THAT(player.messageIds(), ElementsAre(kNews));  // only the correction
                      return reply["code"].integer();
                  },
                  7},
                 {"full disk",
                  [&](LocalServer& server, TestClient& player) {
                      // The handler itself succeeds here. Saving fails after it, and the changes
                      // must be undone at that late point too.
                      const FullDisk full(4096);
                      return link("test_change_all")(server, player);
                  },
                  ReplyCode::serverError, true}};
    for (const bool inFile : {true, false})
        for (const auto& [name, failingRequest, code, needsFile] : cases) {
            if (needsFile && !inFile) continue;
            SCOPED_TRACE(std::string(name) + (inFile ? ", in a file" : ", in memory"));
            ServerHost host;
            TempFolder folder;
            // An empty name means that the server keeps its accounts in memory, where the rollback
            // can't rely on a database.
            const std::string file = inFile ? folder.file("accounts.db") : "";
            // Returns the text of all records that `changeAll` changes.
            const auto recordsOf = [](LocalServer& server) {
                std::string all;
                for (const std::string& accid : {std::string("a"), std::string("b"), std::string("guest"), kResident})
                    all += server.readAccount(accid).dump() + "\n";
                for (const std::string& record : kRecords) all += server.sharedRecord(record).dump() + "\n";
                return all + familyNames(server).at("1") + " " + std::to_string(server.valueOnList("test", "a")) +
                       (server.hasPlayer("new") ? " new" : "");
            };
            std::string before;
            {
                LocalServer server(host.options(file));
                TestClient a(server, Channel::game), b(server, Channel::game);
                a.logIn("a");
                b.logIn("b");
                for (const char* accid : {"a", "b"}) callLink(server, "test_count", {}, identity(accid));
                callLink(server, "test_read", {}, identity("guest"));  // nothing is saved for a guest
                // Gives both lists an entry in advance. The handler adds to the one and erases the
                // other, so the rollback has old contents to bring back.
                server.shared(kRecords[0]) = {{"list", Json::list({5})}};
                server.account("a").ensure("server_test").set("list", Json::list({1}));
                Call call = callOnBehalfOf(server, "a");
                // Otherwise the first request below would do this, and the records would differ
                // from `before` for a reason that has nothing to do with the rollback.
                closeEndedPeriods(call);  // not undone by a refusal
                EXPECT_TRUE(server.save());
                before = recordsOf(server);
                a.messages.clear();
                b.messages.clear();
                newsToResidents = 0;

                host.log.clear();
                // Fails twice in a row, so the second attempt runs on restored records. A rollback
                // that leaves a wrong state behind shows up in its code or in the records.
                for (int i = 0; i < 2; ++i) EXPECT_EQ(failingRequest(server, a), code);
                // A refusal is a normal answer and isn't logged. An error of the server is.
                EXPECT_EQ(host.log.empty(), code != ReplyCode::serverError);
                EXPECT_EQ(recordsOf(server), before);
                EXPECT_EQ(callLink(server, "test_read")["code"], 0);
                host.advance(60);  // neither what the request has scheduled nor messages to residents
                EXPECT_EQ(recordsOf(server), before);
                EXPECT_TRUE(b.messages.empty());
                EXPECT_EQ(newsToResidents, 0);
            }
            if (inFile) {
                // Starts again from the file, because a correct state in memory doesn't prove that
                // nothing wrong was written.
                LocalServer server(host.options(file));
                callLink(server, "test_read", {}, identity("guest"));
                EXPECT_EQ(recordsOf(server), before);
            }
            LocalServer server(host.options(file));
            TestClient a(server, Channel::game);
            a.logIn("a");
            // The same changes without a failure. The count of gifts is 1, although two failing
            // requests have raised it before, so nothing of them has remained in the file.
            EXPECT_EQ(callLink(server, "test_change_all")["code"], 0);
            EXPECT_EQ(server.readAccount("b")["server_test"]["gifts"], 1);
        }
}

TEST(Accounts, KeepsTheCallersChangesIfANestedCallFails) {
    ServerHost host;
    TempFolder folder;
    const std::string file = folder.file("accounts.db");
    {
        LocalServer server(host.options(file));
        TestClient a(server, Channel::game), b(server, Channel::game);
        a.logIn("a");
        b.logIn("b");
        for (const char* accid : {"a", "b"}) callLink(server, "test_count", {}, identity(accid));
        EXPECT_EQ(callLink(server, "test_continue_after_failure")["data"]["nested"], ReplyCode::serverError);
        // Copies the file and its log while the server still runs. Its end might save records that
        // should have been saved with the reply.
        std::filesystem::copy_file(file, folder.file("copy.db"));
        std::filesystem::copy_file(file + "-wal", folder.file("copy.db-wal"));
    }
    const LocalServer server(host.options(folder.file("copy.db")));  // as after a crash
    // The change before the nested call and the one after it must both be there, for the caller,
    // another account and a shared record. The count of 1 and the missing gifts below show that
    // the nested call's own changes are gone.
    for (const Json& record : {server.readAccount("a"), server.readAccount("b"), server.sharedRecord(kRecords[0])})
        EXPECT_EQ(record["server_test"]["changes"], 2);
    EXPECT_EQ(countOf(server), 1);
    EXPECT_FALSE(server.readAccount("b")["server_test"].has("gifts"));
}

TEST(Accounts, RunsScheduledLinksOnceTheDiskHasRoom) {
    ServerHost host;
    TempFolder folder;
    LocalServer server(host.options(folder.file("accounts.db")));
    TestClient player(server, Channel::game);
    player.logIn("a");
    callLink(server, "test_count");
    {
        FullDisk full(4096);
        // The plan is made while it can't be saved. It must wait without being lost and without
        // running early.
        server.schedule("a", "test_count", Json::object());
        host.advance(5);
    }
    EXPECT_EQ(countOf(server), 1);
    // The plan is tried again after a delay, not at the moment when the disk has room.
    host.advance(15);
    EXPECT_EQ(countOf(server), 2);
    // The other order: this plan is made while the disk has room, and becomes due when its result
    // can't be saved.
    server.schedule("a", "test_count", Json::object());
    {
        FullDisk full(4096);
        host.advance(5);
    }
    EXPECT_EQ(countOf(server), 2);
    host.advance(60);
    EXPECT_EQ(countOf(server), 3);
}

TEST(Accounts, AnswersWhileAFullDiskKeepsAFailedPlan) {
    ServerHost host;
    TempFolder folder;
    LocalServer server(host.options(folder.file("accounts.db")));
    TestClient player(server, Channel::game);
    player.logIn("a");
    callLink(server, "test_count");
    // This link fails each time it runs. Its plan should be dropped after the failure, but on a
    // full disk the removal can't be saved.
    server.schedule("a", "test_throw", Json::object());
    // Counts the failures by the lines in the log that start with the link's name.
    const auto failures = [&] {
        return std::ranges::count_if(host.log, [](const std::string& line) { return line.starts_with("test_throw"); });
    };
    {
        FullDisk full(4096);
        host.advance(5);
        // In five seconds the plan has run once. The server must not run it again and again
        // because its removal failed.
        EXPECT_EQ(failures(), 1);
        EXPECT_EQ(callLink(server, "test_read")["code"], 0);
    }
    host.advance(60);
    // Once there is room, the plan may still need some time to go away. After this minute, the
    // number of failures must not grow any more.
    const auto failuresBefore = failures();
    host.advance(60);
    EXPECT_EQ(failures(), failuresBefore);
    EXPECT_EQ(countOf(server), 1);
}

TEST(Accounts, DeletesAnAccountWhosePlanRunsBeforeTheNextCommit) {
    ServerHost host;
    TempFolder folder;
    const std::string file = folder.file("accounts.db");
    {
        LocalServer server(host.options(file));
        {
            // The player's connection ends with this block, before the account is deleted.
            TestClient player(server, Channel::game);
            player.logIn("a");
            callLink(server, "test_count");
        }
        // The plan and the deletion follow each other with no time between them. When the plan
        // becomes due, it must not bring the account back by changing it.
        server.schedule("a", "test_count", Json::object());
        server.deleteAccount("a");
        host.advance(5);
    }
    EXPECT_FALSE(LocalServer(host.options(file)).hasPlayer("a"));
}

TEST(Accounts, RunsScheduledLinksOnceTheFileCanBeRead) {
    ServerHost host;
    TempFolder folder;
    const std::string file = folder.file("accounts.db");
    {
        LocalServer server(host.options(file));
        for (const char* accid : {"a", "b"}) {
            TestClient player(server, Channel::game);
            player.logIn(accid);
            callLink(server, "test_count", {}, identity(accid));
        }
    }
    // Nobody is connected, so the scheduled links are the only requests.
    LocalServer server(host.options(file));
    // The plan must not become due before the file is unreadable. Waiting for the disk takes up to
    // 500 seconds on the test's clock, which is less than these 600.
    const int64_t dueAt = host.now + 600'000;
    server.schedule("a", "test_give", {{"to", "b"}}, 600);
    callLink(server, "test_read");  // loads the account of a, but not that of b
    // Works out the rest of the time inside the function, after the waiting has moved the clock,
    // and goes one second beyond the due time. The plan then fails because the receiver's account
    // can't be read.
    withUnreadableFile(host, file, [&] { host.advance(double(dueAt - host.now) / 1000 + 1); });
    EXPECT_EQ(countOf(server), 1);
    host.advance(60);
    EXPECT_EQ(countOf(server), 2);
    EXPECT_EQ(server.readAccount("b")["server_test"]["gifts"], 1);
    // Making a plan must also work while the file can't be read. It runs after the file is back.
    withUnreadableFile(host, file, [&] { server.schedule("a", "test_count", Json::object()); });
    host.advance(60);
    EXPECT_EQ(countOf(server), 3);
}

TEST(Accounts, UndoesEverythingIfALinkFailsAfterItHasScheduledAnother) {
    ServerHost host;
    TempFolder folder;
    LocalServer server(host.options(folder.file("accounts.db")));
    TestClient a(server, Channel::game), b(server, Channel::game);
    a.logIn("a");
    b.logIn("b");
    for (const char* accid : {"a", "b"}) callLink(server, "test_count", {}, identity(accid));
    // The link plans another one before it throws, so the plan has to be undone along with its
    // other changes.
    EXPECT_EQ(callLink(server, "test_schedule_and_throw")["code"], ReplyCode::serverError);
    // This plan is independent and due after 100 seconds. It keeps the server's timers busy, so
    // the lost plan would have its chance to run if it were still stored somewhere.
    server.schedule("a", "test_count", Json::object(), 100);
    host.advance(60);
    for (const char* accid : {"a", "b"}) EXPECT_EQ(countOf(server, accid), 1) << accid;
    // Now 120 seconds have passed, and the independent plan has run once.
    host.advance(60);
    EXPECT_EQ(countOf(server), 2);
}

TEST(Accounts, RescuesReadableRecordsOfADamagedFile) {
    ServerHost host;
    TempFolder folder;
    const std::string file = folder.file("accounts.db");
    const auto name = [](int i) { return "player" + std::to_string(i); };
    const int count = 60;
    {
        // The server ends with this block, so the file is complete without a log.
        LocalServer server(host.options(file));
        for (int i = 0; i < count; ++i) {
            TestClient player(server, Channel::game);
            player.logIn(name(i));
            callLink(server, "test_count", {}, identity(name(i)));
        }
    }
    std::string intact;
    ASSERT_TRUE(readFile(file, intact));
    constexpr size_t kPage = 4096;
    // Overwrites the whole page that contains the position. The division rounds down to its start:
    // position 10,000 is in the page that starts at 2 * 4096 = 8192.
    const auto withBrokenPage = [&](size_t at) {
        return std::string(intact).replace(at / kPage * kPage, kPage, kPage, '\x7f');
    };
    // Each case says how many accounts must survive at least, and which text the log must contain.
    struct Case {
        std::string bytes;
        int minRescued;
        const char* logged;
    };
    // A page with accounts may cost up to two of the 60, and a file that lacks its last hundredth
    // up to three. The header, the table's root and the index have no records of their own, so
    // nothing may be lost with them.
    for (const Case& c : {Case{withBrokenPage(intact.find("\"accid\":\"player7\"")), count - 2, "player7"},
                          {withBrokenPage(0), count, "0 are lost"},          // the file's header
                          {withBrokenPage(kPage), count, "0 are lost"},      // the root of the table
                          {withBrokenPage(2 * kPage), count, "0 are lost"},  // the index of the names
                          {intact.substr(0, intact.size() * 99 / 100), count - 3, "are lost: "}}) {
        std::ofstream(file, std::ios::binary) << c.bytes;
        host.log.clear();
        {
            LocalServer server(host.options(file));
            int rescued = 0;
            // Counts an account just if its value is right, so an account that was made anew
            // doesn't count as rescued.
            for (int i = 0; i < count; ++i) rescued += countOf(server, name(i)) == 1;
            EXPECT_GE(rescued, c.minRescued);
            EXPECT_THAT(host.log, Contains(HasSubstr(c.logged)));
            EXPECT_EQ(callLink(server, "test_count", {}, identity(name(1)))["data"]["count"], 2);
        }
        host.log.clear();
        // A second start must find a sound file with the new change in it, and has nothing to log.
        EXPECT_EQ(countOf(LocalServer(host.options(file)), name(1)), 2);
        EXPECT_THAT(host.log, IsEmpty());
    }
    // Each of the five damaged files is kept beside the new one. The first has no number and still
    // its full size, and the last has the number 5.
    EXPECT_EQ(std::filesystem::file_size(file + ".broken"), intact.size());
    EXPECT_TRUE(std::filesystem::exists(file + ".broken5"));
}

// The game tells data of several servers apart by this id. The clock goes on while the server answers.
TEST(Accounts, KeepTheIdOfTheirFile) {
    ServerHost host;
    TempFolder folder;
    const auto idOf = [&](const char* file) {
        ServerOptions options = host.options(folder.file(file));
        // Each look at the clock moves it by a millisecond. An id that was made from the time
        // again at each request or start would differ.
        options.nowMillis = [&host] { return ++host.now; };
        LocalServer server(options);
        return callLink(server, "userInfo")["data"]["serverId"].integer();
    };
    const int64_t home = idOf("home.db");
    EXPECT_GT(home, 0);
    // The second call starts a new server with the same file, so the id must come from there.
    EXPECT_EQ(idOf("home.db"), home);
    EXPECT_NE(idOf("friend.db"), home);
}

// Earlier servers kept the number of coins in `pass`, and the bag had the total of all coins ever won. Each night of the
// festival had a list of numbers.
TEST(Accounts, ConvertsOlderAccounts) {
    ServerHost host;
    TempFolder folder;
    const std::string file = folder.file("accounts.db");
    {
        LocalServer older(host.options(file));
        TestClient player(older, Channel::game);
        player.logIn("a");
        callLink(older, "txz_get_info");
        // Builds an account in the old form: 12 coins are left, while the bag says 90, the total
        // ever won.
        older.account("a").ensure("pass").set("coin", 12);
        older.account("a").ensure("bag").set("45015", 90);
        // The old form of a night is a list of numbers. The festival lies far in the past, so the
        // current server must end it without stumbling over the list.
        older.account("a").set("festival", {{"month", -20}, {"from", {{"1", Json::list({-1, 0, 0, 0})}}}});
        callLink(older, "test_count");  // saves the account
    }
    LocalServer current(host.options(file));
    // The bag must have the 12 coins that are left, not the 90. The link has to give the same
    // number.
    EXPECT_EQ(current.readAccount("a")["bag"]["45015"], 12);
    EXPECT_EQ(callLink(current, "txz_get_info")["data"]["coin"], 12);
    EXPECT_EQ(callLink(current, "mail_index")["code"], 0);
    EXPECT_EQ(current.readAccount("a")["festival"]["ended"], true);
}

TEST(Accounts, KeepsTheOldFileIfTheDiskIsFullDuringARescue) {
    ServerHost host;
    TempFolder folder;
    const std::string file = folder.file("accounts.db");
    const auto name = [](int i) { return "player" + std::to_string(i); };
    const int count = 60;
    std::string damaged;
    Json oldFile;  // the JSON file of an earlier server
    {
        LocalServer server(host.options(file));
        for (int i = 0; i < count; ++i) {
            // Each account gets diamonds from a payment, at least 60, by which the test recognizes
            // it later.
            callLink(server, "pay", {{"productId", 1}}, identity(name(i)));
            // Collects the accounts in one JSON object by accid, the form in which earlier servers
            // kept them.
            oldFile.set(name(i), server.readAccount(name(i)));
        }
    }
    ASSERT_TRUE(readFile(file, damaged));
    damaged.replace(0, 4096, 4096, '\x7f');
    // Both files need a new database before the server can start: the damaged one for its rescue
    // and the JSON file for its conversion.
    for (const std::string& bytes : {damaged, oldFile.dump()}) {
        folder.write("accounts.db", bytes);
        {
            const RoomForLogs full;
            // The new database can't be filled. The server must fail to start instead of going on
            // with a part of the players.
            EXPECT_THROW(LocalServer{host.options(file)}, std::runtime_error);
        }
        std::string content;
        // The old file is the one complete source, so it must be unchanged, byte for byte, after
        // the failed attempt.
        EXPECT_TRUE(readFile(file, content) && content == bytes);
        // The next start has room and finds the same file, so it can bring back all accounts.
        const LocalServer server(host.options(file));
        int rescued = 0;
        for (int i = 0; i < count; ++i) rescued += server.readAccount(name(i))["wallet"]["diamonds"].integer() >= 60;
        EXPECT_EQ(rescued, count);
    }
}

// After a power failure, the log of the newer file is still there, and the old copy doesn't match it.
TEST(Accounts, RescuesACopyThatWasPutBackBesideANewerLog) {
    ServerHost host;
    TempFolder folder;
    const std::string file = folder.file("accounts.db"), copy = folder.file("copy"), log = folder.file("log");
    const auto name = [](int i) { return "player" + std::to_string(i); };
    const int count = 40;
    // Each payment gets its own request id by moving the clock on, so it isn't taken for a
    // repetition of an earlier one.
    const auto play = [&](LocalServer& server, int from, int to, int step = 1) {
        for (int i = from; i < to; i += step) {
            callLink(server, "pay", {{"productId", 1}, {"requestId", std::to_string(host.now++)}}, identity(name(i)));
            callLink(server, "test_count", {}, identity(name(i)));
        }
    };
    {
        LocalServer server(host.options(file));
        play(server, 0, count);
    }
    // The copy is made after the first server has ended, so it has one count for each of the 40
    // players.
    std::filesystem::copy_file(file, copy);
    {
        LocalServer server(host.options(file));
        // Each round has one more player than the one before. The file grows and its pages change,
        // so the copy no longer fits the log that is written later.
        for (int i = 0; i < 8; ++i) play(server, 0, count + i);
        settle(host);
        // After the earlier log has been moved into the file, every third player plays again. The
        // log then has pages for these changes, but not the whole database.
        play(server, 1, count, 3);
        // The log must be copied while the server runs, because the last connection to a database
        // removes it on closing.
        std::filesystem::copy_file(file + "-wal", log);
    }
    for (const bool full : {false, true}) {
        SCOPED_TRACE(full);
        const auto overwrite = std::filesystem::copy_options::overwrite_existing;
        // Puts the mismatched pair in place anew for each round, since the first round has
        // repaired it.
        std::filesystem::copy_file(copy, file, overwrite);
        std::filesystem::copy_file(log, file + "-wal", overwrite);
        if (full) {
            // The first attempt at the rescue fails for lack of room. It must leave the copy and
            // the log as they are, so that the next start can still use both.
            FullDisk disk(std::filesystem::file_size(file) / 2);
            EXPECT_THROW(LocalServer{host.options(file)}, std::runtime_error);
        }
        host.log.clear();
        LocalServer server(host.options(file));
        EXPECT_THAT(host.log, Contains(HasSubstr("0 are lost")));
        // A count may come from the copy or from the log. It must not be below the value of the
        // copy.
        for (int i = 0; i < count; ++i) EXPECT_GE(countOf(server, name(i)), 1) << i;
    }
}

// The log has only the first page of the account `a`. Together with the copy's second page, it would look like a
// complete record.
TEST(Accounts, IgnoresRecordsMixedFromACopyAndANewerLog) {
    ServerHost host;
    TempFolder folder;
    const std::string file = folder.file("accounts.db"), copy = folder.file("copy"), log = folder.file("log");
    {
        LocalServer server(host.options(file));
        for (const char* accid : {"a", "b", "c"}) callLink(server, "pay", {{"productId", 1}}, identity(accid));
    }
    // Puts `early` at the start of the record and `late` behind 8000 digits, so the two lie on
    // different pages of 4096 bytes. `substr` removes the opening brace of the old text, since the
    // new beginning brings its own.
    EXPECT_EQ(runIn(file,
                    "update records set record = '{\"early\":1,' || substr(json_set(record, '$.long', "
                    "printf('%08000d', 0), '$.late', 1), 2) where accid = 'a'"),
              SQLITE_OK);
    std::filesystem::copy_file(file, copy);
    sqlite3* database = nullptr;
    sqlite3_open(file.c_str(), &database);
    // The first change reaches the file with the checkpoint, which also empties the log. What
    // follows stays in the log: a part of `a`, a text for `b` that isn't JSON, and a complete
    // newer record of `c`.
    for (const char* change :
         {"update records set record = json_set(record, '$.late', 2) where accid = 'a'",
          "pragma wal_checkpoint(truncate)",
          "update records set record = json_set(record, '$.early', 2) where accid = 'a'",
          "update records set record = 'half' where accid = 'b'",
          "update records set record = json_set(record, '$.wallet.diamonds', 7000) where accid = 'c'"})
        EXPECT_EQ(sqlite3_exec(database, change, nullptr, nullptr, nullptr), SQLITE_OK);
    // Copies the log before the connection is closed, because closing moves its contents into the
    // file and removes it.
    std::filesystem::copy_file(file + "-wal", log);
    sqlite3_close(database);
    std::filesystem::rename(copy, file);
    std::filesystem::rename(log, file + "-wal");
    const LocalServer server(host.options(file));
    // A mixture would have `early` 2 from the log and `late` 1 from the copy. Both must be 1, as
    // in the copy.
    EXPECT_EQ(server.readAccount("a")["early"].integer(), 1);
    EXPECT_EQ(server.readAccount("a")["late"].integer(), 1);
    // The log's record for `b` isn't usable, so the copy's record counts. That of `c` is complete,
    // so the newer one wins over the copy.
    EXPECT_GE(server.readAccount("b")["wallet"]["diamonds"].integer(), 60);
    EXPECT_EQ(server.readAccount("c")["wallet"]["diamonds"].integer(), 7000);
}

TEST(Accounts, DoesNotReplaceAnUnreadableFileIfToldNotTo) {
    ServerHost host;
    TempFolder folder;
    ServerOptions options = host.options(folder.file("accounts.db"));
    options.resetIfUnreadable = false;
    // A missing file is no unreadable file: a first start must work with this option too.
    EXPECT_NO_THROW(LocalServer{options});
    // An empty database beside a log isn't a first start, because the log shows that there were
    // players.
    folder.write("accounts.db-wal", "of players");
    for (std::string bytes :
         {std::string(), std::string("{\"a\": {\"wal"), "SQLite format 3" + std::string(9000, '\0')}) {
        folder.write("accounts.db", bytes);
        // Tries twice, because a first attempt that leaves something behind could let the second
        // one start with no players.
        for (int start = 1; start <= 2; ++start) EXPECT_THROW(LocalServer{options}, std::runtime_error);
        std::string content;
        EXPECT_TRUE(readFile(options.accountFile, content));
        EXPECT_EQ(content, bytes);
    }
}

TEST(Accounts, RefusesToStartWithoutPermissionForTheFile) {  // for example, after `sudo` has created it as root
    ServerHost host;
    TempFolder folder;
    const ServerOptions options = host.options(folder.file("accounts.db"));
    // The journal has the newer count. The server must read both, and the journal has the last
    // word.
    folder.write("accounts.db", R"({"a": {"server_test": {"count": 1}}})");  // the format of earlier servers
    folder.write("accounts.db.journal", R"({"a": {"server_test": {"count": 2}}})");
    const auto start = [&] { LocalServer{options}; };
    const auto expectRefusal = [&](const std::string& file) {
        const UnreadableFile closed(file);
        EXPECT_THAT(start, ThrowsMessage<std::runtime_error>(HasSubstr(file + " cannot be opened: ")));
    };
    // If the server ignored a journal that it can't open, it would start with the count 1 and lose
    // the newer one.
    expectRefusal(options.accountFile + ".journal");
    // The first start continues from the journal's 2 and gives 3. The second continues from the
    // converted file and gives 4, so the old journal isn't applied again.
    for (int count = 3; count <= 4; ++count) {
        expectRefusal(options.accountFile);
        LocalServer server(options);
        EXPECT_EQ(callLink(server, "test_count")["data"]["count"], count);
    }
    const std::string lock = options.accountFile + ".lock";
    const LocalServer running(options);
    // Closes the lock of a running server. The refused start must neither replace nor remove it,
    // or the last check would find the file free.
    chmod(lock.c_str(), 0);
    expectRefusal(options.accountFile);
    chmod(lock.c_str(), 0600);
    EXPECT_THROW(start(), AccountsInUse) << "a refused server must not touch the lock of the running one";
}

TEST(Accounts, RefusesASecondServerIfTheLockCannotBeOpened) {
    ServerHost host;
    TempFolder folder;
    const ServerOptions options = host.options(folder.file("accounts.db"));
    { LocalServer{options}; }
    const UnreadableFile lock(options.accountFile + ".lock");
    // A lock that can't be opened doesn't stop the first server. The second one must still notice
    // that the accounts are in use.
    const LocalServer server(options);
    EXPECT_THROW(LocalServer{options}, AccountsInUse);
}

TEST(Accounts, StartsAfterAFirstStartOnAFullDisk) {
    // The sizes end the first start at different points: before the first byte, within the first
    // page, at its end, and some pages later.
    for (const rlim_t room : {0, 1, 1000, 4096, 5000, 8192, 12'000, 20'000, 40'000}) {
        ServerHost host;
        TempFolder folder;
        ServerOptions options = host.options(folder.file("accounts.db"));
        // An unfinished file of the failed start must not count as an unreadable file with
        // players, or the server would refuse to start from then on.
        options.resetIfUnreadable = false;
        // With enough room the start succeeds, with less it throws. Either is fine here, as the
        // starts below are what counts.
        try {
            FullDisk full(room);
            LocalServer server(options);
        } catch (const std::exception&) {
        }
        // The first start must work whatever is left of the attempt. The second gives 2 and so
        // proves that the first has saved its change.
        for (int64_t start = 1; start <= 2; ++start) {
            LocalServer server(options);
            TestClient player(server, Channel::game);
            player.logIn("a");
            EXPECT_EQ(callLink(server, "test_count")["data"]["count"], start) << room;
        }
    }
}

TEST(Accounts, SurvivesAClockThatIsSetBack) {
    constexpr int64_t kDay = 24 * 3600'000, kWeek = 7 * kDay;
    ServerHost host;
    LocalServer server(host.options());
    const auto isAllowed = [&] { return callLink(server, "test_pace")["data"]["allowed"].flag(); };
    EXPECT_TRUE(isAllowed());
    EXPECT_FALSE(isAllowed());
    // The last call now lies a day in the future. The limit still holds at first, but must count
    // from the new time: after 11 seconds a call is allowed, not after a day.
    host.now -= kDay;
    EXPECT_FALSE(isAllowed());
    host.now += 11'000;
    EXPECT_TRUE(isAllowed());

    const int64_t start = host.now;
    closedWeeks = 0;
    struct Case {
        int week, closed;
    };
    // A week that comes again isn't closed twice: 0, 1, 0, 1 gives two in total. The jump from 2
    // to 500 closes one period, not 498. After the return to 2, the weeks 2 and 3 close nothing,
    // and closing goes on with week 4.
    for (const Case& c : {Case{0, 1}, {1, 2}, {0, 2}, {1, 2}, {2, 3}, {500, 4}, {2, 4}, {3, 4}, {4, 5}}) {
        host.now = start + c.week * kWeek;
        closeSharedPeriods(server);
        EXPECT_EQ(closedWeeks, c.closed) << c.week;
    }

    // A day that comes twice has only one list.
    for (int day : {10, 11, 10, 12, 13, 14}) {
        host.now = start + day * kDay;
        addScore(server.account("a"), "endless", 100 + day, host.now);
        EXPECT_TRUE(server.save());
        // Day 10 comes a second time after day 11. Its list must have the account once, even
        // though it has scored on both visits.
        EXPECT_EQ(server.rankedList("endless day " + std::to_string(periodAt(Period::day, host.now)) + " ").size(), 1);
    }
}

// Cooldowns have their normal length, and stamina grows again, once the clock is right.
TEST(Accounts, EndsCooldownsThatBeganWhileTheClockWasAhead) {
    constexpr int64_t kHour = 3600'000;
    for (const int64_t ahead : {5 * kHour, 24 * kHour}) {
        ServerHost host;
        ServerOptions options = host.options();
        options.veterans = true;
        LocalServer server(options);
        TestClient player(server, Channel::game), other(server, Channel::game);
        player.logIn("a"), other.logIn("b");
        server.account("a").ensure("wallet").set("diamonds", 100'000);
        // Clears the messages first, so an earlier answer can't count. A refusal comes with a
        // different id than the request, so it gives false.
        const auto isAnswered = [&](int message, const Json& body = Json::object()) {
            player.messages.clear();
            player.send(message, body);
            return std::ranges::any_of(player.messages, [&](const auto& entry) { return entry.first == message; });
        };
        const auto succeeds = [&](const char* name, const Json& params) {
            return callLink(server, name, params)["code"] == 0;
        };
        // The second player founds a family, which gives the first one something to join.
        other.send(Messages::FAMILY_CREATE, {{"familyName", "星星"}, {"styles", Json::object()}});
        const Json home{{"familyIndex", server.account("b")["familyId"]}};
        // Each action has a cooldown and tells whether it was allowed. The family is joined and
        // left again in one step, so the same action can be tried later from the same state.
        const std::pair<const char*, std::function<bool()>> actions[] = {
            {"free food value", [&] { return succeeds("foodValueReceive", {}); }},
            {"a revival card",
             [&] {
                 return succeeds("seeAdGetReward", {{"id", 1}});
             }},
            {"an invitation",
             [&] {
                 return isAnswered(Messages::Invitation, {{"accid", "b"}, {"gameModel", "rank"}});
             }},
            {"families for all", [&] { return isAnswered(Messages::FAMILY_FAST_APPLY); }},
            {"a family", [&] { return isAnswered(Messages::FAMILY_JOIN, home) && isAnswered(Messages::FAMILY_QUIT); }},
        };
        // The clock runs ahead while the cooldowns begin, so their start lies in the future once
        // it is right again.
        host.now += ahead;
        const auto power = [&] { return callLink(server, "classic_index")["data"]["power"]["power"].integer(); };
        // Starting a stage comes before the first reading, so the stamina has room to grow at the
        // end.
        callLink(server, "classic_start", {{"stage", 1}});
        const int64_t before = power();
        for (const auto& [name, run] : actions) EXPECT_TRUE(run()) << name;
        // The second attempt at the same moment must fail. This shows that the cooldowns work at
        // all, without which the success after the correction would mean nothing.
        for (const auto& [name, run] : actions) EXPECT_FALSE(run()) << name;
        host.now -= ahead;
        // Called for its effect, not for its value: the server sees the corrected clock here, so
        // the stamina can grow from this time on instead of waiting for the future one.
        power();
        // A start in the future must not block an action for 5 or 24 hours. The attempts right
        // after these are refused again, so the new cooldowns count from the right time.
        for (const auto& [name, run] : actions) EXPECT_TRUE(run()) << name;
        for (const auto& [name, run] : actions) EXPECT_FALSE(run()) << name;
        host.now += kHour;
        // One hour on the corrected clock must be enough for growth. Compared with the value from
        // the time ahead, the stamina would otherwise still stand still.
        EXPECT_GT(power(), before);
    }
}
