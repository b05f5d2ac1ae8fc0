#pragma once
// FightLog: writes to the native layer's log file, if developers have switched it on (SET::saveLogToFile).

#include <string>

class Json;

namespace FightLog {
void recordFilePath(const std::string& folder);  // tells the native layer the folder, and whether to write
// Writes an object in several lines, beginning with its field "tip". If it has a field "isArray", only its values.
void recordFileLog(const Json& content, int logSpecial = 0);
}  // namespace FightLog
