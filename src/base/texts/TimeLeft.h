#pragma once
// How long something may still be used, in words.

#include <cstdint>
#include <string>

namespace AM {
std::string timeLeft(int64_t seconds);        // "3天5小时"; never minutes behind hours
std::string seasonTimeLeft(int64_t seconds);  // "3天5小时", "5小时20分钟", "20:05"
std::string eventTimeLeft(int64_t seconds);   // "剩余时间 3天5小时20分", or that it is over
}  // namespace AM
