#pragma once
// Measures the time from the start of a process to its first frame, and its memory. It starts a child process for this,
// as only a new process has empty caches.

#include <string_view>

namespace FirstFrame {
bool isChild(std::string_view argument);
int play(std::string_view argument);  // runs in the child process
}  // namespace FirstFrame
