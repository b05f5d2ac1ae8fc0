#pragma once
// Shows the medals of a run in a row, which is centred at the layout's sample.

#include "engine/io/Json.h"
#include "src/parts/widgets/ByName.h"

void showPrizes(const ByName& view, const Json& prizes);
// Shows the icon, the name and the count ("×3") of a prize, or nothing if the item is unknown. `name` and `count` are
// the names of the text nodes. Without `count`, the count follows the name. `times` is the sign before the number.
void showPrize(const ByName& cell, const Json& prize, const char* name, const char* count, const char* times = "x");
