#pragma once
// Limits the width of the text in a field, in which a Chinese character counts 2. Also removes characters that aren't
// allowed in names and messages, such as quotes (AM::fmtStrByte).

#include <functional>

#include "engine/text/TextField.h"

void limitField(TextField* field, int width, std::function<void()> changed = {});
