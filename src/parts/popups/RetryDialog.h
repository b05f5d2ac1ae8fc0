#pragma once
// Dialogs for a step that failed: the player can try again or leave. Close them when the step succeeds after all.

#include <functional>
#include <string>

class BaseGame;

// Shows the reason, with the buttons "try again" and "back to the hall".
BaseGame* showRetryDialog(const std::string& reason, std::function<void()> retry);

namespace AM {
// Tells the player that the connection is lost. He can log in again, or call `connect`.
BaseGame* askToConnect(std::function<void()> connect);
}  // namespace AM
