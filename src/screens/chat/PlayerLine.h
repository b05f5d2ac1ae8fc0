#pragma once
// Who says something, in one line: a layout's row of the parts `vipIcon`, `img_zhuangban` with `levelRoom` beside it, `sex`,
// `txt_nickname`, `charmIcon`, `Image_socialContact` and `Text_socialContact` (the title shared with a friend). What a player
// lacks is hidden, and so is what a layout lacks.

#include "src/features/chat/ChatCards.h"
#include "src/parts/widgets/ByName.h"

void showPlayerLine(const ByName& row, const ChatPlayer& player, int nameWidth);  // a Chinese character counts 2

std::string shortCount(int count);       // "99+" above 99
void showBadge(Node* badge, int count);  // a red dot with the text "count": wide enough for it
