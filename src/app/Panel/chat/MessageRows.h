#pragma once
// A row of the chat for each kind of message. Their looks are in res/layouts/chat/chat/ChatWidget.xml: other players
// stand at the left, the player's own messages at the right.

#include "engine/scene/Node.h"
#include "src/app/Player/ChatEntry.h"

namespace MessageRows {
double heightOf(const ChatEntry& entry);
Ref<Node> make(const ChatEntry& entry, int channel, double width);
std::string timeText(int64_t time, int64_t now);  // of a time mark
}  // namespace MessageRows
