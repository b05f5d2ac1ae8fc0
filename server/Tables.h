#pragma once
// Design tables that are built into the program, so that `snake-server` needs no files. They come from this folder
// (economy.json, residents.json and others) and from the game's res/tables/. CMakeLists.txt lists them.

#include <string_view>

#include "engine/io/Json.h"

const Json& table(std::string_view name);  // by the file's name without .json; throws if it is not listed
