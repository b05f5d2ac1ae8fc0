#pragma once
// The file that keeps the server's records, each as a text by its name. What is written together is there after a crash,
// or none of it is; and a record costs the same, however many others there are.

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
    ~Store();
    static bool is(const std::string& file);  // one of this kind

    void each(const std::function<void(const Name& name, std::string text)>& take);  // may throw Damage
    std::string read(const Name& name);                                              // "": there is none
    bool write(const std::vector<Entry>& entries);                                   // all of them, or false
    // What was written survives a power cut, too, in a moment: the disk is waited for on another thread. False: it is busy
    // with what came before.
    bool settle();

private:
    using Statement = std::unique_ptr<sqlite3_stmt, int (*)(sqlite3_stmt*)>;
    Statement prepare(const char* sql);
    bool run(const char* sql);

    std::string file_;
    std::unique_ptr<sqlite3, int (*)(sqlite3*)> data_;
    Statement read_, put_, erase_;
    std::future<int> settling_;  // how much the disk still had to take
};
