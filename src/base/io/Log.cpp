/*
 * Prints JSON values to the engine's log in two layouts: printLog writes a line for each entry,
 * led by the time and the path of keys, while pelkLog writes nested tables in braces. Both return
 * at once if SET::SHOW_LOG is off. Both pass a table through masked before a recursive printer
 * splits it into lines, so printEntries and printTable expect masked input.
 */
#include "src/base/io/Log.h"

#include "engine/base/Log.h"
#include "engine/io/Files.h"
#include "src/base/settings/Setting.h"
#include "src/base/texts/Text.h"

namespace {
constexpr size_t kLongestPiece = 900;  // bytes

bool isTable(const Json& value) { return value.kind() == Json::Kind::list || value.kind() == Json::Kind::object; }

// Line by line a secret and its name would come apart, so tables are masked as a whole.
Json masked(const Json& table) { return Json::parse(Log::masked(table.dump())); }

// List entries are numbered from 1, so index 0 gives "1". For objects, the caller's loop has to
// run in the order of members().
std::string keyOf(const Json& table, size_t index) {
    return table.isObject() && index < table.members().size() ? table.members()[index].first
                                                              : std::to_string(index + 1);
}

// `keys` grows with each level: {"a":{"b":5}} prints a line with "a" and "table", then one with
// "a", "b" and "5", parted by tabs.
void printEntries(const Json& table, const std::string& keys) {
    size_t index = 0;
    for (const Json& value : table) {
        const std::string path = keys + keyOf(table, index++) + "\t";
        Log::info(AM::getTime() + "\t" + path + (isTable(value) ? "table" : value.text(value.dump())));
        if (isTable(value)) printEntries(value, path);
    }
}

std::string valueText(const Json& value) { return value.isText() ? "\"" + value.text() + "\"" : value.dump(); }
std::string prefix() { return AM::getTime() + " -> "; }

// For a nested table, `label` is the parent's line up to " = " and already holds the tabs, so the
// opening line adds none.
void printTable(const Json& table, size_t depth, const std::string& label) {
    const std::string tabs(depth, '\t');
    Log::info(prefix() + label + "{");
    size_t index = 0;
    for (const Json& value : table) {
        const std::string head = tabs + "\t" + keyOf(table, index++) + " = ";
        if (isTable(value)) printTable(value, depth + 1, head);
        else Log::info(prefix() + head + valueText(value));
    }
    Log::info(prefix() + tabs + "}");
}

void printLong(const std::string& quoted) {
    Log::info(prefix());
    if (quoted.size() <= kLongestPiece) return Log::info(quoted);
    // A text of 2000 bytes gives three numbered pieces of 900, 900 and 200 bytes.
    for (size_t from = 0, line = 1; from < quoted.size(); from += kLongestPiece, ++line) {
        Log::info("第" + std::to_string(line) + "行 → " + quoted.substr(from, kLongestPiece));
    }
}
}  // namespace

namespace AM {
void printLog(const Json& msg, const std::string& tip) {
    if (!SET::SHOW_LOG) return;
    if (!isTable(msg))
        return Log::info(msg.isSet() || msg.isBool() ? getTime() + "\t" + msg.text(msg.dump()) : msg.dump());
    Log::info("");
    if (!tip.empty()) Log::info(tip);
    printEntries(masked(msg), "");
    Log::info("");
}

void pelkLog(const std::vector<Json>& values) {
    if (!SET::SHOW_LOG) return;
    if (values.size() == 2 && isTable(values[0])) {
        // A table in first place is a header, not a value: with type 1 the second value is
        // printed, otherwise just the blank line at the end. Masking comes before printLong cuts
        // the text, since a secret split between two pieces could no longer be recognised.
        if (values[0]["type"].integer() == 1) printLong(Log::masked(valueText(values[1])));
    } else if (values.size() == 2) {
        if (isTable(values[1])) printTable(masked(values[1]), 0, values[0].text() + " = ");
        else Log::info(prefix() + values[0].text() + " : " + valueText(values[1]));
    } else {
        for (const Json& value : values) {
            // The first absent value ends the list, even if others follow.
            if (!value.exists()) break;
            if (isTable(value)) printTable(masked(value), 0, "");
            else Log::info(prefix() + valueText(value));
        }
    }
    Log::info("");
}

void printSearch() {
    constexpr const char* kBanner = "SearchPath ========================";
    Log::info("");
    Log::info(kBanner);
    int number = 0;
    for (const std::string& path : Files::searchPaths()) printLog(std::to_string(++number) + "  ==>  " + path);
    Log::info(kBanner);
    Log::info("");
}
}  // namespace AM
