#pragma once
// Hides the change to another screen: a picture of the old screen covers the new one until its pictures are loaded, and
// then fades. The player thus sees no half-built screen, and no hall that is only a stop on the way to the next match.
// Toasts, dialogs and loading overlays stay above the picture.
// Touches reach the new screen. Only while the player passes through the hall does the picture block them. After a
// moment, it then also shows a loading animation.

#include <functional>

#include "engine/draw/Pictures.h"

class Node;

namespace SceneTransition {
void start();                // call it just before the screen changes; does nothing in a headless game
void start(FrameRef shown);  // with this picture; replaces an earlier one
bool wasTapped();            // whether the player has tapped while passing through the hall
// Calls `fn` at each tap while `screen` exists, even if a loading overlay takes the tap. Loading screens use it to end
// their hint early.
void onEachTap(Node* screen, std::function<void()> fn);
}  // namespace SceneTransition
