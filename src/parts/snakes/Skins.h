#pragma once
// Functions for a skin's pieces, its picture and its quality badge.

#include <cstdint>
#include <string>

struct Item;
class Image;
class Text;

namespace AM {
const Item* getDebrisDataBySkinId(int64_t skinId);  // the item whose pieces make this skin; null if there is none
std::string killSkinPicture(int64_t killSkinId);    // "" for an unknown id

// Fills a quality badge: its background, its word, and the item's name in the colour of the quality. Does nothing for
// an unknown item.
void setQuality(Image* skinTag, Image* tagName, Text* name, int64_t id);
}  // namespace AM
