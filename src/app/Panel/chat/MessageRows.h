#pragma once
// A row of the chat for each kind of message. Their looks are in res/layouts/chat/chat/ChatWidget.xml: other players
// stand at the left, the player's own messages at the right.

#include "engine/scene/Node.h"
#include "src/app/Player/ChatEntry.h"

namespace MessageRows {
double heightOf(const ChatEntry& entry);
// `layer`: where windows stand that a row opens.
Ref<Node> make(const ChatEntry& entry, int channel, const std::string& id, double width, Node* layer);
std::string timeText(int64_t time, int64_t now);  // of a time mark
}  // namespace MessageRows
