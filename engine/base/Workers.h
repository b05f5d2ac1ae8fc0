#pragma once
// Runs short jobs in a pool of threads, which live as long as the program. Jobs start in the order of the calls, so a
// job may wait for the result of an earlier one.

#include <functional>
#include <future>
#include <memory>
#include <optional>

namespace Workers {
void run(std::function<void()> work);
bool runQueuedJob();  // runs a queued job in the calling thread; false if there is none
// For a program that forks, since the child process has no threads. Before the fork, the parent calls `waitUntilIdle`,
// which returns when no job is queued or running. The child calls `runSynchronously`: from then on, `run` returns after
// its job is done.
void waitUntilIdle();
void runSynchronously();

// Runs `work` in the pool, and returns a future for its result. The objects that `work` has captured are released
// before the result is available.
template <class Work>
auto runAsync(Work work) {
    using Result = decltype(work());
    auto promise = std::make_shared<std::promise<Result>>();
    auto future = promise->get_future();
    run([promise, work = std::optional(std::move(work))]() mutable {
        Result result = (*work)();
        work.reset();
        promise->set_value(std::move(result));
    });
    return future;
}
}  // namespace Workers
