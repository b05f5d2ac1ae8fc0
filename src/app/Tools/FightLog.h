#pragma once
// FightLog: lines for the native file log, which developers switch on.

#include <string>

namespace FightLog {
void recordFilePath(const std::string& folder);  // tells the native layer where to write, and whether
void recordFileLog(const std::string& line, int logSpecial = 0);
}  // namespace FightLog
