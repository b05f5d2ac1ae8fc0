#pragma once
// Short pieces of work beside the main thread: a few threads that live as long as the program. What runs there touches
// nothing but its own data.

#include <functional>
#include <future>

namespace Workers {
void run(std::function<void()> job);
bool help();  // does one waiting job here; false when none waits

template <class F>
auto result(F work) {
    auto task = std::make_shared<std::packaged_task<decltype(work())()>>(std::move(work));
    auto future = task->get_future();
    run([task] { (*task)(); });
    return future;
}
// The result, lending a hand meanwhile.
template <class T>
T get(std::future<T>& future) {
    while (future.wait_for(std::chrono::seconds(0)) != std::future_status::ready && help()) {}
    return future.get();
}
}  // namespace Workers
