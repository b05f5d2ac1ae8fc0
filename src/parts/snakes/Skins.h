#pragma once
// A skin that the player has just got: its showcase, and the pieces that belong to it.

#include <cstdint>
#include <functional>
#include <string>

#include "engine/scene/Node.h"

struct Item;
class Image;
class Text;

namespace AM {
const Item* getDebrisDataBySkinId(int64_t skinId);  // the pieces that make this skin; null when there are none
std::string killSkinPicture(int64_t killSkinId);    // "" for an unknown one

// A quality badge: its plate, the word on it, and the name in the quality's colour. Nothing for an unknown item.
void setQuality(Image* skinTag, Image* tagName, Text* name, int64_t id);

struct SkinShow {
    std::function<void()> callback;       // the player has left it, or there was nothing to show
    int64_t changeId = 0, changeNum = 0;  // the player owned it already: the pieces that it became
    bool isEvaluate = true;               // may ask for a rating afterwards
};
void showSkinThemeInfo(Node* parent, int64_t skinId, SkinShow show = {});
}  // namespace AM
