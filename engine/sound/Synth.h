#pragma once
// Synthesises sounds from notes, for all sounds without an audio file. docs/content.md describes the notes ("Sounds").

#include <cstdint>
#include <string>
#include <vector>

#include "engine/io/Json.h"

// Returns the samples of both sides in turn, left first. The end of a looping sound joins its beginning without a gap.
// `name` is for warnings about notes that can't be read. Can be called on any thread.
std::vector<int16_t> synthesise(const Json& sound, int samplesPerSecond, const std::string& name);
