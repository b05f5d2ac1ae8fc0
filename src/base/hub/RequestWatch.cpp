/*
 * Counts the requests made while `ask` runs. Each function from `addRequest` shares ownership of
 * its watch, so it can still report after `run` has returned.
 */
#include "src/base/hub/RequestWatch.h"

#include <memory>
#include <utility>

namespace {
struct Watch {
    std::function<void(bool well, int left)> onProgress;
    int left = 0, failed = 0;
};
std::shared_ptr<Watch> currentWatch;
}  // namespace

namespace RequestWatch {
void run(const std::function<void()>& ask, std::function<void(bool well, int left)> heard) {
    // The destructor restores the outer watch even if `ask` throws, so runs can be nested.
    struct Before {
        std::shared_ptr<Watch> watch = currentWatch;
        ~Before() { currentWatch = watch; }
    } before;
    currentWatch = std::make_shared<Watch>(Watch{std::move(heard)});
    ask();
}

std::function<void(bool)> addRequest() {
    if (!currentWatch) return {};
    ++currentWatch->left;
    return
        [watch = currentWatch, ended = std::make_shared<bool>(false), good = std::make_shared<bool>(true)](bool well) {
            if (!std::exchange(*ended, true)) --watch->left;
            // A late success takes back its failure: false adds 1 - 0, then true adds 0 - 1.
            watch->failed += int(!well) - int(!std::exchange(*good, well));
            watch->onProgress(watch->failed == 0, watch->left);
        };
}
}  // namespace RequestWatch
