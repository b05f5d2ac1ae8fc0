#pragma once
// Reads what clients send: JSON or form bodies, and who sends them. Everything here copes with any bytes.

#include <string>
#include <string_view>

#include "server/LocalServer.h"

ordered parseJson(std::string_view text);  // discarded (`is_discarded()`) when it is none, or nested beyond all use
std::string toText(const ordered& json, int indent = -1);  // never throws

std::string urlDecoded(std::string_view text);
// The parameters of a request, from the address's query and the body. Not an object when the body cannot be read.
ordered readParams(std::string_view query, std::string_view body);

// A text or number as text; "" for all else.
std::string textOf(const ordered& object, const char* key);

struct Caller {
    std::string accid, token;
};
// From `publicParams` (an object or its text), or from the parameters themselves where a client sends them flat.
Caller callerOf(const ordered& params);
// From a login message: `accId` or `accid`, the token in `publicParams` or the list `parameter` of {name, info}.
Caller callerOfLogin(const ordered& body);
