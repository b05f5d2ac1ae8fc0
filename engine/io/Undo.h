#pragma once
// Makes a transaction of what is written into a record: what it was like before can be brought back. Each part is copied as
// it is first asked for to be written: whoever only reads pays nothing, however large the record is.
//
//     Undo undo(account);
//     ...
//     if (failed) undo.takeBack();
//
// It sees what happens on its own thread while it lives, and may have others inside it. What was reached before it began is
// not seen.

#include <functional>
#include <map>
#include <string>
#include <string_view>

#include "engine/io/Json.h"

class Undo {
public:
    explicit Undo(Json& record, std::function<void()> first = {});  // `first`: called before the first writing
    ~Undo() { innermost_ = outer_; }
    Undo(const Undo&) = delete;
    Undo& operator=(const Undo&) = delete;

    Json before(std::initializer_list<const char*> parts) const;  // these as they were; absent when none was written
    bool changed() const;
    void rollBack();

    // By the record itself.
    static void noteWrite(const Json& record, std::string_view part) {
        for (Undo* one = innermost_; one; one = one->outer_)
            if (&one->record_ == &record) one->keep(part);
    }

private:
    void keep(std::string_view part);

    static thread_local Undo* innermost_;
    Json& record_;
    std::function<void()> onFirstWrite_;
    std::map<std::string, Json, std::less<>> parts_;
    Undo* outer_ = innermost_;
};
