#pragma once
// Repeating calls that outlive every screen. Schedules of a node are made on the node itself (Node::every).
// The first call comes after one interval, with the seconds since the last call. The remainder is kept: 0.01 s fires
// five times in three ticks, ten times a tick at most. 0: every tick.

#include <functional>

namespace Schedule {
int every(double seconds, std::function<void(double)> fn);
int after(double seconds, std::function<void()> fn);  // once
void cancel(int handle);                              // harmless for a spent handle, also from inside the call
}  // namespace Schedule
