/*
 * Passes log settings and lines on to the native layer; with SET::saveLogToFile off, the path goes
 * out empty and no line is sent.
 */
#include "src/app/Tools/FightLog.h"

#include "native/NativeLayer.h"
#include "src/app/Tools/Setting.h"

void FightLog::recordFilePath(const std::string& folder) {
    const Json switches = {{"openRecord", SET::saveLogToFile},
                           {"path", SET::saveLogToFile ? folder : ""},
                           {"logSpecial", SET::saveLogSpecial},
                           {"openLog", SET::SHOW_LOG}};
    native().call(NativeCommand::recordLogPath, switches.dump());
}

void FightLog::recordFileLog(const std::string& line, int logSpecial) {
    // 0 lets every line through; 3 passes only lines marked 3, and drops unmarked ones.
    const bool wanted = SET::saveLogSpecial == 0 || SET::saveLogSpecial == logSpecial;
    if (SET::saveLogToFile && wanted) native().call(NativeCommand::recordLog, line);
}
