/*
 * Splits a number of seconds with formatTime and words it in three styles, which differ in the
 * units they show and in how they treat zeros and the end.
 */
#include "src/base/texts/TimeLeft.h"

#include "src/base/texts/Languages.h"
#include "src/base/texts/Text.h"

namespace LG::userinfoTip {
inline constexpr Words tian = "天", xiaoshi = "小时", fenzhong = "分钟", miao = "秒";
}
namespace LG {
inline constexpr Words leftTimes = "剩余时间 ", activeOver = "活动已结束";
}

std::string AM::timeLeft(int64_t seconds) {
    using namespace LG::userinfoTip;
    constexpr int64_t kMinute = 60;
    const DayTime left = formatTime(double(seconds));
    auto in = [](int64_t count, const char* unit) { return std::to_string(count) + unit; };
    // Hours of zero are left out, and minutes are dropped once there are hours: three full days
    // give "3天".
    if (left.days > 0) return in(left.days, tian) + (left.hours > 0 ? in(left.hours, xiaoshi) : "");
    if (left.hours > 0) return in(left.hours, xiaoshi);
    // Exactly 60 seconds still show as "60秒"; 61 give "1分钟".
    return seconds > kMinute ? in(left.minutes, fenzhong) : in(seconds, miao);
}

std::string AM::seasonTimeLeft(int64_t seconds) {
    const DayTime left = formatTime(double(seconds));
    if (left.days > 0) return formatText("%s天%s小时", {left.days, left.hours});
    return left.hours > 0 ? formatText("%s小时%s分钟", {left.hours, left.minutes}) : fmTime(double(seconds));
}

std::string AM::eventTimeLeft(int64_t seconds) {
    if (seconds <= 0) return LG::activeOver;
    // Unlike in timeLeft, zeros stay: 59 seconds left show as 0 days, 0 hours and 0 minutes.
    const DayTime left = formatTime(double(seconds));
    return LG::leftTimes + std::to_string(left.days) + LG::day + std::to_string(left.hours) + LG::hour +
           std::to_string(left.minutes) + LG::minute;
}
