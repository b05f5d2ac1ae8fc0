/*
 * Appends masked lines with the time to a file named after the current day, as long as `setUp` has
 * left a folder name.
 */
#include "native/FileLog.h"

#include "engine/base/Clock.h"
#include "engine/base/Log.h"
#include "engine/io/Files.h"

namespace {
// A format with three fields leaves `d` and `e` unused, which printf allows. Text beyond 63
// characters is cut.
std::string formatted(const char* format, int a, int b, int c, int d = 0, int e = 0) {
    char text[64];
    std::snprintf(text, sizeof text, format, a, b, c, d, e);
    return text;
}
}  // namespace

void FileLog::setUp(const Json& settings) {
    folder_ = settings["openRecord"].flag() ? settings["path"].text() : "";
    // The folder name stays set even if the folder can't be made, so `add` still tries to write.
    if (!folder_.empty() && !Files::makeFolder(folder_)) Log::warn("the log folder " + folder_ + " cannot be made");
}

void FileLog::add(const std::string& text) {
    if (folder_.empty()) return;
    const LocalTime now = Clock::local();
    const std::string file = folder_ + "/" + formatted("%04d-%02d-%02d.log", now.year, now.month, now.day);
    const std::string line = "[" + logTime() + "] " + Log::masked(text) + "\n";
    if (!Files::append(file, line)) Log::warnOnce("file log", "the log file " + file + " cannot be written");
}

std::string logTime() {
    const LocalTime now = Clock::local();
    return formatted("%02d-%02d %02d:%02d:%02d", now.month, now.day, now.hour, now.minute, now.second);
}
