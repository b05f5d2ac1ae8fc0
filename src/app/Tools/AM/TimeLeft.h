#pragma once
// How long something may still be used, in words.

#include <cstdint>
#include <string>

namespace AM {
std::string timeLeft(int64_t seconds);  // "3天5小时"; never minutes behind hours
}
