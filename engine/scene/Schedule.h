#pragma once
// Timers that belong to no node and outlive every screen. For those of a node, use Node::every and Node::after.
//
// `every` calls `fn` for the first time after `seconds`, and passes `seconds` to it. If `seconds` is 0, it calls `fn`
// in each tick and passes the tick's length. Intervals may be shorter than a tick: 0.01 s gives five calls in three
// ticks. More than ten calls in a tick are dropped.

#include <functional>

namespace Schedule {
int every(double seconds, std::function<void(double)> fn);
int after(double seconds, std::function<void()> fn);  // once
void cancel(int handle);                              // does nothing if the timer has ended; `fn` may call it
}  // namespace Schedule
