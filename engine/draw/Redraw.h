#pragma once
// Draws pictures again when the scale of the screen has changed.
// Frames that are in use get new pixels. So a frame's texture and area can change from one picture of the screen to the
// next: read them from the frame each time, but copy them for another thread.

namespace Pictures {
void redraw();        // call it when the scale has changed
void applyRedrawn();  // gives frames the pixels that are ready; call it between two pictures of the screen
}  // namespace Pictures
