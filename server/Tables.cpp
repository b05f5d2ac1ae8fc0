/*
 * Turns the embedded JSON texts into one map on the first lookup and keeps it until the program
 * ends, so returned references stay usable and later lookups parse nothing.
 */
#include "server/Tables.h"

#include <map>
#include <stdexcept>
#include <string>

namespace {
struct Text {
    const char *name, *json;
};
constexpr Text kTexts[] = {
#include "tables.inc"
};

std::map<std::string, Json, std::less<>> parsed() {
    std::map<std::string, Json, std::less<>> tables;
    // If a name occurs twice, the later text replaces the earlier one.
    for (const Text& text : kTexts) tables[text.name] = Json::parse(text.json);
    return tables;
}
}  // namespace

const Json& table(std::string_view name) {
    static const std::map<std::string, Json, std::less<>> tables = parsed();
    auto found = tables.find(name);
    if (found == tables.end()) throw std::out_of_range("the servers have no table " + std::string(name));
    return found->second;
}
