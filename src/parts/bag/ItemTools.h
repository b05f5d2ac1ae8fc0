#pragma once
// ItemTools: cells of items in the bag's screens, what is in a chest, and in which order items stand.

#include <cstdint>
#include <vector>

struct Item;
class Node;
namespace BD {
struct BagItem;
}

namespace ItemTools {
struct ChestContent {
    int64_t id = 0, num = 0;  // num: for each pick
    int index = 0;            // its place in the design data, from 1
    int64_t proportion = 0;   // its weight in a draw
};
std::vector<ChestContent> splitPram(const Item& chest);

// Fills "icon", "name" and, where there is one, "num" of a cell; its frame is "item", or the cell itself. With
// `detailParent`, a tap on "Panel_touch" opens the item's details there. An item without a look changes nothing.
void setItemData(Node* cell, int64_t itemId, int64_t num, Node* detailParent = nullptr);
void setItemMark(Node* cell, int kind, bool limited);  // "mark": some chests, and all that runs out

// True: `a` stands before `b`.
bool sortQuality(int64_t a, int64_t b);                        // the better item first, by their ids
bool sortByLimit(const BD::BagItem& a, const BD::BagItem& b);  // the later limit first, what stays last
bool sortForBag(const BD::BagItem& a, const BD::BagItem& b);   // what runs out soonest first, what stays last
}  // namespace ItemTools
