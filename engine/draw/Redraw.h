#pragma once
// For another scale of the stage: who holds a frame that was drawn for the last one gets new pixels in it.
// So a frame's texture and area may be others in the next picture of the screen: ask the frame each time, but copy them
// for another thread.

namespace Pictures {
void redraw();        // the scale has changed
void applyRedrawn();  // hands over what has been drawn since; between two pictures of the screen
}  // namespace Pictures
