/*
 * Keeps, for each thread, a table from watched records to the Undos that watch them. A record
 * reports its writes and erasures to `noteWrite` and `noteErase`, which pass them on to each Undo
 * in the table for that record. An Undo copies a member only at its first report, so later writes
 * never replace the original. `before`, `changed` and `rollBack` then set these copies against the
 * record as it is now.
 */
#include "engine/io/Undo.h"

#include <algorithm>
#include <unordered_map>
#include <utility>

namespace {
using Watchers = std::unordered_multimap<const Json*, Undo*>;  // by the record that they watch

Watchers& watchers() {
    thread_local Watchers all;
    return all;
}
}  // namespace

Undo::Undo(Json& record, std::function<void()> onFirstWrite) : record_(record), onFirstWrite_(std::move(onFirstWrite)) {
    watchers().emplace(&record, this);
    record.watched_ = true;
}

Undo::~Undo() {
    // The search below has no test for the end. It relies on the constructor's entry, so an Undo
    // must be destroyed on the thread that created it.
    auto [watcher, end] = watchers().equal_range(&record_);
    while (watcher->second != this) ++watcher;
    watchers().erase(watcher);
    // Another Undo may still watch this record, so the mark goes only with the last one.
    record_.watched_ = watchers().contains(&record_);
}

void Undo::noteWrite(const Json& record, std::string_view member) {
    const auto [first, end] = watchers().equal_range(&record);
    for (auto watcher = first; watcher != end; ++watcher) watcher->second->saveOriginal(member);
}

void Undo::noteErase(const Json& record, std::string_view member) {
    noteWrite(record, member);
    const auto [first, end] = watchers().equal_range(&record);
    for (auto watcher = first; watcher != end; ++watcher) watcher->second->saveOrder();
}

void Undo::saveOriginal(std::string_view member) {
    if (onFirstWrite_) {
        // Emptied before the call, so that a callback which writes to this record doesn't start
        // itself again.
        const auto callback = std::exchange(onFirstWrite_, nullptr);
        callback();
    }
    // A member that doesn't exist yet is saved as absent, which tells `rollBack` to erase it.
    if (!originals_.contains(member)) originals_.emplace(member, record_[member]);
}

void Undo::saveOrder() {
    if (!order_.empty()) return;
    for (const auto& [name, value] : record_.members()) order_.push_back(name);
}

Json Undo::before(std::initializer_list<const char*> members) const {
    if (std::ranges::none_of(members, [this](const char* member) { return originals_.contains(member); })) return {};
    Json result = Json::object();
    for (const char* member : members) {
        const auto original = originals_.find(member);
        result.set(member, original == originals_.end() ? record_[member] : original->second);
    }
    return result;
}

bool Undo::changed() const {
    return std::ranges::any_of(originals_,
                               [this](const auto& entry) { return !(entry.second == record_[entry.first]); });
}

bool Undo::areIdentical(const Json& a, const Json& b) { return a.exists() == b.exists() && a.dump() == b.dump(); }

void Undo::rollBack() {
    // The erasures below can fill `order_` through `saveOrder`. This copy is still empty if
    // nothing was erased before, and then no sorting is needed.
    const std::vector<std::string> order = order_;
    // The loop runs over a detached map, because `set` and `erase` report back and add to
    // `originals_` meanwhile.
    for (const auto& [member, original] : std::exchange(originals_, {})) {
        if (!original.exists()) record_.erase(member);
        else if (!areIdentical(original, record_[member])) record_.set(member, original);
    }
    if (!order.empty()) record_.sortMembers(order);
    originals_.clear();  // `set` and `erase` have saved the members again
    order_.clear();
}
