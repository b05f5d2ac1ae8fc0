#pragma once
// The players' records and the file that keeps them. Every record belongs to the login token that first came with it;
// those of the residents belong to nobody. In memory are those that were asked for of late.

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
#include "server/Ranking.h"
#include "server/Store.h"

// Two servers that save the same file would each undo what the other has booked.
struct AccountsInUse : std::runtime_error {
    using std::runtime_error::runtime_error;
};

class Accounts {
public:
    struct Options {
        std::function<void(const std::string&)> log;
        std::function<void(Json&)> fill;                                // makes a fresh record
        std::function<void(const Json&, const EnterList&)> enterLists;  // on which lists it stands
        std::function<bool(const std::string& accid)> isOnline;
        bool resetIfUnreadable = true;  // when there is a file of which nothing can be read; else `load` throws
    };

    Accounts(std::string file, Options ways) : file_(std::move(file)), options_(std::move(ways)) {}
    ~Accounts();
    // Throws when there can be no file, or another server holds it.
    void load();

    // All throw when the file can't be read just now.
    Json& get(const std::string& accid);              // to be written: made when missing; stays where it is
    Json& getWithoutTouch(const std::string& accid);  // the same, but for `touch`, which comes before the writing
    void touch(const std::string& accid) { touched_.insert({accid, ""}); }
    const Json& readAccount(const std::string& accid);  // only read; absent when there is nobody
    bool has(const std::string& accid) const { return players_.count(accid) > 0; }
    void deleteAccount(const std::string& accid);
    Json& shared(const std::string& name);  // belongs to nobody; absent before it is written, and to be forgotten
    const Json& sharedRecord(const std::string& name) const;
    std::vector<std::string> sharedNames(const std::string& start) const;
    const Ranking& rankedList(const std::string& name);
    int64_t valueOnList(const std::string& name, const std::string& accid);
    // Any name can come and ask. Its record is a guest's, in memory for a while, until somebody has played with it.
    bool isPermanent(const std::string& accid) const;
    void makePermanent(const std::string& accid);
    bool authenticate(const std::string& accid,
                      const std::string& token);         // the first token that comes takes the record
    std::string accidOfToken(const std::string& token);  // "" when nobody
    bool commit();            // writes what has been asked for since and differs; a crash of the program can't undo it
    void rollBack();          // what could not be booked
    bool ensureConsistent();  // false: that could not be read, and nothing is answered before it can
    bool checkpoint();        // nor can a power cut, soon after this. False: ask again in a moment
    bool saveAll();           // also what was written through a reference of long ago

private:
    using NamedList = std::pair<const std::string, Ranking>;
    using ListEntries = std::vector<std::pair<NamedList*, int64_t>>;  // on lists
    struct Player {
        Json record = {};    // absent while it is only in the file
        Json original = {};  // a resident's as it was made: only what has changed is saved
        bool permanent = false;
        size_t savedDigest = 0;  // digest of what stands in the file; 0: nothing
        ListEntries lists = {};
    };
    struct SharedRecord {
        Json record = {};
        size_t savedDigest = 0;
    };

    void lock();
    void replaceDamagedFile(const std::string& made);
    void migrateOldFile();
    void rescue();
    void read();
    Json newAccount(const std::string& accid) const;
    std::string recordToSave(const Store::Name& place) const;
    static ListEntries withoutDuplicates(ListEntries all);
    void updateLists(const std::string& accid, const Json& record);

    std::string file_;
    Options options_;
    int lock_ = -1;
    std::unique_ptr<Store> store_;  // null: in memory only
    bool lastCommitOk_ = true;      // the last time it went well
    bool lastCheckpointOk_ = true;  // ... from the log into the file
    bool rollBackPending_ = false;  // what is touched is still to be taken back
    std::unordered_map<std::string, Player> players_;
    std::map<std::string, SharedRecord> shared_;
    std::unordered_map<std::string, Ranking> lists_;
    std::deque<std::string> guests_;  // who came anew, the first first
    std::deque<std::string> loaded_;  // whose records are in memory and in the file
    std::set<Store::Name> touched_;   // asked for since the last booking
};

// A migration: what a feature has kept in another form, it brings over as a saved record is read. What is of today stays.
// What takes more than the one record, be it the time, is brought over where it is used.
struct Migration {
    explicit Migration(void (*bringOver)(Json& record));
};

std::string sha256(std::string_view text);                                  // lower-case hex
bool writeFileAtomically(const std::string& file, std::string_view bytes);  // the old file stays when it fails
bool readFile(const std::string& file, std::string& bytes);
