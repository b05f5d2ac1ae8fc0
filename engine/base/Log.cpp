#include "engine/base/Log.h"

#include <atomic>
#include <cstdio>
#include <mutex>
#include <set>

#include "engine/base/Guard.h"

namespace {
std::mutex lock;  // threads of the network may have something to say, too
std::function<void(std::string_view)> sink;
std::set<std::string, std::less<>> told;
std::atomic<int> warned = 0;
std::function<void(const std::string&, const std::string&)> onFailure;
int failed = 0;

void print(std::string_view line) {
    std::string safe = Log::masked(line);
    std::lock_guard hold(lock);
    if (sink) return sink(safe);
    std::fprintf(stderr, "%s\n", safe.c_str());
}
}  // namespace

namespace Log {
void info(std::string_view text) { print(text); }
void warn(std::string_view text) {
    ++warned;
    print("warning: " + std::string(text));
}
void warnOnce(std::string_view key, std::string_view text) {
    {
        std::lock_guard hold(lock);
        if (!told.emplace(key).second) return;
    }
    warn(text);
}
void setSink(std::function<void(std::string_view)> to) {
    std::lock_guard hold(lock);
    sink = std::move(to);
}
int warnings() { return warned; }
void reset() {
    std::lock_guard hold(lock);
    told.clear();
    warned = 0;
}
}  // namespace Log

void setFailureHandler(std::function<void(const std::string&, const std::string&)> handler) {
    onFailure = std::move(handler);
}

int failures() { return failed; }

void reportFailure(const char* where, const char* what) {
    ++failed;
    Log::warn(std::string("failure in ") + where + ": " + what);
    static bool reporting = false;  // a report that fails is not reported
    if (!onFailure || reporting) return;
    reporting = true;
    try {
        onFailure(where, what);
    } catch (...) {
    }
    reporting = false;
}
