#pragma once
// Texts for labels: amounts with their unit word, fixed widths, shortened and upright names, and what may be typed.
// Lengths count characters, of whatever script; a broken byte is one.

#include <string>
#include <utility>
#include <vector>

#include "engine/io/Json.h"

namespace TextUtils {
std::vector<std::string> getCharArray(const std::string& text);
int widthSingle(const std::string& text);  // how many characters

// 999999, 100万, 10亿; amounts below `minIgnore` are written out.
std::string getAmountText(double amount, double minIgnore = 1'000'000);

std::string insertSpace(const std::string& text);  // between the two characters of a short title
std::string removeSpace(const std::string& text);
std::string getSpaceString(int count);
// Widened with blanks, two for a missing character: before the text, behind it, or between its characters.
enum class FixType { NONE, LEFT, CENTER, RIGHT };
std::string getFixLenString(const std::string& text, int length = 4, FixType fixType = FixType::CENTER);
// One character a line. `isStringAndNumber`: its digits stay together, on a line of their own above.
std::string joinWithBr(const std::string& text, bool isStringAndNumber = false);

std::string getNumberPrefix(const std::string& text);                             // what stands before the first digit
std::pair<std::string, std::string> getStringAndNumber(const std::string& text);  // its other characters, its digits
std::pair<std::string, std::string> spliteFirstChar(const std::string& text);     // the first one, the rest
std::string getShortName(const std::string& text);                                // up to 5, else 4 and "..."
std::string getShortNameEx(const std::string& text, int limit);
std::string autoAddLineToName(const std::string& text, int count = 4);  // a line break behind every so many
std::string showStar(const std::string& text);                          // *** for a hidden text

bool checkChinese(const std::string& text);        // no plain letters or digits in it
std::string filterInput(const std::string& text);  // keeps letters, digits, Chinese and a few signs
std::string filterInputAndNumber(
    const std::string& text);  // the same without digits, but with accented letters and "."
struct SplitStr {
    std::vector<std::string> characters;  // of the filtered text
    std::string filtered, text;
};
SplitStr get_split_str_list(const std::string& text);

// "#she|he# wins": of each choice the first for index 1, else the second.
std::string chooseTxt(const std::string& text, int index);

std::string getKeyValueString(const Json& record);  // "a=1&b=x%20y", by key
std::string getKeyValueString_no_encode(const Json& record);
std::string encodeList(const std::vector<std::string>& list);  // {"a","b"}
std::string formatJsonStr(const std::string& text);            // a line for each member, for reading
std::string returnNothingIfNil(const Json& value);             // "无" for nothing
}  // namespace TextUtils
