#pragma once
// Parses requests and logins of clients. All functions accept any bytes.

#include <string>
#include <string_view>

#include "engine/io/Json.h"

std::string urlDecoded(std::string_view text);
// Returns the parameters from the query and the body, which is JSON or a form. Absent if the body can't be read.
Json readParams(std::string_view query, std::string_view body);

struct Caller {
    std::string accid, token, nickname;
};
// Reads the caller from `publicParams` (an object or its text), or from `params` itself if there is no `publicParams`.
Caller callerOf(const Json& params);
// Reads the caller from a login message. It has the account in `accId` or `accid`, and the token in `publicParams` or
// in the list `parameter` of {name, info}.
Caller callerOfLogin(const Json& body);

// Returns the ids in a text, which are separated by commas. Ignores all after the first `kMaxIds`.
inline constexpr size_t kMaxIds = 200;
std::vector<std::string> splitIds(const Json& text);
