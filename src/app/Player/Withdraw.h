#pragma once
// Money that the player has earned in cash activities and takes out.

#include <functional>

#include "engine/io/Json.h"

class Node;

namespace AM {
void reqWithdrawGears(const Json& actId, std::function<void(const Json& amounts)> callback);
// `data`: `actId`, `amount`, `selectIndex`, `gpdIndex`; to a payment account also `withdrawType` 1, `name`, `account`.
// What comes with it is booked whether or not somebody waits. `button` is dead meanwhile.
void reqWithdraw(const Json& data, std::function<void(const Json& data)> callback = {}, Node* button = nullptr);
}  // namespace AM
