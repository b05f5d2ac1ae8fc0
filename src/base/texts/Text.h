#pragma once
// Formats times, numbers and texts for the player. Times are in seconds.

#include <cstdint>
#include <optional>
#include <string>
#include <vector>

#include "engine/io/Json.h"

namespace AM {
struct DayTime {
    int64_t days = 0, hours = 0, minutes = 0, seconds = 0;
};
DayTime formatTime(double time);
std::string fmTime(double time);   // 05:09; the hours are left out
std::string fmTime2(double time);  // 23:05:09; the days are left out
std::string fmTime3(double time);  // 47:05:09; a day counts as 24 hours
// Like fmTime3, but "-" below 0. With `isSimple`, 05:09 below an hour.
std::string fromatHHMMSS(double time, bool isSimple = false);
// 3天5时2分, or with `isSimple` 3天. formatType 1: 5时2分 or 2分8秒. formatType 2: 3天5时, or the same as 1.
std::string fromatDDHHMMSS(double time, bool isSimple = false, int formatType = 0);
std::string getTime();  // now: "[12-22 23:59:58]"

std::string fmSystemTime(int64_t time);                       // 2026年12月22日 23:59:58
std::string fmSystemTime2(int64_t time, bool isSFM = false);  // 2026.12.22; `isSFM`: with the time
std::string fmSystemTime3(int64_t time);                      // 12月22日

// Shortens a large number: 12.3万.
enum class Rounding { half = 1, down = 2, up = 3 };
struct ValuePara {
    std::string sign;  // the unit, 万 or 亿; empty: the largest that fits
    int digit = 1;
    Rounding type = Rounding::half;
};
std::string formatValue(double value, const ValuePara& para = {});
std::string formatTwoPoint(double v, int count = 2);  // rounds down to `count` digits, but shows two
// Rounded down to hundredths of a percent. 100 if `whole` is 0.
double percent(double part, double whole);
double roundOff(double v, int digit = 2);
std::string fmWeight(const Json& grams);  // 2.50吨

// An empty part at the end is left out. `splitStrI` returns nothing for a part that isn't a number.
std::vector<std::string> splitStr(const std::string& str, const std::string& key = ",");
std::vector<std::optional<double>> splitStrI(const std::string& str, const std::string& key = ",");
std::string replaceStr(std::string str, const std::string& from, const std::string& to);
// In `pattern`, "%" marks the next character as literal.
std::string removePattern(std::string str, const std::string& pattern);
// Replaces "%d" and "%s" with the values, in their order, and "%%" with "%". Missing values are empty.
std::string formatText(const std::string& text, const std::vector<Json>& values);

int getStrCount(const std::string& msg);  // number of characters
// The number of characters, or with `fitWidth` the width: ASCII characters count 1, others 2.
int utf8len(const std::string& str, bool fitWidth = false);
// Returns the number of bytes of a character by its first byte. With `fitWidth`, at most 2.
int chsize(unsigned char first, bool fitWidth = false);

// A text without its unwanted characters, and perhaps cut.
struct LogicStr {
    std::string text;
    struct Run {
        std::string text;
        bool emoji = false;
    };
    std::vector<Run> runs;
    bool truncated = false;
    int length = 0;
};
// Keeps the classes of characters in `types` (TM::STRING_FORMAT_TYPE_...), up to the width `length`. ASCII characters
// count 1, others `cnCharCount`. Of the punctuation, drops `filterChars`, by default line breaks, quotes and
// backslashes.
LogicStr getFormatLogicStr(const std::string& str, int types, std::optional<int> length = {}, int cnCharCount = 2,
                           const std::vector<int>& filterChars = {});

// For names and inputs. `byteCount` is the maximum width, -1 for none. By default, keeps letters, digits, Chinese and
// punctuation. A text that was cut ends in "...", unless `realStr` is set.
std::string fmtStrByte(const std::string& msg, int byteCount = 12, bool realStr = false, int types = 0,
                       const std::vector<int>& filterChars = {});
LogicStr fmtStrRuns(const std::string& msg, int byteCount = 12, int types = 0,
                    const std::vector<int>& filterChars = {});
}  // namespace AM
