#pragma once
// Holds a callback that the game gives to the engine. The callback stays alive while it runs, so it may remove its own
// node or replace itself. If it throws an exception, only this call ends.

#include <functional>
#include <memory>
#include <utility>

#include "engine/base/Guard.h"

template <class F>
class Handler {
public:
    void set(std::function<F> fn) { fn_ = fn ? std::make_shared<std::function<F>>(std::move(fn)) : nullptr; }
    void copy(const Handler& from) { set(from.fn_ ? *from.fn_ : std::function<F>()); }
    explicit operator bool() const { return fn_ != nullptr; }
    template <class... Args>
    void call(const char* where, Args&&... args) const {
        if (auto held = fn_) guarded(where, [&] { (*held)(std::forward<Args>(args)...); });
    }

private:
    std::shared_ptr<std::function<F>> fn_;
};
