#pragma once
// What the phone must allow first.

#include <functional>
#include <string>

namespace AM {
enum class Permission { album = 1, microphone };
// Runs `callback` once the permissions are granted; a player who refused reads why they are needed.
void hasPermission(Permission type, const std::string& permissions, std::function<void()> callback);
}  // namespace AM
