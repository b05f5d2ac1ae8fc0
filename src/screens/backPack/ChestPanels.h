#pragma once
// Opening a chest of the bag: how many, and for some chests, what to take. The contents are booked when the answer
// comes, whatever screen is open then.

#include <cstdint>
#include <functional>

class ListView;
class Node;

// Shows the chest and what may be in it, above the screen that is open.
void openChest(int64_t itemId);

// Copies of `sample`, each filled by its index. A few stand in the middle; more of them scroll.
void showStrip(ListView* strip, Node* sample, size_t count, const std::function<void(Node* cell, size_t index)>& fill);
// A card of the layout backPack/choice: the item or skin, and how many a pick brings. Details come up over `screen`.
void showChoice(Node* screen, Node* card, int64_t itemId, int64_t num, bool owned);
