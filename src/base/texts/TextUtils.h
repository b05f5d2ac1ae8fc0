#pragma once
// Formats texts for labels, and filters inputs. Lengths are numbers of characters. An invalid byte counts as one.

#include <string>
#include <utility>
#include <vector>

#include "engine/io/Json.h"

namespace TextUtils {
std::vector<std::string> getCharArray(const std::string& text);
int widthSingle(const std::string& text);

// 999999, 100万, 10亿. Amounts below `minIgnore` have no unit.
std::string getAmountText(double amount, double minIgnore = 1'000'000);

std::string insertSpace(const std::string& text);  // only if the text has two characters: 皮 肤
std::string removeSpace(const std::string& text);
std::string getSpaceString(int count);
// Adds two spaces for each missing character: before the text, behind it, or between its characters.
enum class FixType { NONE, LEFT, CENTER, RIGHT };
std::string getFixLenString(const std::string& text, int length = 4, FixType fixType = FixType::CENTER);
// Puts each character in a line of its own. With `isStringAndNumber`, all digits are together in the first line.
std::string joinWithBr(const std::string& text, bool isStringAndNumber = false);

std::string getNumberPrefix(const std::string& text);  // the part before the first digit
// Returns the digits second, and all other characters first.
std::pair<std::string, std::string> getStringAndNumber(const std::string& text);
std::pair<std::string, std::string> spliteFirstChar(const std::string& text);  // the first character, and the rest
std::string getShortName(const std::string& text);  // more than 5 characters become 4 and "..."
std::string getShortNameEx(const std::string& text, int limit);
std::string autoAddLineToName(const std::string& text, int count = 4);  // a line break after every `count` characters
std::string showStar(const std::string& text);

bool checkChinese(const std::string& text);        // false if it has ASCII characters
std::string filterInput(const std::string& text);  // keeps letters, digits, Chinese and a few signs
// The same without digits, but with "." and some accented letters.
std::string filterInputAndNumber(const std::string& text);
struct SplitStr {
    std::vector<std::string> characters;  // of the filtered text
    std::string filtered, text;
};
SplitStr get_split_str_list(const std::string& text);

// "#she|he# wins": chooses the first text for index 1, otherwise the second.
std::string chooseTxt(const std::string& text, int index);

std::string getKeyValueString(const Json& record);  // "a=1&b=x%20y", sorted by name
std::string getKeyValueString_no_encode(const Json& record);
std::string encodeList(const std::vector<std::string>& list);  // {"a","b"}
std::string formatJsonStr(const std::string& text);            // with line breaks, for reading
std::string returnNothingIfNil(const Json& value);             // "无" if there is no value
}  // namespace TextUtils
