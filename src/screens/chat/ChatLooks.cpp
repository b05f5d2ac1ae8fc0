/*
 * Turns table rows into bubble looks and works out the inside of a bubble from widths alone,
 * without touching a node. planBubble() first settles the width, then the room for the text, and
 * places text and face last, because their positions in an own bubble depend on both.
 */
#include "src/screens/chat/ChatLooks.h"

#include <algorithm>

#include "src/base/texts/Text.h"
#include "src/features/chat/ChatCards.h"

namespace {
constexpr double kMinWidth = 248, kMaxWidth = 748;  // of a bubble; the minimum doesn't count the part that stretches

// The cell holds a list of numbers as text. A missing or unreadable number counts as 0.
double numberAt(const Json& list, size_t index) {
    const auto numbers = AM::splitStrI(list.text());
    return index < numbers.size() ? numbers[index].value_or(0) : 0;
}
}  // namespace

TalkBox::TalkBox(const Json& row, int64_t id)
    : id(id),
      icon(row["icon"].text() + ".png"),
      color{uint8_t(numberAt(row["color"], 0)), uint8_t(numberAt(row["color"], 1)), uint8_t(numberAt(row["color"], 2))},
      middle{numberAt(row["bgClip"], 0), numberAt(row["bgClip"], 1), numberAt(row["bgClip"], 2),
             numberAt(row["bgClip"], 3)},
      tailMargin(numberAt(row["textOffset"], 0)),
      endMargin(numberAt(row["textOffset"], 1)),
      textOffsetY(row["textOffsetY"].number()) {}

namespace GD {
Table<TalkBox> talkbox("talkbox");
Table<PlainRow> emoji("emoji"), specialEmoji("specialEmoji");
}  // namespace GD

const TalkBox* talkBoxOf(int64_t id) {
    const TalkBox* box = GD::talkbox[id];
    return box ? box : GD::talkbox[ChatHistory::defaultTalkBoxId];
}

BubblePlan planBubble(const TalkBox& box, double textWidth, double faceWidth, bool own, bool limited) {
    const double otherWidth = box.tailMargin + box.endMargin + faceWidth;
    BubblePlan plan;
    // Margins of 40 and 20 and a text of 100 need 160, but a middle 30 wide raises this to 218. In
    // an own bubble, the text then begins at 218 - 40 - 100 = 78.
    plan.width = std::max(textWidth + otherWidth, kMinWidth - box.middle.width);
    plan.scrolls = limited && plan.width > kMaxWidth;
    if (plan.scrolls) plan.width = kMaxWidth;
    plan.textRoom = plan.scrolls ? kMaxWidth - otherWidth : textWidth;
    plan.textX = own ? plan.width - box.tailMargin - plan.textRoom : box.tailMargin + faceWidth;
    plan.faceX = own ? box.endMargin + faceWidth / 2 : box.tailMargin + faceWidth / 2;
    return plan;
}
