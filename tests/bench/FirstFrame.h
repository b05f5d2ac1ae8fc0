#pragma once
// From the start of a process to its first frame, and the memory it then holds: measured on a child process, since only
// a fresh one starts cold.

#include <string_view>

namespace FirstFrame {
bool isChild(std::string_view word);
int play(std::string_view word);  // the child's part
}  // namespace FirstFrame
