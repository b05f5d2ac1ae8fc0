#pragma once
// A text box that holds so much and no more: at each change what the player writes is cut to the width, in which a Chinese
// character counts 2, and freed of what must not be sent.

#include <functional>

#include "engine/text/TextField.h"

void limitField(TextField* field, int width, std::function<void()> changed = {});
