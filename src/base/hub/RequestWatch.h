#pragma once
// Whether what is asked for together has come, by links or messages.

#include <functional>

namespace RequestWatch {
// Runs `ask`. Whenever one of the requests to a server that it makes has ended, `heard` is told after its own callback: whether
// all has gone well so far, and how many are still on their way.
void run(const std::function<void()>& ask, std::function<void(bool well, int left)> heard);

// For what sends a request: to be called at its end, and once more when an answer comes all the same after it had been given
// up. Null when nobody wants to know.
std::function<void(bool well)> addRequest();
}  // namespace RequestWatch
