#pragma once
// LG: the words of the chat.

#include "src/app/Tools/Languages.h"

namespace LG::chat {
inline constexpr Words image = "[图片]", expression = "[表情]", redenvelope = "[红包]";
inline constexpr Words defaultTip = "恭喜发财，大吉大利！";
inline constexpr Words defaultBackTip = "谢谢老板！";
}  // namespace LG::chat
