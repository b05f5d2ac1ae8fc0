#pragma once
// Undoes changes of a record, as in a transaction. It copies a member of the record before that member is first
// written. So reading costs nothing, however large the record is.
//
//     Undo undo(account);
//     ...
//     if (failed) undo.rollBack();
//
// It sees only writes on its own thread, and only through references that were taken after it was created. It doesn't
// see an assignment to the whole record. Several Undos may watch the same record, and they may end in any order.

#include <functional>
#include <map>
#include <string>
#include <string_view>
#include <vector>

#include "engine/io/Json.h"

class Undo {
public:
    explicit Undo(Json& record, std::function<void()> onFirstWrite = {});  // called before the first write
    ~Undo();
    Undo(const Undo&) = delete;
    Undo& operator=(const Undo&) = delete;

    // Returns an object with these members as they were; absent if none was written.
    Json before(std::initializer_list<const char*> members) const;
    bool changed() const;  // true if a member now has another value
    // Restores the record to the byte, also the order of its members. References to unchanged members stay valid.
    void rollBack();
    // Returns false also for equal values whose members have another order, and for null and absent.
    static bool areIdentical(const Json& a, const Json& b);

private:
    friend class Json;
    // Called by a watched record before it returns a member for writing, and before it erases one.
    static void noteWrite(const Json& record, std::string_view member);
    static void noteErase(const Json& record, std::string_view member);
    void saveOriginal(std::string_view member);
    void saveOrder();

    Json& record_;
    std::function<void()> onFirstWrite_;
    std::map<std::string, Json, std::less<>> originals_;
    std::vector<std::string> order_;  // the names of the members before one was erased; empty if none was
};
