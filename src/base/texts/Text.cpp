/*
 * Turns times, amounts and weights into texts, and splits, fills and measures strings. Durations
 * go through formatTime, which breaks seconds into parts, while dates come from Clock as local
 * time. Amounts are scaled, rounded and divided back, in places with a small tolerance for binary
 * fractions that fall short. Counting steps through UTF-8 by the first byte of each character,
 * with chsize.
 */
#include "src/base/texts/Text.h"

#include <algorithm>
#include <charconv>
#include <cmath>
#include <cstdarg>
#include <cstdio>

#include "engine/base/Clock.h"
#include "native/NativeLayer.h"
#include "shell/PhoneShell.h"
#include "src/base/texts/Languages.h"

namespace {
constexpr int64_t kMinute = 60, kHour = 3600, kDay = 86400;
constexpr double kWan = 1e4, kYi = 1e8;  // 万, 亿

// Cuts at 255 bytes, so it suits short texts only.
std::string formatted(const char* format, ...) {
    char buffer[256];
    va_list values;
    va_start(values, format);
    std::vsnprintf(buffer, sizeof buffer, format, values);
    va_end(values);
    return buffer;
}

std::string clockText(int64_t hours, int64_t minutes, int64_t seconds) {
    return formatted("%02lld:%02lld:%02lld", (long long)hours, (long long)minutes, (long long)seconds);
}

std::string timeOfDay(const LocalTime& t) { return clockText(t.hour, t.minute, t.second); }

double roundAs(AM::Rounding type, double value) {
    if (type == AM::Rounding::half) return std::floor(value + 0.5);
    return type == AM::Rounding::down ? std::floor(value) : std::ceil(value);
}
}  // namespace

namespace AM {
DayTime formatTime(double time) {
    // Written this way round so that NaN ends here too.
    if (!(time > 0)) return {};
    int64_t whole = int64_t(time);
    // 90061 gives 1 day, 1 hour, 1 minute and 1 second.
    return {whole / kDay, whole % kDay / kHour, whole % kHour / kMinute, whole % kMinute};
}

std::string fmTime(double time) {
    DayTime t = formatTime(time);
    return formatted("%02d:%02d", int(t.minutes), int(t.seconds));
}

// Drops whole days, where fmTime3 adds them to the hours: 90000 gives "01:00:00" here and
// "25:00:00" there.
std::string fmTime2(double time) {
    DayTime t = formatTime(time);
    return clockText(t.hours, t.minutes, t.seconds);
}

std::string fmTime3(double time) {
    DayTime t = formatTime(time);
    return clockText(t.days * 24 + t.hours, t.minutes, t.seconds);
}

std::string fromatHHMMSS(double time, bool isSimple) {
    if (time < 0) return "-";
    DayTime t = formatTime(time);
    return isSimple && t.days + t.hours == 0 ? fmTime(time) : fmTime3(time);
}

std::string fromatDDHHMMSS(double time, bool isSimple, int formatType) {
    if (time < 0) return "-";
    DayTime t = formatTime(time);
    auto days = std::to_string(t.days) + "天", hours = std::to_string(t.hours) + "时";
    auto minutes = std::to_string(t.minutes) + "分", seconds = std::to_string(t.seconds) + "秒";
    // 93784 is 1 day, 2 hours, 3 minutes and 4 seconds: formatType 2 gives "1天2时", and 0 gives
    // "1天2时3分" or, if simple, "1天". Below an hour, 184 gives "3分" with 0 and "3分4秒" with the
    // others.
    if (formatType == 2 && t.days > 0) return days + hours;
    if (formatType != 0) {
        if (t.hours > 0) return hours + minutes;
        return t.minutes > 0 ? minutes + seconds : seconds;
    }
    if (t.days > 0) return isSimple ? days : days + hours + minutes;
    if (t.hours > 0) return isSimple ? hours : hours + minutes;
    return t.minutes > 0 ? minutes : seconds;
}

std::string getTime() {
    if (shell().platform() == Platform::windows) return "[" + native().getTime() + "]";
    LocalTime t = Clock::local();
    return formatted("[%02d-%02d ", t.month, t.day) + timeOfDay(t) + "]";
}

std::string fmSystemTime(int64_t time) {
    LocalTime t = Clock::local(time);
    return formatted("%04d%s%02d%s%02d%s ", t.year, LG::year, t.month, LG::monty, t.day, LG::mday) + timeOfDay(t);
}

std::string fmSystemTime2(int64_t time, bool isSFM) {
    LocalTime t = Clock::local(time);
    return formatted("%04d.%02d.%02d", t.year, t.month, t.day) + (isSFM ? " " + timeOfDay(t) : "");
}

std::string fmSystemTime3(int64_t time) {
    LocalTime t = Clock::local(time);
    return formatted("%02d%s%02d%s", t.month, LG::monty, t.day, LG::mday);
}

std::string formatValue(double value, const ValuePara& para) {
    struct Unit {
        double size;
        std::string word;
    };
    // The larger unit comes first, or 200000000 would become "20000万". A sign limits the choice to
    // one unit.
    for (const Unit& unit : {Unit{kYi, LG::palyerDataTip::yi}, Unit{kWan, LG::palyerDataTip::wan}}) {
        if (value < unit.size || (!para.sign.empty() && para.sign != unit.word)) continue;
        // Multiplies before it divides: 1.15 times 100 would be just below 115.
        const double scale = std::pow(10, para.digit), rounded = roundAs(para.type, value * scale / unit.size);
        // 123456 with one digit, rounded down, is 123 / 10, so "12.3万".
        return formatted("%.*f", para.digit, rounded / scale) + unit.word;
    }
    return Json(value).text();
}

std::string formatTwoPoint(double v, int count) {
    constexpr double kTolerance = 0.0001;  // 4.35 is stored as 4.34999...
    double scale = std::pow(10, count);
    // `count` sets the digits that are kept, but two are printed: 4.56 with a count of 1 gives
    // "4.50".
    return formatted("%.2f", std::floor(v * scale + kTolerance) / scale);
}

double percent(double part, double whole) {
    // Cut to two decimals, not rounded: 2 of 3 gives 66.66. A whole of 0 counts as complete, and
    // the clamp holds a part larger than the whole at 100.
    return whole <= 0 ? 100 : std::clamp(std::floor(part / whole * 10000 + 0.0001) / 100, 0.0, 100.0);
}

double roundOff(double v, int digit) {
    double scale = std::pow(10, digit);
    // Rounds the size without the sign, so -2.5 gives -3, where roundAs with `half` gives -2.
    // 1.005 times 100 falls just below 100.5; the 1e-9 lifts it, for 1.01.
    double rounded = std::floor(std::abs(v) * scale + 0.5 + 1e-9) / scale;
    return v < 0 ? -rounded : rounded;
}

std::string fmWeight(const Json& grams) {
    double weight = grams.number(-1);
    // What isn't a number, or is negative, is shown as it came.
    if (weight < 0) return grams.text();
    struct Unit {
        double size;
        const char* word;
    };
    for (Unit unit : {Unit{1e9, "千吨"}, Unit{1e6, "吨"}, Unit{1e3, "千克"}}) {
        if (weight >= unit.size) return formatTwoPoint(weight / unit.size) + unit.word;
    }
    return formatTwoPoint(weight) + "克";
}

std::vector<std::string> splitStr(const std::string& str, const std::string& key) {
    std::vector<std::string> pieces;
    size_t from = 0;
    // An empty key would be found forever at the same place; with the test for it the text stays
    // whole. "a,,b," gives "a", "" and "b": an empty piece stays in the middle but not at the end.
    for (size_t at; !key.empty() && (at = str.find(key, from)) != str.npos; from = at + key.size()) {
        pieces.push_back(str.substr(from, at - from));
    }
    if (from < str.size()) pieces.push_back(str.substr(from));
    return pieces;
}

std::vector<std::optional<double>> splitStrI(const std::string& str, const std::string& key) {
    std::vector<std::optional<double>> numbers;
    for (const std::string& piece : splitStr(str, key)) {
        double value = Json(piece).number(std::nan(""));
        // A piece that isn't a number keeps its place as nullopt, so the indexes still match the
        // text.
        numbers.push_back(std::isnan(value) ? std::nullopt : std::optional(value));
    }
    return numbers;
}

std::string replaceStr(std::string str, const std::string& from, const std::string& to) {
    if (from.empty()) return str;
    // Goes on behind the inserted text, so "a" can become "aa" without an endless loop.
    for (size_t at = 0; (at = str.find(from, at)) != str.npos; at += to.size()) str.replace(at, from.size(), to);
    return str;
}

std::string removePattern(std::string str, const std::string& pattern) {
    std::string literal;
    for (size_t i = 0; i < pattern.size(); ++i) {
        if (pattern[i] == '%' && i + 1 < pattern.size()) ++i;
        literal += pattern[i];
    }
    return replaceStr(std::move(str), literal, "");
}

std::string formatText(const std::string& text, const std::vector<Json>& values) {
    std::string filled;
    size_t next = 0;
    for (size_t i = 0; i < text.size(); ++i) {
        char kind = i + 1 < text.size() ? text[i + 1] : 0;
        if (text[i] != '%' || (kind != 'd' && kind != 's' && kind != '%')) {
            filled += text[i];
            continue;
        }
        ++i;
        // "%d%%" with 50 gives "50%". A placeholder without a value leaves nothing, and surplus
        // values are ignored.
        if (kind == '%') filled += '%';
        else if (next < values.size()) filled += values[next++].text();
    }
    return filled;
}

int getStrCount(const std::string& msg) {
    int count = 0;
    for (size_t i = 0; i < msg.size(); ++count) {
        auto first = static_cast<unsigned char>(msg[i]);
        i += first < 0xC0 || first >= 0xF8 ? 1 : size_t(chsize(first));
    }
    return count;
}

int chsize(unsigned char first, bool fitWidth) {
    int bytes = 1;
    // One more byte for each limit reached: 0xE4 passes 0xC0 and 0xE0, so 3.
    for (int limit : {0xC0, 0xE0, 0xF0, 0xF8, 0xFC}) {
        if (first >= limit) ++bytes;
    }
    return fitWidth ? std::min(bytes, 2) : bytes;
}

// "a你" has 2 characters but is 3 wide, as the Chinese one takes two.
int utf8len(const std::string& str, bool fitWidth) {
    if (!fitWidth) return getStrCount(str);
    int width = 0;
    for (size_t i = 0; i < str.size(); i += size_t(chsize(static_cast<unsigned char>(str[i])))) {
        width += chsize(static_cast<unsigned char>(str[i]), true);
    }
    return width;
}
}  // namespace AM
