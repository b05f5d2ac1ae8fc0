#pragma once
// What follows a reward that raised the player's dress value: how much, the new level, the new place in the ranking.

#include <functional>
#include <optional>

#include "engine/io/Json.h"

class Node;

struct UpDressPara {
    Node* node = nullptr;  // default: the root view
    std::optional<int> order;
    std::function<void()> callback;  // after the last of the popups; at once when the value did not rise
};

namespace UpDressMg {
// `dressInfo`: as the reply to a reward brings it.
void book(const Json& dressInfo);  // level and value, for the screens that show them. Harmless a second time
void showUpDress(const Json& dressInfo, UpDressPara para = {});  // books it, too
}  // namespace UpDressMg
