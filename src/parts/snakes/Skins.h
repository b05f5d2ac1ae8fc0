#pragma once
// A skin's pieces, its picture and its badge of quality.

#include <cstdint>
#include <string>

struct Item;
class Image;
class Text;

namespace AM {
const Item* getDebrisDataBySkinId(int64_t skinId);  // the pieces that make this skin; null when there are none
std::string killSkinPicture(int64_t killSkinId);    // "" for an unknown one

// A quality badge: its plate, the word on it, and the name in the quality's colour. Nothing for an unknown item.
void setQuality(Image* skinTag, Image* tagName, Text* name, int64_t id);
}  // namespace AM
