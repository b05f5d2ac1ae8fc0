#pragma once
// ItemTools: fills item cells on the bag's screens, lists what is in a chest, and sorts items.

#include <cstdint>
#include <vector>

struct Item;
class Node;
namespace BD {
struct BagItem;
}

namespace ItemTools {
struct ChestContent {
    int64_t id = 0, num = 0;  // how many the player gets for each pick
    int index = 0;            // position in the design table, from 1
    int64_t proportion = 0;   // weight in a draw
};
std::vector<ChestContent> splitPram(const Item& chest);

// Fills "icon", "name" and, if it exists, "num" of a cell. The frame is "item", or the cell itself. With
// `detailParent`, a tap on "Panel_touch" opens the item's details there. If the item has no icon, nothing changes.
void setItemData(Node* cell, int64_t itemId, int64_t num, Node* detailParent = nullptr);
void setItemMark(Node* cell, int kind, bool limited);  // sets "mark" on some chests and on all that expires

// These return true if `a` comes before `b`.
bool sortQuality(int64_t a, int64_t b);                        // the better item first
bool sortByLimit(const BD::BagItem& a, const BD::BagItem& b);  // the latest expiry first, permanent items last
bool sortForBag(const BD::BagItem& a, const BD::BagItem& b);   // the earliest expiry first, permanent items last
}  // namespace ItemTools
