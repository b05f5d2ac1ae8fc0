#pragma once
// Shows the name and the badges of a message's sender in one line. The layout of the row has some of these nodes:
// `vipIcon`, `img_zhuangban` with `levelRoom` beside it, `sex`, `txt_nickname`, `charmIcon`, and `Image_socialContact`
// and `Text_socialContact` for the title that is shared with a friend. A node for which the player has no data is
// hidden.

#include "src/features/chat/ChatCards.h"
#include "src/parts/widgets/ByName.h"

// In `nameWidth`, a Chinese character counts 2.
void showPlayerLine(const ByName& row, const ChatPlayer& player, int nameWidth);

std::string shortCount(int count);                  // "99+" above 99
void showBadge(CheckedPtr<Node> badge, int count);  // fills a red dot with its text "count", and fits its width
