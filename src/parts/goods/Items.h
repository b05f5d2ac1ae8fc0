#pragma once
// Items as every list shows them: the icon at the scale of its kind, the frame of its quality, the badge of a fragment,
// a count. What belongs to an item in words and colours, too.
//
//     if (auto icon = AM::getItemIcon(id)) AM::showItemIcon(node<Image>("icon"), *icon);

#include <functional>
#include <optional>
#include <string>

#include "engine/base/Geometry.h"
#include "engine/io/Json.h"

struct Item;
class Image;
class Node;

namespace AM {
struct ItemIcon {
    const Item* item = nullptr;
    std::string itemBg;  // the frame of its quality
    std::string icon;
    bool iconPlist = false;  // a frame of a sheet, else a file of its own
    double iconScale = 1;
    std::string suipianIcon;  // fragments only: the badge behind the icon,
    Vec2 suipianOffset;       // and how far off the icon's middle it stands
};
// None for an unknown item, and for those that no list shows (currencies other than gold and diamonds, some tokens).
std::optional<ItemIcon> getItemIcon(int64_t itemId);

// The icon at its natural size, `scale` times the scale of its kind, over the badge of a fragment. A widget may be used
// again and again.
void showItemIcon(Image* image, const ItemIcon& icon, double scale = 1);

struct ItemPara {
    Image* imageView = nullptr;  // the widget to dress
    int64_t itemId = 0;
    double defaultScale = 1;
    bool showBg = false;    // the frame of its quality
    bool showName = false;  // below it
    Json count;             // absent: none is shown. What follows is shown with a count only
    int64_t changeId = 0;   // what the player owned already became so many of this item
    Json changeNum;
    bool ownSkin = false;            // a fragment whose skin the player has: no progress
    std::optional<double> afterNum;  // fragments that the player holds now; else the bag's count
    double comDebrisNeed = 1;        // ... and needs
    std::optional<Size> bgSize;      // where the count stands, if not in the frame's corner
};
void setItemIcon(const ItemPara& para);
// How far a fragment is on its way: a bar named "progressBg", which screens may hide for a while.
Node* addDebrisProgress(Node* parent, Vec2 at, double now, double need);
// What became of a prize that was owned already, above its cell: smaller where it would run into what its neighbours say.
void addTextAbove(Node* cell, const std::string& words, double width);

// The common cell (layout common/item).
struct CommonItem {
    int64_t itemId = 0;
    Json num;
    std::optional<double> afterNum;
    double comDebrisNeed = 1;
    bool showName = false, showLight = false, showRedPoint = false, showGou = false;
    bool showInfo = false;           // a tap opens the item's details, unless there is a
    std::function<void()> callback;  // for it
};
void updateCommonItem(Node* node, const CommonItem& data);
// A small cell of "Image_icon" and "num". The icon's scale is that which the caller gave it, times that of the kind.
void setItemDataSimple(Node* item, int64_t id, const Json& num);
// The cell of a pack or a prize (layout common/goods): frame, icon and count. A tap opens the details over `screen`.
void showItem(Node* cell, int64_t id, const Json& num, Node* screen);

void awardDetails(Node* parentNode, int64_t id);  // what the item is and does, over a screen; a tap closes it

std::string plainName(std::string itemName);  // without its kind in brackets
Color getQualityColor(int quality);
std::string getPropAttributeName(int id);                   // "初始长度"; empty for an unknown one
std::string getPropAttributeType(int id, const Json& num);  // what it adds: "+1.5%"
}  // namespace AM
