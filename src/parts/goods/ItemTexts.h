#pragma once
// Reads the texts of tables and server replies: lists of items, the skin that an item grants, progress, coloured words.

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
std::vector<ItemCount> ParseItemByStr(const std::string& parm);   // "501,1;502,2"; unknown items are left out
std::vector<ItemCount> ParseItemByStr2(const std::string& parm);  // "501,1|502,2"

struct GrantedSkin {
    int64_t itemId = 0, skinId = 0, validtime = 0;  // validtime: in minutes, 0 means forever
    bool operator==(const GrantedSkin&) const = default;
};
std::optional<GrantedSkin> GetSkinById(int64_t itemId);  // nothing if the item doesn't grant a skin
int64_t checkSkinClient(int64_t skinId);                 // returns the default skin if this one can't be drawn
// Returns whether this version of the game is new enough for the item.
bool compareAppVer(int64_t propId);

std::string setLanguage(int64_t languageId);      // returns a text of the table Language
std::string getPotentialDescription(int64_t id);  // "吸收范围+20%"
std::string getDate(int64_t time);                // "2026年01月09日"
// Replaces the part from "%M" to "%D" by the progress, such as 2/5.
std::string Stringsplicing(const std::string& content, int64_t complete, int64_t times);

std::string rgbToString(Color color);  // "#6a6ca5", for the markup of rich texts

struct TextPart {
    std::string content;
    bool spColor = false;  // was between <color> and </color>
    bool operator==(const TextPart&) const = default;
};
std::vector<TextPart> getDecodeColorText(const std::string& text);
}  // namespace AM
