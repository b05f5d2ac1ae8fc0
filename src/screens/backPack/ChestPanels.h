#pragma once
// Opens chests from the bag. The player chooses how many and, for some chests, what to take. The contents are credited
// even if the windows have closed.

#include <cstdint>
#include <functional>

class ListView;
class Node;

void openChest(int64_t itemId);

// Fills the strip with `count` copies of `sample`, which is removed. They are centred if they fit, and scroll
// otherwise.
void showStrip(ListView* strip, Node* sample, size_t count, const std::function<void(Node* cell, size_t index)>& fill);
// Fills a card of the layout backPack/choice. `num`: what the player gets for each pick. A tap on an item shows its
// details over `screen`.
void showChoice(Node* screen, Node* card, int64_t itemId, int64_t num, bool owned);
