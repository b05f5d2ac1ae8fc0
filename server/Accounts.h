#pragma once
// Keeps the players' accounts and the server's shared records, and saves them in a database. An account belongs to the
// login token that first used it. The accounts of residents have no token. Only recently used accounts stay in memory.

#include <deque>
#include <functional>
#include <map>
#include <memory>
#include <set>
#include <stdexcept>
#include <string>
#include <string_view>
#include <unordered_map>
#include <utility>
#include <vector>

#include "engine/io/Json.h"
#include "engine/io/Undo.h"
#include "server/Ranking.h"
#include "server/Store.h"

// Thrown if another server has the same file open. Each of them would overwrite the other's changes.
struct AccountsInUse : std::runtime_error {
    using std::runtime_error::runtime_error;
};

class Accounts {
public:
    struct Options {
        std::function<void(const std::string&)> log;
        std::function<void(Json&)> fill;                                // adds what a new account has
        std::function<void(Json&)> migrate;                             // converts older data of a loaded account
        std::function<void(const Json&, const EnterList&)> enterLists;  // enters an account on the ranked lists
        std::function<bool(const std::string& accid)> isOnline;         // accounts of these players stay in memory
        // Replaces a file in which nothing can be read by a new one. Otherwise, `load` throws.
        bool resetIfUnreadable = true;
    };

    Accounts(std::string file, Options options) : file_(std::move(file)), options_(std::move(options)) {}
    ~Accounts();
    // Throws if the file can't be created or read, or if another server uses it.
    void load();

    // Returns an account for writing, and creates it if it is missing. The reference is valid until the account is
    // unloaded or deleted. This and the next functions throw Store::Failure if the file can't be read at the moment.
    Json& get(const std::string& accid);
    Json& getWithoutTouch(const std::string& accid);  // like `get`, but call `watch` before the account is written
    // Lets the innermost Savepoint watch an account that is in memory. Returns the changes since the savepoint.
    const Undo& watch(const std::string& accid);
    const Json& readAccount(const std::string& accid);  // absent if there is no such account
    bool has(const std::string& accid) const { return players_.count(accid) > 0; }
    void deleteAccount(const std::string& accid);  // not while there is a Savepoint
    // Returns a record for writing that belongs to no player. To delete the record, set it to absent.
    Json& shared(const std::string& name);
    const Json& sharedRecord(const std::string& name) const;
    std::vector<std::string> sharedNames(const std::string& prefix) const;
    const Ranking& rankedList(const std::string& name);
    int64_t valueOnList(const std::string& name, const std::string& accid);
    // A login with an unknown id creates a guest account. It exists only in memory, and only for a while, until
    // `makePermanent`.
    bool isPermanent(const std::string& accid) const;
    void makePermanent(const std::string& accid);
    bool authenticate(const std::string& accid, const std::string& token);  // a new account takes the first token
    std::string accidOfToken(const std::string& token);                     // "" if there is none
    // Writes all touched records that have changed. A crash of the program can't lose them afterwards. Returns false if
    // the file can't be written. Then the changes are only in memory, and the next call tries again.
    bool commit();
    // Protects committed changes from a power failure, too, and unloads accounts that were not used lately. Returns
    // false if the disk has not finished. Then call it again after a moment.
    bool checkpoint();
    // Commits all records in memory, including changes made through references that were kept from earlier calls.
    bool saveAll();
    int64_t residentWriteCount() const { return residentWriteCount_; }

    class Savepoint;
    // Calls `fn` after each rollback, until the outermost savepoint ends. It can correct values that were computed from
    // changes that are now undone.
    void whenUndone(std::function<void()> fn);

private:
    using NamedList = std::pair<const std::string, Ranking>;
    // The ranked lists that an account is on, each with the account's value there.
    using ListEntries = std::vector<std::pair<NamedList*, int64_t>>;
    struct Player {
        Json record = {};    // absent while it is only in the file
        Json original = {};  // a resident's initial account; only differences from it are saved
        bool permanent = false;
        size_t savedDigest = 0;  // 0 if nothing is saved
        ListEntries lists = {};
    };
    struct SharedRecord {
        Json record = {};
        size_t savedDigest = 0;
    };

    void lock();
    void replaceDamagedFile(const std::string& newFile);
    void migrateOldFile();
    void rescue();
    void read();
    void touch(const std::string& accid);
    Json newAccount(const std::string& accid) const;
    std::string recordToSave(const Store::Name& recordName) const;
    static ListEntries withoutDuplicates(ListEntries entries);
    void updateLists(const std::string& accid, const Json& record);

    std::string file_;
    Options options_;
    int lock_ = -1;
    std::unique_ptr<Store> store_;  // null if there is no file
    bool lastCommitOk_ = true;      // after a failure, further ones are not logged
    bool lastCheckpointOk_ = true;  // the same for `checkpoint`
    std::unordered_map<std::string, Player> players_;
    std::map<std::string, SharedRecord> shared_;
    std::unordered_map<std::string, Ranking> lists_;
    std::deque<std::string> guests_;  // ids of new accounts, the oldest first
    // Ids of accounts that are both in memory and in the file, and can therefore be unloaded.
    std::deque<std::string> loaded_;
    std::set<Store::Name> touched_;  // since the last commit
    int64_t residentWriteCount_ = 0;
    Savepoint* savepoint_ = nullptr;  // the innermost one
    std::vector<std::function<void()>> whenUndone_;
};

// Remembers all accounts and shared records as they are when it is created, and can restore them. To do so, it watches
// each record that is opened for writing during its lifetime. Savepoints may be nested. If an inner one ends, the outer
// one can still undo its changes.
class Accounts::Savepoint {
public:
    explicit Savepoint(Accounts& accounts);
    ~Savepoint();
    Savepoint(const Savepoint&) = delete;
    Savepoint& operator=(const Savepoint&) = delete;

    // Restores the records to the byte. References to a record stay valid. References to its parts stay valid if the
    // record had not changed. For an account, it is enough that this member had not changed.
    void rollBack();

private:
    friend class Accounts;
    struct WatchedAccount {
        WatchedAccount(Accounts& accounts, const std::string& accid, Player& player);
        Undo undo;
        bool wasPermanent;
    };
    const Undo& watch(const std::string& accid);
    void watchShared(const std::string& name, const Json& record) { sharedRecords_.try_emplace(name, record); }

    Accounts& owner_;
    Savepoint* const outer_;
    const int64_t residentWritesBefore_;
    const std::set<Store::Name> touchedBefore_;  // empty for an inner savepoint
    std::map<std::string, WatchedAccount> accounts_;
    std::set<std::string> newAccounts_;
    std::map<std::string, Json> sharedRecords_;  // as they were
};

std::string sha256(std::string_view text);                                  // lower-case hex
bool writeFileAtomically(const std::string& file, std::string_view bytes);  // keeps the old file if it fails
bool readFile(const std::string& file, std::string& bytes);
