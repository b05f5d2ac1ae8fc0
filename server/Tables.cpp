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
    std::map<std::string, Json, std::less<>> all;
    for (const Text& text : kTexts) all[text.name] = Json::parse(text.json);
    return all;
}
}  // namespace

const Json& table(std::string_view name) {
    static const std::map<std::string, Json, std::less<>> all = parsed();
    auto found = all.find(name);
    if (found == all.end()) throw std::out_of_range("the servers have no table " + std::string(name));
    return found->second;
}
