#pragma once
// Cash that the player has earned in an activity and takes out.

#include <functional>

#include "engine/io/Json.h"

namespace AM {
void reqWithdrawGears(const Json& actId, std::function<void(const Json& amounts)> callback);
// `data`: `actId`, `amount`, `selectIndex`, `gpdIndex`; to a payment account also `withdrawType` 1, `name`, `account`.
// What comes with it is booked, whether or not a screen waits.
void reqWithdraw(const Json& data, std::function<void(const Json& data)> callback = {});
}  // namespace AM
