/*
 * Tracks the requests begun within one ask() call. Each awaited() there adds one to the count and
 * returns a callback that reports to `heard`.
 */
#include "src/base/hub/Asked.h"

#include <memory>
#include <utility>

namespace {
struct Watch {
    std::function<void(bool well, int left)> heard;
    int left = 0, failed = 0;
};
std::shared_ptr<Watch> watching;
}  // namespace

namespace Asked {
void watch(const std::function<void()>& ask, std::function<void(bool well, int left)> heard) {
    // The destructor restores the outer watch, even on an exception, so watches can nest.
    struct Before {
        std::shared_ptr<Watch> watch = watching;
        ~Before() { watching = watch; }
    } before;
    watching = std::make_shared<Watch>(Watch{std::move(heard)});
    ask();
}

std::function<void(bool)> awaited() {
    if (!watching) return {};
    ++watching->left;
    return [watch = watching, ended = std::make_shared<bool>(false), good = std::make_shared<bool>(true)](bool well) {
        if (!std::exchange(*ended, true)) --watch->left;
        // Callbacks may report twice: false adds 1 to failed, a later true takes it off.
        watch->failed += int(!well) - int(!std::exchange(*good, well));
        watch->heard(watch->failed == 0, watch->left);
    };
}
}  // namespace Asked
