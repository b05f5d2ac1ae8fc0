#pragma once
// Controls the system's text input: the keyboard of a phone, and where an input method shows its candidates. Does
// nothing without a window.

#include "engine/base/Geometry.h"

namespace Keyboard {
void open(const Rect& field);  // the line being edited, in world points; call it again when the line moves
void close();
void windowChanged();  // call it when the window has another size
bool isOnScreen();     // whether the keyboard is on the screen, as on a phone
}  // namespace Keyboard
