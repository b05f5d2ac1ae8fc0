#pragma once
// Money that the player has earned in cash activities and takes out, and what the server says of itself where it promises money
// or parcels.

#include <functional>
#include <string>

#include "engine/io/Json.h"

class Node;
class Text;

namespace PD {
inline std::string serviceNotice;  // that it only plays this through; empty: a real service
}

namespace AM {
void showServiceNotice(Text* line);  // in place of what stands there, if there is a notice
void reqWithdrawGears(const Json& actId, std::function<void(const Json& amounts)> callback);
// `data`: `actId`, `amount`, `selectIndex`, `gpdIndex`; to a payment account also `withdrawType` 1, `name`, `account`.
// What comes with it is booked whether or not somebody waits. `button` is dead meanwhile.
void reqWithdraw(const Json& data, std::function<void(const Json& data)> callback = {}, Node* button = nullptr);
}  // namespace AM
