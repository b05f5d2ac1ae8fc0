#pragma once
// Hides the change to another screen: a picture of the old screen covers the new one until its pictures are loaded, and
// then fades. The player thus sees neither a half-built screen nor a hall that only leads on to the next match. Toasts,
// dialogs and loading overlays stay above the picture.
// Touches reach the new screen. Only above such a hall does the picture block them. It then also shows a loading
// animation after a moment.

#include <functional>

#include "engine/draw/Pictures.h"

class Node;

namespace SceneTransition {
void start();                // call it just before the screen changes; does nothing in a headless game
void start(FrameRef shown);  // with this picture; replaces an earlier one
bool wasTapped();            // whether the player has tapped while the hall only led on
// Calls `fn` at each tap while `screen` exists, even if a loading overlay takes the tap. Such a player is in a hurry.
void onEachTap(Node* screen, std::function<void()> fn);
}  // namespace SceneTransition
