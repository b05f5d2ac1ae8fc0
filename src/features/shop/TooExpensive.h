#pragma once
// Whether the player can pay a price. Who can't is told so, and led to where more can be had.

class Node;

namespace AM {
enum class Money : int { diamonds = 1, gold = 2 };
bool isTooExpensive(Money type, double num);  // the player has less than that, as far as it is known (Booking::unsure)
// True: the player has less than `num`, is told so, and soon stands where more can be had. `parent`: Panels::layer() if
// null. `asker`: whoever closes it first stays here.
bool moneyNoEnoughTip(Node* parent, Money type, double num, Node* asker = nullptr);
}  // namespace AM
