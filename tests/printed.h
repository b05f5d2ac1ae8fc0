#pragma once
// How a test that fails prints what the game is made of. Part of the tests' precompiled header, so that all of them know it.

#include <ostream>

#include "engine/io/Json.h"

inline void PrintTo(const Json& json, std::ostream* out) { *out << (json.exists() ? json.dump() : "nothing"); }
