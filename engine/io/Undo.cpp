#include "engine/io/Undo.h"

#include <algorithm>
#include <utility>

constinit thread_local Undo* Undo::innermost_ = nullptr;

Undo::Undo(Json& record, std::function<void()> first) : record_(record), onFirstWrite_(std::move(first)) {
    innermost_ = this;
}

void Undo::keep(std::string_view part) {
    if (onFirstWrite_) std::exchange(onFirstWrite_, nullptr)();
    if (!parts_.contains(part)) parts_.emplace(part, record_[part]);
}

Json Undo::before(std::initializer_list<const char*> parts) const {
    if (std::ranges::none_of(parts, [this](const char* part) { return parts_.contains(part); })) return {};
    Json all = Json::object();
    for (const char* part : parts) {
        const auto kept = parts_.find(part);
        all.set(part, kept == parts_.end() ? record_[part] : kept->second);
    }
    return all;
}

bool Undo::changed() const {
    return std::ranges::any_of(parts_, [this](const auto& one) { return !(one.second == record_[one.first]); });
}

void Undo::rollBack() {
    for (const auto& [part, was] : std::exchange(parts_, {})) {
        if (was.exists()) record_.set(part, was);
        else record_.erase(part);
    }
    parts_.clear();
}
