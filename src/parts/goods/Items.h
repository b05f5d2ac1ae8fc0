#pragma once
// Shows items as they look everywhere: an icon with the scale of its kind, a frame for the quality, a badge for
// fragments, and a count. Also has the names, colours and descriptions of items.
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
    std::string itemBg;  // the frame for its quality
    std::string icon;
    bool iconPlist = false;  // the icon is part of a sheet, not a file of its own
    double iconScale = 1;
    std::string suipianIcon;  // the badge behind the icon, only for fragments
    Vec2 suipianOffset;       // position of the badge, relative to the icon's middle
};
// Returns nothing for an unknown item, and for items that lists don't show: some tokens, and currencies other than gold
// and diamonds.
std::optional<ItemIcon> getItemIcon(int64_t itemId);

// Shows the icon in its natural size, times `scale` and the scale of its kind, and the badge of a fragment. The widget
// can be reused.
void showItemIcon(Image* image, const ItemIcon& icon, double scale = 1);

struct ItemPara {
    Image* imageView = nullptr;  // the widget that shows the icon
    int64_t itemId = 0;
    double defaultScale = 1;
    bool showBg = false;             // shows the frame for its quality
    bool showName = false;           // shows the name below the icon
    Json count;                      // not shown if absent; then the following members have no effect, either
    int64_t changeId = 0;            // the item that the player got instead, because they had this one already
    Json changeNum;                  // count of that item
    bool ownSkin = false;            // the player has the fragment's skin already, so no progress is shown
    std::optional<double> afterNum;  // how many fragments the player has now; by default, as many as are in the bag
    double comDebrisNeed = 1;        // how many fragments make a skin
    std::optional<Size> bgSize;      // the count is in the corner of this size; by default, in that of the frame
};
void setItemIcon(const ItemPara& para);
// Shows how many fragments the player has and needs. Returns the bar, "progressBg", so that screens can hide it for a
// while.
Node* addDebrisProgress(Node* parent, Vec2 at, double now, double need);
// Shows a text above a cell, for example what a prize was exchanged for. A text wider than `width` gets smaller.
void addTextAbove(Node* cell, const std::string& words, double width);

// For cells with the layout common/item.
struct CommonItem {
    int64_t itemId = 0;
    Json num;
    std::optional<double> afterNum;
    double comDebrisNeed = 1;
    bool showName = false, showLight = false, showRedPoint = false, showGou = false;
    bool showInfo = false;           // a tap opens the item's details, if there is no `callback`
    std::function<void()> callback;  // called at a tap
};
void updateCommonItem(Node* node, const CommonItem& data);
// Fills a small cell with the nodes "Image_icon" and "num". The icon keeps its scale in the layout, times that of its
// kind.
void setItemDataSimple(Node* item, int64_t id, const Json& num);
// Fills a cell with the layout common/goods: frame, icon and count. A tap opens the details over `screen`.
void showItem(Node* cell, int64_t id, const Json& num, Node* screen);

void awardDetails(Node* parentNode, int64_t id);  // opens a window that describes the item; a tap closes it

std::string plainName(std::string itemName);  // removes the kind in brackets
Color getQualityColor(int quality);
std::string getPropAttributeName(int id);                   // "初始长度"; empty for an unknown id
std::string getPropAttributeType(int id, const Json& num);  // what the attribute adds: "+1.5%"
}  // namespace AM
