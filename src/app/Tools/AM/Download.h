#pragma once
// Plain downloads and requests, and the caches of avatars and pictures.

#include <functional>
#include <optional>
#include <string>

#include "engine/scene/Node.h"

class Image;
class Skeleton;

namespace AM {
// Into the file `name` of `folder` (default: the writable path). `done` once the file is whole; `failed` otherwise.
void dlRes(const std::string& url, const std::string& name, const std::string& folder = {},
           std::function<void()> done = {}, std::function<void()> failed = {});
void requestHttp(const std::string& url, std::function<void(std::string)> key, const std::string& reqType = "GET",
                 const std::string& data = {});
std::optional<std::string> getUrlFileName(const std::string& strurl, const std::string& strchar, bool bafter = false);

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
bool loadImage(Image* node, const std::string& figure_url, std::optional<Size> clipSize = {},
               std::function<void()> callBack = {});
bool loadFile(const std::string& rootUrl, const std::string& fileUrl, const std::string& name,
              std::function<void(bool)> callBack, std::function<void()> failed = {});
void openUserInfoPanel(const std::string& accid, bool showFamilyBtn = false);
}  // namespace AM
