#pragma once
// Reads what clients send: JSON or form bodies, and who sends them. Everything here copes with any bytes.

#include <string>
#include <string_view>

#include "engine/io/Json.h"

std::string urlDecoded(std::string_view text);
// The parameters of a request, from the address's query and the body. Absent when the body cannot be read.
Json readParams(std::string_view query, std::string_view body);

struct Caller {
    std::string accid, token, nickname;
};
// From `publicParams` (an object or its text), or from the parameters themselves where a client sends them flat.
Caller callerOf(const Json& params);
// From a login message: `accId` or `accid`, the token in `publicParams` or the list `parameter` of {name, info}.
Caller callerOfLogin(const Json& body);

// The ids between the commas of a text, so many at a time.
inline constexpr size_t kMaxIds = 200;
std::vector<std::string> splitIds(const Json& text);
