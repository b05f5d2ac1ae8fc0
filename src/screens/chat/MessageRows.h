#pragma once
// A row of the chat for each kind of message. Their looks are in res/layouts/chat/chat/ChatWidget.xml: other players
// stand at the left, the player's own messages at the right.

#include "engine/scene/Node.h"
#include "src/player/ChatEntry.h"

namespace MessageRows {
struct RowContext {
    int channel = 0;
    std::string id;  // of the conversation
    double width = 0;
    Node* layer = nullptr;            // where windows stand that a row opens
    const Node* templates = nullptr;  // from `looks`, which a list asks for once
};
Ref<Node> loadTemplates();
double heightOf(const ChatEntry& entry);
Ref<Node> make(const ChatEntry& entry, const RowContext& place);
void showSender(Node* row, const ChatEntry& entry);     // again: who has another title, or another VIP level
std::string timeText(int64_t time, int64_t now);        // of a time mark
std::string sanitizeMarkup(const std::string& markup);  // what others write may colour and break lines, no more
}  // namespace MessageRows
