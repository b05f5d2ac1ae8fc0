#pragma once
// Undoes changes of a record, as in a transaction. It copies a member of the record before that member is first
// written. So reading costs nothing, however large the record is.
//
//     Undo undo(account);
//     ...
//     if (failed) undo.rollBack();
//
// It sees only writes on its own thread, and only through references that were taken after it was created. An Undo may
// be created while another one exists, also for the same record.

#include <functional>
#include <map>
#include <string>
#include <string_view>

#include "engine/io/Json.h"

class Undo {
public:
    explicit Undo(Json& record, std::function<void()> onFirstWrite = {});  // called before the first write
    ~Undo() { innermost_ = outer_; }
    Undo(const Undo&) = delete;
    Undo& operator=(const Undo&) = delete;

    // Returns an object with these members as they were; absent if none was written.
    Json before(std::initializer_list<const char*> members) const;
    bool changed() const;  // true if a member now has another value
    void rollBack();

    // Called by the record before it returns a member for writing.
    static void noteWrite(const Json& record, std::string_view member) {
        for (Undo* undo = innermost_; undo; undo = undo->outer_)
            if (&undo->record_ == &record) undo->saveOriginal(member);
    }

private:
    void saveOriginal(std::string_view member);

    static thread_local Undo* innermost_;
    Json& record_;
    std::function<void()> onFirstWrite_;
    std::map<std::string, Json, std::less<>> originals_;
    Undo* outer_ = innermost_;
};
