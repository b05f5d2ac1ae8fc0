#pragma once
// What a reply gives, and what it leaves open: absent, null and false mean "not given", 0 and "" are values. The
// setters of PD leave alone what is not given.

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
std::vector<int64_t> itemIds(const Json& commaSeparated);  // "45001,45002"; none for an empty text
}  // namespace PD::given
