#pragma once
// Containers for the handlers that features register (Feature.h). To add a handler, call the container like a function:
// `on.match(handler)`, `on.hall(name, handler)`.

#include <functional>
#include <map>
#include <string>
#include <tuple>
#include <utility>
#include <vector>

// Handlers that are all called, in the order in which they were added. A row can have other values before the handler,
// such as the seconds of `on.residentHabit(seconds, handler)`. To read the rows:
//
//     for (const auto& [seconds, handler] : handlers.residentHabit) ...
//     for (const auto& [handler] : handlers.match) ...
template <class... Parts>
class HandlerList {
public:
    void operator()(Parts... parts) { rows_.emplace_back(std::move(parts)...); }

    bool empty() const { return rows_.empty(); }
    auto begin() const { return rows_.begin(); }
    auto end() const { return rows_.end(); }

private:
    std::vector<std::tuple<Parts...>> rows_;
};

// Handlers by name or number, sorted by it. Each key has one handler. If a second one is added, it is ignored, and its
// key is added to `duplicates()`, which the server logs.
template <class Key, class Handler>
class HandlerMap {
public:
    void operator()(const Key& key, Handler handler) {
        if (!handlers_.emplace(key, std::move(handler)).second) duplicates_.push_back(key);
    }

    const Handler* find(const Key& key) const {  // null if there is none
        const auto found = handlers_.find(key);
        return found == handlers_.end() ? nullptr : &found->second;
    }
    const std::vector<Key>& duplicates() const { return duplicates_; }
    auto begin() const { return handlers_.begin(); }
    auto end() const { return handlers_.end(); }

private:
    std::map<Key, Handler> handlers_;
    std::vector<Key> duplicates_;
};
