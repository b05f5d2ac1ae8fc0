#pragma once
// The medals of a run, as its questions show them: one row around the layout's own sample.

#include "engine/io/Json.h"
#include "src/parts/widgets/ByName.h"

void showPrizes(const ByName& view, const Json& prizes);
// Icon "Image_icon", name and count ("×3") of one of them, nothing for an unknown item; `name` and `count` are the texts'
// names.
void showPrize(const ByName& cell, const Json& prize, const char* name, const char* count, const char* times = "x");
