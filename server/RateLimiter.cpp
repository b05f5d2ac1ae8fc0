#include "server/RateLimiter.h"

#include <algorithm>

bool RateLimiter::count(const std::string& what, int times, int64_t milliseconds, int64_t now) {
    constexpr size_t kMany = 10'000;
    if (spans_.size() > std::max(kMany, cleanupThreshold_)) {
        std::erase_if(spans_, [now](const auto& one) { return one.second.until <= now; });
        cleanupThreshold_ = 2 * spans_.size();  // else very many who come anew cost each call a look at all of them
    }
    Span& span = spans_[what];
    if (span.until <= now) span = {now + milliseconds, 0};
    return ++span.count <= times;
}
