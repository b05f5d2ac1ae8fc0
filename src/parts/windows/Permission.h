#pragma once
// Asks for the phone's permissions.

#include <functional>
#include <string>

namespace AM {
enum class Permission { album = 1, microphone };
// Calls `callback` when the Android permissions have been granted. If the player refuses, a window explains why they
// are needed; `callback` is also called if they then agree.
void hasPermission(Permission type, const std::string& permissions, std::function<void()> callback);
}  // namespace AM
