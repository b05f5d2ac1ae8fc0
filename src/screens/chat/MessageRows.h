#pragma once
// Creates the rows of a conversation, one layout for each kind of message. The layouts are in
// res/layouts/chat/chat/ChatWidget.xml. Messages of other players are at the left, the player's own at the right.

#include "engine/scene/Node.h"
#include "src/player/ChatEntry.h"

namespace MessageRows {
struct RowContext {
    int channel = 0;
    std::string id;  // of the conversation
    double width = 0;
    Node* layer = nullptr;            // parent of the windows that a row opens
    const Node* templates = nullptr;  // from `loadTemplates`, which a list calls once
};
Ref<Node> loadTemplates();
double heightOf(const ChatEntry& entry);
Ref<Node> make(const ChatEntry& entry, const RowContext& context);
// Fills the name and badges, also after a change of title or VIP level.
void showSender(Node* row, const ChatEntry& entry);
std::string timeText(int64_t time, int64_t now);        // text of a time mark
std::string sanitizeMarkup(const std::string& markup);  // keeps only colours and line breaks
}  // namespace MessageRows
