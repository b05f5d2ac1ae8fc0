#pragma once
// Opens chests from the bag. The player chooses how many to open and, for self-selected chests, what to take. The
// contents are credited when the reply arrives, even if the windows have closed.

#include <cstdint>
#include <functional>

class ListView;
class Node;

// Opens a window with the chest and its possible contents.
void openChest(int64_t itemId);

// Fills the strip with `count` copies of `sample`, which is removed from its parent. `fill` gets each copy. If they fit
// into the strip, they are centred; otherwise it scrolls.
void showStrip(ListView* strip, Node* sample, size_t count, const std::function<void(Node* cell, size_t index)>& fill);
// Fills a card of the layout backPack/choice with an item or a skin. `num` is how many the player gets for each pick. A
// tap on an item's icon shows its details over `screen`.
void showChoice(Node* screen, Node* card, int64_t itemId, int64_t num, bool owned);
