#pragma once
// FightLog: writes to the native layer's log file, if developers have switched it on (SET::saveLogToFile).

#include <string>

class Json;

namespace FightLog {
void recordFilePath(const std::string& folder);  // tells the native layer the folder, and whether to write
// Writes a text as it is. Formats an object or a list over several lines, with its field "tip" first. If it has a field
// "isArray", only the values are written, in one line.
void recordFileLog(const Json& content, int logSpecial = 0);
}  // namespace FightLog
