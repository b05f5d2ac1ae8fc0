/*
 * Turns match records into text and hands them to the native layer. recordFilePath sends the
 * folder and the switches; recordFileLog filters by the settings, sends text as it is, and formats
 * objects and lists through readable. The settings are read at each call, so a changed switch
 * reaches the native layer with the next recordFilePath.
 */
#include "src/base/io/FightLog.h"

#include "native/NativeLayer.h"
#include "src/base/settings/Setting.h"

namespace {
constexpr size_t kIndent = 5;  // tabs, so that records stand out from other lines

bool isRecord(const Json& value) { return value.kind() == Json::Kind::object || value.kind() == Json::Kind::list; }

// Flattens nested records depth first: {"a":1,"b":[2,3]} adds "1 2 3 ".
void addValues(std::string& line, const Json& record) {
    for (const Json& value : record) {
        if (isRecord(value)) addValues(line, value);
        else line += value.text() + " ";
    }
}

// The opening brace gets no tabs because it follows a tip or " = ". With indent 5, the fields get
// six tabs and the closing brace five.
void addFields(std::string& lines, const Json& record, size_t indent) {
    const std::string tabs(indent, '\t');
    lines += "{\n";
    int index = 0;
    for (const Json& value : record) {
        const bool named = record.isObject();
        lines += tabs + "\t" + (named ? record.members()[size_t(index)].first : std::to_string(index + 1)) + " = ";
        ++index;
        if (isRecord(value)) addFields(lines, value, indent + 1);
        else lines += value.isText() ? '"' + value.text() + '"' : value.text();
        lines += "\n";
    }
    lines += tabs + "}";
}

std::string readable(Json record) {
    std::string text = record.has("tip") ? record["tip"].text() + " : " : "";
    // Must be read before the erase below. The field's presence decides, not its value, so
    // "isArray": false also selects the values only.
    const bool hasOnlyValues = record.has("isArray");
    for (const char* key : {"tip", "isArray"}) record.erase(key);
    if (hasOnlyValues) addValues(text, record);
    else addFields(text, record, kIndent);
    return text;
}
}  // namespace

void FightLog::recordFilePath(const std::string& folder) {
    const Json switches = {{"openRecord", SET::saveLogToFile},
                           {"path", SET::saveLogToFile ? folder : ""},
                           {"logSpecial", SET::saveLogSpecial},
                           {"openLog", SET::SHOW_LOG}};
    native().call(NativeCommand::recordLogPath, switches.dump());
}

void FightLog::recordFileLog(const Json& content, int logSpecial) {
    // With saveLogSpecial 2, only records passed with 2 are written; those with the default 0 are
    // dropped.
    const bool wanted = SET::saveLogSpecial == 0 || SET::saveLogSpecial == logSpecial;
    if (!SET::saveLogToFile || !wanted) return;
    if (content.isText()) native().call(NativeCommand::recordLog, content.text());
    else if (isRecord(content)) native().call(NativeCommand::recordLog, readable(content));
}
