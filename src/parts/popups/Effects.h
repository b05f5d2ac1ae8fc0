#pragma once
// Small effects and popups that can appear over any screen.

#include <functional>
#include <string>

#include "engine/base/Geometry.h"
#include "engine/io/Json.h"

class Node;

namespace AM {
// Ten coins burst from the middle of the screen and fly to `endPos`, a world point.
void coinFly(const std::string& imageName, double scale, Vec2 endPos);

// Plays the animated title of a relationship (a row of GD::talkTitle) in the middle of `target`.
void addChatTile(Node* target, int64_t id);

// A popup that shows an item and tells where to get it.
struct ItemSource {
    std::string name, wayStr;
    Json dressNum;     // the item's dress value; without it, there is no badge
    std::string icon;  // a picture, or the name of the clip in `spinePath`
    std::string spinePath;
    double scale = 1;
    std::function<void()> go;  // opens the screen where the item can be got; without it, there is no button
};
void propGetway(const ItemSource& source);
}  // namespace AM
