#pragma once
// The system's text input: where an input method shows its candidates, and the keyboard of a phone. Does nothing
// without a window.

#include "engine/base/Geometry.h"

namespace Keyboard {
void open(const Rect& field);  // the line being written, in world points; again when it moves
void close();
void windowChanged();  // the window has changed
bool isOnScreen();     // it is shown there, as on a phone
}  // namespace Keyboard
