#pragma once
// The players' records and the one file that keeps them. Every record belongs to the login token that first came with
// it; those of the residents belong to nobody.

#include <functional>
#include <map>
#include <string>
#include <string_view>
#include <vector>

#include "server/LocalServer.h"

class Accounts {
public:
    using Log = std::function<void(const std::string&)>;

    // `fill` makes a fresh record.
    Accounts(std::string file, Log log, std::function<void(Json&)> fill);
    ~Accounts();
    // A file that another server holds is left to it, and these accounts live in memory. What a saved record lacks of a
    // fresh one is filled in, so that it can play what was built since.
    void load();

    Json& get(const std::string& accid);  // made when missing; stays where it is
    bool has(const std::string& accid) const { return records_.count(accid) > 0; }
    void forget(const std::string& accid) { records_.erase(accid), made_.erase(accid); }
    std::vector<std::string> ids() const;  // the residents' too, once they have been asked for
    Json& shared(const std::string& name) { return shared_[name]; }  // belongs to nobody; absent before it is written
    bool owns(const std::string& accid, const std::string& token);  // the first token that comes takes the record
    std::string ownerOf(const std::string& token) const;            // "" when nobody
    bool save();                                                    // written aside, checked, then renamed

private:
    bool lock();
    Json fresh(const std::string& accid) const;
    Json toKeep(const std::string& accid, const Json& record) const;

    std::string file_, saved_;
    int lock_ = -1;
    Log log_;
    std::function<void(Json&)> fill_;
    std::map<std::string, Json> records_;
    std::map<std::string, Json> shared_;
    std::map<std::string, Json> made_;  // the residents' as they were made: only what has changed is saved
};

std::string sha256(std::string_view text);                         // lower-case hex
bool writeWhole(const std::string& file, std::string_view bytes);  // the old file stays when it fails
bool readWhole(const std::string& file, std::string& bytes);
