#pragma once
// Prints JSON values in the messages of failed tests. Belongs to the tests' precompiled header, so that all tests use
// it.

#include <iosfwd>

class Json;

void PrintTo(const Json& json, std::ostream* out);
