#pragma once
// The rank boards: page by page, with the place of the player who asks; and what their first places are paid.

#include <string_view>

#include "engine/io/Json.h"

Json rankRewards(std::string_view board);  // {dayConfig, weekConfig} of {min, max, gold, diamonds, prop}
