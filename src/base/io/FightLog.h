#pragma once
// FightLog: writes to the native layer's log file, if developers have switched it on (SET::saveLogToFile).

#include <string>

class Json;

namespace FightLog {
void recordFilePath(const std::string& folder);  // tells the native layer the folder, and whether to write
// Formats objects and lists over several lines, after their field "tip". With a field "isArray", writes only the values.
void recordFileLog(const Json& content, int logSpecial = 0);
}  // namespace FightLog
