#pragma once
// What was on show when the place changes stays over the new one until that has its pictures, and then fades: nobody sees
// a place half built, nor a hall that only leads on into the next match. Toasts, dialogs and loading overlays lie above
// it. The new place hears all touches, but for such a hall: there nobody means what lies below, and after a moment a
// sign says that something goes on.

#include <functional>

#include "engine/draw/Pictures.h"

class Node;

namespace SceneTransition {
void start();                // as the place is about to change; nothing happens headless
void start(FrameRef shown);  // with this picture; it takes the place of an earlier one
bool wasTapped();            // the player has tapped while the hall led on
// Each tap while this place is there, also one that a loading overlay takes: the player is in a hurry.
void onEachTap(Node* place, std::function<void()> fn);
}  // namespace SceneTransition
