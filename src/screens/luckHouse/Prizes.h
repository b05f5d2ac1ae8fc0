#pragma once
// Shows the medals of a run in a row, which is centred at the layout's sample.

#include "engine/io/Json.h"
#include "src/parts/widgets/ByName.h"

void showPrizes(const ByName& view, const Json& prizes);
// Shows icon, name and count ("×3") of a prize, or nothing for an unknown item. `name` and `count` are text nodes.
// Without `count`, the count follows the name. `times` is the sign before the number.
void showPrize(const ByName& cell, const Json& prize, const char* name, const char* count, const char* times = "x");
