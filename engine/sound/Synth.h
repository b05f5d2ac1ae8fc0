#pragma once
// Turns notes into sound, for everything that no recording exists of (yet). See "Sounds" in docs/content.md.

#include <cstdint>
#include <string>
#include <vector>

#include "engine/io/Json.h"

// Left, right, left ... One that loops joins its own beginning without a gap. `name` stands in warnings about notes
// that cannot be read. May run on any thread.
std::vector<int16_t> synthesise(const Json& sound, int samplesPerSecond, const std::string& name);
