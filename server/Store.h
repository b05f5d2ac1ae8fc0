#pragma once
// The database that keeps the server's records, each as a text by its name. What is written together is there after a crash,
// or none of it is; and a record costs the same, however many others there are.
//
// What is written lies in a log beside the file until it is moved there. While there is a Store, its process must not open
// the file by any other way: closing it would take the locks away by which other programs, a backup or a viewer, leave the
// log alone.

#include <functional>
#include <future>
#include <memory>
#include <stdexcept>
#include <string>
#include <utility>
#include <vector>

struct sqlite3;
struct sqlite3_stmt;

class Store {
public:
    using Name = std::pair<std::string, std::string>;  // a player's id and "", or "" and the name of what is nobody's
    struct Entry {
        Name name;
        std::string text;  // "": there is none any more
    };

    struct Damage : std::runtime_error {
        using std::runtime_error::runtime_error;
    };

    explicit Store(std::string file);  // throws when there can't be one, Damage when it is none
    ~Store();                          // moves the log into the file
    void skipCheckpointOnClose();      // ... or not: of a damaged file, it may be another's
    static void checkpointFile(const std::string& file);
    static bool isStore(const std::string& file);  // one of this kind
    struct Lost {
        std::vector<Name> names = {};
        bool hasUnnamed = false;  // there may be more, whose names are lost, too
    };
    // Reads what can be read of a damaged file, each record by itself; `take` says whether it is sound.
    static Lost rescue(const std::string& file, std::function<bool(const Name&, std::string text)> take);

    void each(const std::function<void(const Name& name, std::string text)>& take);  // may throw Damage
    std::string read(const Name& name);             // "": there is none; throws when nobody can tell
    bool write(const std::vector<Entry>& entries);  // all of them, or false
    // Moves what was written into the file itself and waits for the disk, on another thread: only then does it survive a
    // power cut, too. False: not all of it is there yet, ask again in a moment. Throws when it has failed; asking again tries
    // again.
    bool checkpoint();

private:
    using Statement = std::unique_ptr<sqlite3_stmt, int (*)(sqlite3_stmt*)>;
    Statement prepare(const char* sql);
    bool run(const char* sql);
    struct CheckpointResult {
        bool complete = true;
        int blockedPages = 0;  // so many pages are in a log that somebody still reads
        std::string failure = {};
    };
    void advanceCheckpoint();
    CheckpointResult runCheckpoint() const;

    using Connection = std::unique_ptr<sqlite3, int (*)(sqlite3*)>;
    std::string file_;
    Connection data_, checkpointer_;
    Statement read_, put_, erase_;
    int logPages_ = 0;           // pages in it
    bool checkpointed_ = false;  // all that was written, or it is under way
    std::future<CheckpointResult> runningCheckpoint_;
    CheckpointResult lastCheckpoint_;
};
