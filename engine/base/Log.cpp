/*
 * Sends each line through `print`, which masks it and then passes it to the sink, or else to the
 * file, the console or both. One mutex guards the targets and the set of keys already warned
 * about. Failures of handlers take the same path as warnings, and are then passed on to the
 * failure handler.
 */
#include "engine/base/Log.h"

#include <atomic>
#include <cstdio>
#include <mutex>
#include <set>

#include "engine/base/FileOwner.h"
#include "engine/base/Guard.h"

namespace {
std::mutex mutex;  // also locked by the threads of the network and of the thread pool
std::function<void(std::string_view)> sink;
constexpr long kMaxFileBytes = 50'000'000;  // a larger log file is emptied
std::string fileName;
std::FILE* file = nullptr;
std::set<std::string, std::less<>> warnedKeys;
std::atomic<int> loggedWarnings = 0;
std::function<void(const std::string&, const std::string&)> onFailure;
int reportedFailures = 0;

void write(const std::string& line) {
    // If the file can't be reopened, `file` becomes null, and `print` writes this line and later
    // ones to the console instead.
    if (std::ftell(file) > kMaxFileBytes) file = std::freopen(fileName.c_str(), "w", file);
    if (!file) return;
    std::fprintf(file, "%s\n", line.c_str());
    std::fflush(file);
}

void print(std::string_view line, bool warning = false) {
    std::string maskedLine = Log::masked(line);
    std::lock_guard lock(mutex);
    // The sink runs while the mutex is locked, so it must not log anything itself.
    if (sink) return sink(maskedLine);
    if (file) write(maskedLine);
    if (!file || warning) std::fprintf(stderr, "%s\n", maskedLine.c_str());
}
}  // namespace

namespace Log {
void info(std::string_view text) { print(text); }
void warn(std::string_view text) {
    ++loggedWarnings;
    print("warning: " + std::string(text), true);
}
void warnOnce(std::string_view key, std::string_view text) {
    {
        // The lock ends with this block, because `warn` leads to `print`, which locks the same
        // mutex again.
        std::lock_guard lock(mutex);
        if (!warnedKeys.emplace(key).second) return;
    }
    warn(text);
}
void toFile(const std::string& name) {
    std::lock_guard lock(mutex);
    if (file) std::fclose(file);
    fileName = name;
    // If opening fails, `file` is null and all lines go to the console.
    file = name.empty() ? nullptr : std::fopen(name.c_str(), "w");
    if (file) FileOwner::inheritFromFolder(name);
}
void setSink(std::function<void(std::string_view)> newSink) {
    std::lock_guard lock(mutex);
    sink = std::move(newSink);
}
int warningCount() { return loggedWarnings; }
void reset() {
    std::lock_guard lock(mutex);
    warnedKeys.clear();
    loggedWarnings = 0;
}
}  // namespace Log

void setFailureHandler(std::function<void(const std::string&, const std::string&)> handler) {
    onFailure = std::move(handler);
}

int failureCount() { return reportedFailures; }

void reportFailure(const char* where, const char* what) {
    ++reportedFailures;
    Log::warn(std::string("failure in ") + where + ": " + what);
    // Without this, a handler that fails inside a guarded call would call itself without end. The
    // inner failure is still counted and logged.
    static bool reporting = false;  // a failure of `onFailure` itself is not reported
    if (!onFailure || reporting) return;
    reporting = true;
    try {
        onFailure(where, what);
    } catch (...) {
    }
    reporting = false;
}
