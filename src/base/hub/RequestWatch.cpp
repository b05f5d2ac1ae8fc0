#include "src/base/hub/RequestWatch.h"

#include <memory>
#include <utility>

namespace {
struct Watch {
    std::function<void(bool succeeded, int pending)> onProgress;
    int pending = 0, failed = 0;
};
std::shared_ptr<Watch> currentWatch;

struct RequestState {
    bool hasEnded = false, hasFailed = false;
};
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
    return [watch = currentWatch, request = std::make_shared<RequestState>()](bool succeeded) {
        if (!request->hasEnded) --watch->pending;
        if (request->hasFailed) --watch->failed;  // a late reply replaces the failure
        if (!succeeded) ++watch->failed;
        *request = {.hasEnded = true, .hasFailed = !succeeded};
        watch->onProgress(watch->failed == 0, watch->pending);
    };
}
}  // namespace RequestWatch
