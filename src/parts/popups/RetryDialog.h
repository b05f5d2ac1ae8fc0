#pragma once
// The way out of a road that goes no further: try again, or back to the hall. It goes when the road
// leads on after all.

#include <functional>
#include <string>

class BaseGame;

BaseGame* showRetryDialog(const std::string& why, std::function<void()> retry);

namespace AM {
// The line is gone, and does not come back by itself: does the player log in anew, or `connect`?
BaseGame* askToConnect(std::function<void()> connect);
}  // namespace AM
