#pragma once
// Checks whether the player can pay a price. If not, a toast says so, and the game opens a screen that sells the
// currency.

class Node;

namespace AM {
enum class Money : int { diamonds = 1, gold = 2 };
// Returns whether the player has less than `num`. Returns false while the balance is uncertain, see
// IdempotentRequest::hasUnanswered.
bool isTooExpensive(Money type, double num);
// The same, but if the player has too little, also shows the toast and then the screen. `parent`: parent of the screen,
// by default Panels::layer(). If `asker` is closed before the screen opens, it doesn't open.
bool moneyNoEnoughTip(Node* parent, Money type, double num, Node* asker = nullptr);
}  // namespace AM
