#pragma once
// How a test that fails prints what the game is made of. Part of the tests' precompiled header, so that all of them know it.

#include <iosfwd>

class Json;

void PrintTo(const Json& json, std::ostream* out);
