#pragma once
// Reports when all requests that were sent together have ended.

#include <functional>

namespace RequestWatch {
// Calls `sendRequests`, and watches the requests and messages to servers that it sends. After each reply has been
// handled, calls `onProgress` with whether all replies so far were successful, and how many are still missing.
void run(const std::function<void()>& sendRequests, std::function<void(bool succeeded, int pending)> onProgress);

// For code that sends a request: adds it to the current watch. Call the returned function when the request has ended,
// and once more if the reply comes after a timeout. Null if nothing is being watched.
std::function<void(bool succeeded)> addRequest();
}  // namespace RequestWatch
