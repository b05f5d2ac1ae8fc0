#pragma once
// What tables and server replies write as text: lists of items, the skin that an item grants, progress, marked words.

#include <cstdint>
#include <optional>
#include <string>
#include <vector>

#include "engine/base/Geometry.h"

namespace AM {
struct ItemCount {
    int64_t id = 0, num = 0;
    bool operator==(const ItemCount&) const = default;
};
std::vector<ItemCount> ParseItemByStr(const std::string& parm);   // "501,1;502,2"; leaves out what it does not know
std::vector<ItemCount> ParseItemByStr2(const std::string& parm);  // "501,1|502,2"

struct GrantedSkin {
    int64_t itemId = 0, skinId = 0, validtime = 0;  // minutes; 0: for good
    bool operator==(const GrantedSkin&) const = default;
};
std::optional<GrantedSkin> GetSkinById(int64_t itemId);  // none for an item that is no skin
int64_t checkSkinClient(int64_t skinId);                 // the default skin for one that cannot be drawn
// Whether this version of the app is new enough for the item.
bool compareAppVer(int64_t propId);

std::string setLanguage(int64_t languageId);      // a text of the table Language
std::string getPotentialDescription(int64_t id);  // "吸收范围+20%"
std::string getDate(int64_t time);                // "2026年01月09日"
// "%M" to "%D" become the progress: 2/5.
std::string Stringsplicing(const std::string& content, int64_t complete, int64_t times);

std::string rgbToString(Color color);  // "#6a6ca5", for markup

struct TextPart {
    std::string content;
    bool spColor = false;  // stood between <color> and </color>
    bool operator==(const TextPart&) const = default;
};
std::vector<TextPart> getDecodeColorText(const std::string& text);
}  // namespace AM
