#pragma once
// Withdrawals of money that the player has earned in events, and the server's notice on screens that promise money or
// parcels.

#include <functional>
#include <string>

#include "engine/io/Json.h"

class Node;
class Text;

namespace PD {
inline std::string serviceNotice;  // says that payouts are only simulated; empty: they are real
}

namespace AM {
void showServiceNotice(Text* label);  // replaces the label's text, if there is a notice
void reqWithdrawGears(const Json& actId, std::function<void(const Json& amounts)> callback);
// `data` contains `actId`, `amount`, `selectIndex` and `gpdIndex`, and for a payment account also `withdrawType` 1,
// `name` and `account`. Rewards that come with the withdrawal are credited in any case. `button` is disabled meanwhile.
void reqWithdraw(const Json& data, std::function<void(const Json& data)> callback = {}, Node* button = nullptr);
}  // namespace AM
