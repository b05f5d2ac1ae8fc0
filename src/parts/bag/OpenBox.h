#pragma once
// Opens chests from the bag.

#include <functional>

#include "src/parts/requests/Machine.h"

namespace BD {
// `choice` is JSON text with the chosen contents of a chest with a choice, or an empty object for other chests.
// `opened` is called in every scene state, because the reply grants items. If the server refuses, a toast tells the
// reason, and `failed` is called.
void reqOpenBox(int64_t boxId, int64_t count, Json choice, std::function<void(const Reply&)> opened,
                std::function<void()> failed = {});
}  // namespace BD
