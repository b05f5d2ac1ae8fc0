#pragma once
// Shows players' avatars and other pictures from links. A picture is downloaded once and cached on disk. If a node gets
// another link before a download has ended, it only shows the later picture.
//
//     AM::addHead(cell.node("head"), player.headUrl, {.isClip = true, .clipSize = 80, .accid = player.accid});

#include <functional>
#include <optional>
#include <string>

#include "engine/base/Geometry.h"

class Image;
class Node;
class Skeleton;

namespace AM {
struct HeadPara {
    std::optional<Vec2> pos;  // default: the middle of the node
    bool isClip = false;      // cuts the picture to a circle
    double clipSize = 100;
    bool gray = false;
    std::string masSprite;  // a mask to use instead of the circle
    std::string accid;      // player whose profile opens at a tap
    bool showFamilyBtn = false;
};
void addHead(Node* node, const std::string& figure_url, HeadPara para = {});
// Adds an animated frame around an avatar of the given size, or changes the one that `node` has.
Skeleton* addHeadBox(Node* node, int64_t picFrameId, double size = 125);
// Shows a picture on `node`, or only downloads it if `node` is null. `clipSize`: cuts it to the avatars' circle, in
// this size. Returns true if the picture was in the cache. `callBack` is called when the node shows the picture.
bool loadImage(Image* node, const std::string& figure_url, std::optional<Size> clipSize = {},
               std::function<void()> callBack = {});
void openUserInfoPanel(const std::string& accid, bool showFamilyBtn = false);  // "" opens the player's own profile
}  // namespace AM
