#pragma once
// For another scale of the stage: who holds a frame that was drawn for the last one gets new pixels in it.

namespace Pictures {
void redraw();  // the scale has changed
void renew();   // hands over what has been drawn since; between two pictures of the screen
}  // namespace Pictures
