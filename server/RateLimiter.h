#pragma once
// Counts how often something was done lately. features/RateLimits.h uses it to limit requests.

#include <cstdint>
#include <map>
#include <string>

class LocalServer;

class RateLimiter {
public:
    explicit RateLimiter(LocalServer&) {}
    // Counts an action once more. Returns false if it was done more than `times` times within `milliseconds`.
    bool count(const std::string& action, int times, int64_t milliseconds, int64_t now);

private:
    struct Span {
        int64_t until = 0;
        int count = 0;
    };
    std::map<std::string, Span> spans_ = {};
    size_t cleanupThreshold_ = 0;  // expired spans are removed when there are more than this
};
