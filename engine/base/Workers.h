#pragma once
// A thread pool: short pieces of work beside the main thread, on a few threads that live as long as the program. They begin
// in the order of asking, so a piece may wait for the result of an earlier one.

#include <functional>
#include <future>
#include <memory>
#include <optional>

namespace Workers {
void run(std::function<void()> work);
bool runQueuedJob();  // the main thread does one that waits; false when none does
// For who is about to copy the program, as the copy has no threads: none is at work when this returns, and from
// `runSynchronously` on, called there, all work is done at once.
void waitUntilIdle();
void runSynchronously();

// What the work holds is let go before its result is there: whoever waits for it is the last holder.
template <class Work>
auto runAsync(Work work) {
    using Result = decltype(work());
    auto promise = std::make_shared<std::promise<Result>>();
    auto future = promise->get_future();
    run([promise, work = std::optional(std::move(work))]() mutable {
        Result made = (*work)();
        work.reset();
        promise->set_value(std::move(made));
    });
    return future;
}
}  // namespace Workers
