#pragma once
// Whether what is asked for together has come.

#include <functional>
#include <string>

namespace Machine {
// Runs `ask`. Each request to the server that it makes is told to `heard` once it has been answered, after its own
// callback: whether it went well, and how many are still on their way.
void watch(const std::function<void()>& ask, std::function<void(bool well, int left)> heard);
}  // namespace Machine
