#pragma once
// Counts what is done of late, by what and who: features/RateLimits.h limits it by this.

#include <cstdint>
#include <map>
#include <string>

class LocalServer;

class RateLimiter {
public:
    explicit RateLimiter(LocalServer&) {}
    // It is done once more. False: too often.
    bool count(const std::string& what, int times, int64_t milliseconds, int64_t now);

private:
    struct Span {
        int64_t until = 0;
        int count = 0;
    };
    std::map<std::string, Span> spans_ = {};
    size_t cleanupThreshold_ = 0;  // from so many on it is worth looking which are over
};
