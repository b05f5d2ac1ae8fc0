#pragma once
// The design data that the servers go by, built into the program so that `snake-server` runs by itself: economy.json and
// residents.json of this folder, and what the game reads, too, from res/tables/. CMakeLists.txt lists them.

#include <string_view>

#include "engine/io/Json.h"

const Json& table(std::string_view name);  // by the file's name; one that is not listed throws
