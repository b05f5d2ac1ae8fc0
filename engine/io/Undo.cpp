#include "engine/io/Undo.h"

#include <algorithm>
#include <utility>

constinit thread_local Undo* Undo::innermost_ = nullptr;

Undo::Undo(Json& record, std::function<void()> onFirstWrite) : record_(record), onFirstWrite_(std::move(onFirstWrite)) {
    innermost_ = this;
}

void Undo::saveOriginal(std::string_view member) {
    if (onFirstWrite_) {
        const auto callback = std::exchange(onFirstWrite_, nullptr);
        callback();
    }
    if (!originals_.contains(member)) originals_.emplace(member, record_[member]);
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

void Undo::rollBack() {
    for (const auto& [member, original] : std::exchange(originals_, {})) {
        if (original.exists()) record_.set(member, original);
        else record_.erase(member);
    }
    originals_.clear();  // `set` and `erase` have saved the members again
}
