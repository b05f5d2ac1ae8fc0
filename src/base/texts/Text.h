#pragma once
// Times, numbers and texts as the player reads them.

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
std::string fmTime(double time);                               // 05:09
std::string fmTime2(double time);                              // 23:05:09, the hours below the day
std::string fmTime3(double time);                              // 47:05:09, the days counted in
std::string fromatHHMMSS(double time, bool isSimple = false);  // "-" below 0
// In unit words: 3天5时2分. formatType 1: no days; 2: days and hours, or as 1.
std::string fromatDDHHMMSS(double time, bool isSimple = false, int formatType = 0);
std::string getTime();  // "[12-22 23:59:58]"

std::string fmSystemTime(int64_t time);
std::string fmSystemTime2(int64_t time, bool isSFM = false);
std::string fmSystemTime3(int64_t time);

// A large number with its unit word: 12.3万.
enum class Rounding { half = 1, down = 2, up = 3 };
struct ValuePara {
    std::string sign;  // only this unit word; "": the one that fits
    int digit = 1;
    Rounding type = Rounding::half;
};
std::string formatValue(double value, const ValuePara& para = {});
std::string formatTwoPoint(double v, int count = 2);
double percent(double part, double whole);  // in whole hundredths; all of nothing is 100
double roundOff(double v, int digit = 2);
std::string fmWeight(const Json& grams);

std::vector<std::string> splitStr(const std::string& str, const std::string& key = ",");
std::vector<std::optional<double>> splitStrI(const std::string& str, const std::string& key = ",");
std::string replaceStr(std::string str, const std::string& from, const std::string& to);
std::string removePattern(std::string str, const std::string& pattern);  // "%" makes the next character plain
// "%d" and "%s" are filled in order; too few values leave the rest empty, and nothing else in the text has a meaning.
std::string formatText(const std::string& text, const std::vector<Json>& values);

int getStrCount(const std::string& msg);  // characters
int utf8len(const std::string& str, bool fitWidth = false);
int chsize(unsigned char first, bool fitWidth = false);

// A text kept by character classes (TM::STRING_FORMAT_TYPE_...) and cut to a width: ASCII counts 1, all else 2.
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
LogicStr getFormatLogicStr(
    const std::string& str, int types, std::optional<int> length = {}, int cnCharCount = 2,
    const std::vector<int>& filterChars = {});  // bytes that the punctuation class drops; none: the usual ones

// For names and inputs. `byteCount` -1: no limit; `types` 0: letters, digits, Chinese, punctuation; cut texts end in
// "..." unless `realStr`.
std::string fmtStrByte(const std::string& msg, int byteCount = 12, bool realStr = false, int types = 0,
                       const std::vector<int>& filterChars = {});
LogicStr fmtStrRuns(const std::string& msg, int byteCount = 12, int types = 0,
                    const std::vector<int>& filterChars = {});
}  // namespace AM
