#pragma once
// Tells in words how much time is left.

#include <cstdint>
#include <string>

namespace AM {
std::string timeLeft(int64_t seconds);        // "3天5小时", "5小时", "20分钟", "45秒"
std::string seasonTimeLeft(int64_t seconds);  // "3天5小时", "5小时20分钟", "20:05"
std::string eventTimeLeft(int64_t seconds);   // "剩余时间 3天5小时20分" or "活动已结束"
}  // namespace AM
