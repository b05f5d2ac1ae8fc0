#pragma once
// The server's database. It stores each record as a text under its name. Records that are written together are either
// all saved or none of them, also after a crash. The time for a record doesn't depend on the number of records.
//
// New data is in a log beside the file until a checkpoint moves it into the file. While a Store exists, its process
// must not open the file in any other way. Closing it would release the locks that keep other programs, such as a
// backup or a viewer, away from the log.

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
    using Name = std::pair<std::string, std::string>;  // {accid, ""} for an account, {"", name} for a shared record
    struct Entry {
        Name name;
        std::string text;  // "" deletes the record
    };

    // Thrown if the file is damaged or is no database.
    struct Damage : std::runtime_error {
        using std::runtime_error::runtime_error;
    };

    // Thrown if a record can't be read or written at the moment. It may work later.
    struct Failure : std::runtime_error {
        using std::runtime_error::runtime_error;
    };

    explicit Store(std::string file);  // throws if the file can't be opened
    ~Store();                          // moves the log into the file
    // For a damaged file: leaves the log alone, because it may belong to another file.
    void skipCheckpointOnClose();
    static void checkpointFile(const std::string& file);  // moves the log into the file
    static bool isStore(const std::string& file);         // whether the file is an SQLite database
    struct Lost {
        std::vector<Name> names = {};
        bool hasUnnamed = false;  // there may be more lost records, whose names can't be read
    };
    // Reads all records of a damaged file that are still readable. `take` returns whether a record is valid.
    static Lost rescue(const std::string& file, std::function<bool(const Name&, std::string text)> take);

    void each(const std::function<void(const Name& name, std::string text)>& take);  // may throw Damage
    std::string read(const Name& name);             // "" if there is no such record; may throw Failure
    bool write(const std::vector<Entry>& entries);  // writes all of them, or none and returns false
    // Moves the written data into the file itself and waits for the disk, on another thread. Only then does the data
    // survive a power failure. Returns false if it has not finished. Then call it again after a moment. Throws if it
    // has failed. The next call tries again.
    bool checkpoint();

private:
    using Statement = std::unique_ptr<sqlite3_stmt, int (*)(sqlite3_stmt*)>;
    Statement prepare(const char* sql);
    bool run(const char* sql);
    struct CheckpointResult {
        bool complete = true;
        int blockedPages = 0;  // pages that can't be moved yet, because another program still reads the log
        std::string failure = {};
    };
    void advanceCheckpoint();
    CheckpointResult runCheckpoint() const;

    using Connection = std::unique_ptr<sqlite3, int (*)(sqlite3*)>;
    std::string file_;
    Connection data_, checkpointer_;
    Statement read_, put_, erase_;
    int logPages_ = 0;           // size of the log in pages
    bool checkpointed_ = false;  // a checkpoint for all written data has been started
    std::future<CheckpointResult> runningCheckpoint_;
    CheckpointResult lastCheckpoint_;
};
