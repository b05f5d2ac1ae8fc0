#pragma once
// Players' avatars, and other pictures from links: fetched once, cached on disk, and shown when they come. A node that is
// used for another row meanwhile shows what it was asked for last.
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
    std::optional<Vec2> pos;  // default: the node's middle
    bool isClip = false;      // cut to a circle
    double clipSize = 100;
    bool gray = false;
    std::string masSprite;  // another mask than the circle
    std::string accid;      // a tap opens this player's profile
    bool showFamilyBtn = false;
};
void addHead(Node* node, const std::string& figure_url, HeadPara para = {});
// The animated frame around an avatar: a child of `node` that a further call changes. `size`: of the avatar.
Skeleton* addHeadBox(Node* node, int64_t picFrameId, double size = 125);
// On `node`; without one it is only fetched, for later. `clipSize`: cut to the avatars' circle in that size. True: it
// was there already. `callBack` once it shows.
bool loadImage(Image* node, const std::string& figure_url, std::optional<Size> clipSize = {},
               std::function<void()> callBack = {});
void openUserInfoPanel(const std::string& accid, bool showFamilyBtn = false);  // "": one's own
}  // namespace AM
