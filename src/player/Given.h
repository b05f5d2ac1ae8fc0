#pragma once
// Reads fields of a reply. Absent, null and false mean "not given", but 0 and "" are values. The setters of PD ignore
// what is not given.

#include <cstdint>
#include <optional>
#include <string>
#include <vector>

#include "engine/io/Json.h"

namespace PD::given {
inline std::optional<double> number(const Json& value) {
    return value.isSet() ? std::optional(value.number()) : std::nullopt;
}
inline std::optional<int64_t> id(const Json& value) {
    return value.isSet() ? std::optional(value.integer()) : std::nullopt;
}
inline std::optional<int> integer(const Json& value) {
    return value.isSet() ? std::optional(int(value.integer())) : std::nullopt;
}
inline std::optional<std::string> text(const Json& value) {
    return value.isSet() ? std::optional(value.text()) : std::nullopt;
}
// Returns data that the game is going to change as an object. Drops the items if it is a list.
inline Json object(const Json& value) { return value.isObject() || value.empty() ? value : Json(); }
std::vector<int64_t> itemIds(const Json& commaSeparated);  // "45001,45002"
}  // namespace PD::given
