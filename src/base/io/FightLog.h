#pragma once
// FightLog: lines for the native file log, which developers switch on.

#include <string>

class Json;

namespace FightLog {
void recordFilePath(const std::string& folder);  // tells the native layer where to write, and whether
// A text as it is, or a record laid out for reading: its "tip" comes first, and "isArray" leaves out the keys.
void recordFileLog(const Json& content, int logSpecial = 0);
}  // namespace FightLog
