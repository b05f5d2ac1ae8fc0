#pragma once
// Whether what is asked for together has come, by links or messages.

#include <functional>

namespace Asked {
// Runs `ask`. For each request to a server that it makes, `heard` is told once it has ended, after its own callback:
// whether it went well, and how many others are still on their way.
void watch(const std::function<void()>& ask, std::function<void(bool well, int left)> heard);

// For what sends a request: to be called at its end. Null when nobody wants to know.
std::function<void(bool well)> awaited();
}  // namespace Asked
