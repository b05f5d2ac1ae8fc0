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
    struct Ways {
        std::function<void(const std::string&)> log;
        std::function<void(Json&)> fill;                           // makes a fresh record
        std::function<void(const Json&, const EnterList&)> lists;  // on which lists it stands
        std::function<bool(const std::string& accid)> online;
        bool beginsAnew = true;  // when there is a file of which nothing can be read; else `load` throws
    };

    Accounts(std::string file, Ways ways) : file_(std::move(file)), ways_(std::move(ways)) {}
    ~Accounts();
    // Throws when there can be no file, or another server holds it.
    void load();

    // All throw when the file can't be read just now.
    Json& get(const std::string& accid);   // to be written: made when missing; stays where it is
    Json& held(const std::string& accid);  // the same, but for `touch`, which comes before the writing
    void touch(const std::string& accid) { touched_.insert({accid, ""}); }
    const Json& look(const std::string& accid);  // only read; absent when there is nobody
    bool has(const std::string& accid) const { return players_.count(accid) > 0; }
    void forget(const std::string& accid);
    Json& shared(const std::string& name);  // belongs to nobody; absent before it is written, and to be forgotten
    const Json& lookShared(const std::string& name) const;
    std::vector<std::string> sharedNames(const std::string& start) const;
    const Ranking& list(const std::string& name);
    int64_t listed(const std::string& name, const std::string& accid);
    // Any name can come and ask. Its record is a guest's, in memory for a while, until somebody has played with it.
    bool keeps(const std::string& accid) const;
    void keep(const std::string& accid);
    bool owns(const std::string& accid, const std::string& token);  // the first token that comes takes the record
    std::string ownerOf(const std::string& token);                  // "" when nobody
    bool book();      // writes what has been asked for since and differs; a crash of the program can't undo it
    void takeBack();  // what could not be booked
    bool whole();     // false: that could not be read, and nothing is answered before it can
    bool settle();    // nor can a power cut, soon after this. False: ask again in a moment
    bool saveAll();   // also what was written through a reference of long ago

private:
    using Entry = std::pair<const std::string, Ranking>;
    using Places = std::vector<std::pair<Entry*, int64_t>>;  // on lists
    struct Player {
        Json record = {};  // absent while it is only in the file
        Json made = {};    // a resident's as it was made: only what has changed is saved
        bool kept = false;
        size_t written = 0;  // digest of what stands in the file; 0: nothing
        Places lists = {};
    };
    struct Common {
        Json record = {};
        size_t written = 0;
    };

    void lock();
    void replace(const std::string& made);
    void takeOver();
    void rescue();
    void read();
    Json fresh(const std::string& accid) const;
    std::string toKeep(const Store::Name& place) const;
    static Places once(Places all);
    void enlist(const std::string& accid, const Json& record);

    std::string file_;
    Ways ways_;
    int lock_ = -1;
    std::unique_ptr<Store> store_;  // null: in memory only
    bool writes_ = true;            // the last time it went well
    bool moves_ = true;             // ... from the log into the file
    bool spoiled_ = false;          // what is touched is still to be taken back
    std::unordered_map<std::string, Player> players_;
    std::map<std::string, Common> shared_;
    std::unordered_map<std::string, Ranking> lists_;
    std::deque<std::string> guests_;  // who came anew, the first first
    std::deque<std::string> loaded_;  // whose records are in memory and in the file
    std::set<Store::Name> touched_;   // asked for since the last booking
};

// A migration: what a feature has kept in another form, it brings over as a saved record is read. What is of today stays.
// What takes more than the one record, be it the time, is brought over where it is used.
struct KeptBefore {
    explicit KeptBefore(void (*bringOver)(Json& record));
};

std::string sha256(std::string_view text);                         // lower-case hex
bool writeWhole(const std::string& file, std::string_view bytes);  // the old file stays when it fails
bool readWhole(const std::string& file, std::string& bytes);
