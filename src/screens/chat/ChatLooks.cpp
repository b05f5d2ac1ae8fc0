#include "src/screens/chat/ChatLooks.h"

#include <algorithm>

#include "src/base/texts/Text.h"
#include "src/features/chat/ChatCards.h"

namespace {
constexpr double kMinWidth = 248, kMaxWidth = 748;  // of a bubble; the part that stretches counts off the first

double part(const Json& written, size_t index) {
    const auto parts = AM::splitStrI(written.text());
    return index < parts.size() ? parts[index].value_or(0) : 0;
}
}  // namespace

TalkBox::TalkBox(const Json& row, int64_t id)
    : id(id),
      icon(row["icon"].text() + ".png"),
      color{uint8_t(part(row["color"], 0)), uint8_t(part(row["color"], 1)), uint8_t(part(row["color"], 2))},
      middle{part(row["bgClip"], 0), part(row["bgClip"], 1), part(row["bgClip"], 2), part(row["bgClip"], 3)},
      before(part(row["textOffset"], 0)),
      after(part(row["textOffset"], 1)),
      lift(row["textOffsetY"].number()) {}

namespace GD {
Table<TalkBox> talkbox("talkbox");
Table<PlainRow> emoji("emoji"), specialEmoji("specialEmoji");
}  // namespace GD

const TalkBox* talkBoxOf(int64_t id) {
    const TalkBox* box = GD::talkbox[id];
    return box ? box : GD::talkbox[ChatHistory::defaultTalkBoxId];
}

BubblePlan planBubble(const TalkBox& box, double text, double face, bool own, bool limited) {
    const double around = box.before + box.after + face;
    BubblePlan plan;
    plan.width = std::max(text + around, kMinWidth - box.middle.width);
    plan.slides = limited && plan.width > kMaxWidth;
    if (plan.slides) plan.width = kMaxWidth;
    plan.strip = plan.slides ? kMaxWidth - around : text;
    plan.text = own ? plan.width - box.before - plan.strip : box.before + face;
    plan.face = own ? box.after + face / 2 : box.before + face / 2;
    return plan;
}
