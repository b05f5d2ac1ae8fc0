#include "server/RateLimiter.h"

#include <algorithm>

bool RateLimiter::count(const std::string& action, int times, int64_t milliseconds, int64_t now) {
    constexpr size_t kMany = 10'000;
    if (spans_.size() > std::max(kMany, cleanupThreshold_)) {
        std::erase_if(spans_, [now](const auto& entry) { return entry.second.until <= now; });
        // Otherwise, with very many new entries, each call would search all of them.
        cleanupThreshold_ = 2 * spans_.size();
    }
    Span& span = spans_[action];
    if (span.until <= now) span = {now + milliseconds, 0};
    return ++span.count <= times;
}
