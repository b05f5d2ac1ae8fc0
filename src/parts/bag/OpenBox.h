#pragma once
// BD: opening chests.

#include <functional>

#include "src/parts/requests/Machine.h"

namespace BD {
// `choice`: the contents of a self-selected chest as JSON text; an empty object for all others. A refusal is shown to
// the player; `failed` follows. `opened` is called in every scene state, since the reply holds goods.
void reqOpenBox(int64_t boxId, int64_t count, Json choice, std::function<void(const Reply&)> opened,
                std::function<void()> failed = {});
}  // namespace BD
