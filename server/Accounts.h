#pragma once
// The players' records and the file that keeps them. Every record belongs to the login token that first came with it;
// those of the residents belong to nobody. What has changed is added to a journal beside the file, which is folded into
// it at the start and when it has grown.

#include <deque>
#include <functional>
#include <map>
#include <set>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "server/LocalServer.h"

class Accounts {
public:
    using Log = std::function<void(const std::string&)>;

    // `fill` makes a fresh record; `online` tells who is here.
    Accounts(std::string file, Log log, std::function<void(Json&)> fill,
             std::function<bool(const std::string& accid)> online);
    ~Accounts();
    // A file that another server holds is left to it, and these accounts live in memory. What a saved record lacks of a
    // fresh one is filled in, so that it can play what was built since.
    void load();

    Json& get(const std::string& accid);         // to be written: made when missing; stays where it is
    const Json& look(const std::string& accid);  // only read; absent when there is nobody
    bool has(const std::string& accid) const { return records_.count(accid) > 0; }
    void forget(const std::string& accid);
    std::vector<std::string> ids() const;   // the residents' too, once they have been asked for
    Json& shared(const std::string& name);  // belongs to nobody; absent before it is written
    const Json& lookShared(const std::string& name) const;
    // Any name can come and ask. Its record is a guest's, in memory for a while, until somebody has played with it.
    bool keeps(const std::string& accid) const { return kept_.count(accid) > 0; }
    void keep(const std::string& accid) { kept_.insert(accid); }
    bool owns(const std::string& accid, const std::string& token);  // the first token that comes takes the record
    std::string ownerOf(const std::string& token) const;            // "" when nobody
    bool book();     // writes what has been asked for since and differs; a crash of the program can't undo it
    void settle();   // nor can a power cut, after this
    bool saveAll();  // also what was written through a reference of long ago

private:
    using Place = std::pair<std::string, std::string>;  // a player's id, or kShared and a name

    bool lock();
    void take(const Json& saved);
    void touch(Place place) {
        if (!file_.empty()) touched_.insert(std::move(place));
    }
    Json& held(const std::string& accid);
    bool append(const std::string& line);
    void fold();
    Json fresh(const std::string& accid) const;
    Json toKeep(const Place& place) const;

    std::string file_;
    int lock_ = -1, journal_ = -1;
    size_t fileSize_ = 0, journalSize_ = 0;
    Log log_;
    std::function<void(Json&)> fill_;
    std::function<bool(const std::string&)> online_;
    std::map<std::string, Json> records_;
    std::map<std::string, Json> shared_;
    std::map<std::string, Json> made_;  // the residents' as they were made: only what has changed is saved
    std::set<std::string> kept_;
    std::deque<std::string> guests_;   // who came anew, the first first
    std::set<Place> touched_;          // asked for since the last writing
    std::map<Place, size_t> written_;  // digests of what stands in the file or the journal
};

// What a feature has kept in another form before, it brings over as a saved record is read. What is of today it leaves alone.
struct KeptBefore {
    explicit KeptBefore(void (*bringOver)(Json& record));
};

std::string sha256(std::string_view text);                         // lower-case hex
bool writeWhole(const std::string& file, std::string_view bytes);  // the old file stays when it fails
bool readWhole(const std::string& file, std::string& bytes);
