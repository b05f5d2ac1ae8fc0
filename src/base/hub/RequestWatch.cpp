#include "src/base/hub/RequestWatch.h"

#include <memory>
#include <utility>

namespace {
struct Watch {
    std::function<void(bool succeeded, int pending)> onProgress;
    int pending = 0, failed = 0;
};
std::shared_ptr<Watch> currentWatch;
}  // namespace

namespace RequestWatch {
void run(const std::function<void()>& sendRequests, std::function<void(bool succeeded, int pending)> onProgress) {
    struct RestoreWatch {
        std::shared_ptr<Watch> previous = currentWatch;
        ~RestoreWatch() { currentWatch = previous; }
    } restore;
    currentWatch = std::make_shared<Watch>(Watch{std::move(onProgress)});
    sendRequests();
}

std::function<void(bool)> addRequest() {
    if (!currentWatch) return {};
    ++currentWatch->pending;
    return [watch = currentWatch, ended = std::make_shared<bool>(false),
            good = std::make_shared<bool>(true)](bool succeeded) {
        if (!std::exchange(*ended, true)) --watch->pending;
        watch->failed += int(!succeeded) - int(!std::exchange(*good, succeeded));
        watch->onProgress(watch->failed == 0, watch->pending);
    };
}
}  // namespace RequestWatch
