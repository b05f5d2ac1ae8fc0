#pragma once
// Effects and small popups over whatever screen is open.

#include <functional>
#include <string>

#include "engine/base/Geometry.h"
#include "engine/io/Json.h"

class Node;

namespace AM {
// Ten coins burst from the middle of the screen and fly to `endPos`, in the screen's points.
void coinFly(const std::string& imageName, double scale, Vec2 endPos);

// The title that two friends share, as an animation over the middle of `target`.
void addChatTile(Node* target, int64_t id);

// What an item is and where it comes from.
struct ItemSource {
    std::string name, wayStr;
    Json dressNum;     // the dress value; absent: no badge
    std::string icon;  // a picture, or the clip of `spinePath`
    std::string spinePath;
    double scale = 1;
    std::function<void()> go;  // to where it comes from; without it there is no button
};
void propGetway(const ItemSource& source);
}  // namespace AM
