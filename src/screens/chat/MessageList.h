#pragma once
// Shows a conversation, with the newest message at the bottom. While the player reads earlier messages, new ones don't
// move the list, and a tip counts them. Earlier private messages are loaded from disk when the player scrolls near the
// top.

#include <functional>
#include <string>

#include "engine/scene/Node.h"
#include "src/features/chat/ChatHistory.h"

class TableCell;
class TableView;

class MessageList {
public:
    // `newTip` has a text "count". `layer` is the parent of windows that a message opens.
    void build(CheckedPtr<TableView> table, CheckedPtr<Node> newTip, Node* layer);
    void show(int channel, const std::string& id);
    void showAdded();  // after a new entry
    void showNewest();
    // Keeps the lower right corner free for a button: an empty row follows if the last message is the player's own.
    void keepCornerFree(bool on);
    // Rebuilds the rows in view, or those that match `filter`, without moving them.
    void redraw(const std::function<bool(const ChatEntry&)>& filter = {});
    // After a change of title or VIP level.
    void refreshSender(const std::string& accid);

private:
    const std::vector<ChatEntry>& entries() const;
    double heightOf(int index) const;
    Ref<TableCell> createCell(int index) const;
    Ref<Node> rowOf(int index) const;
    bool atNewest() const;
    void updateRowCount();
    void onScrolled();
    void showMissedCount(int count);

    CheckedPtr<TableView> table_;
    CheckedPtr<Node> newTip_;
    Node* layer_ = nullptr;
    Ref<Node> rowTemplates_;
    ChatHistory::ConversationKey conversation_;
    size_t entryCount_ = 0;
    bool isCornerFree_ = false, hasEmptyRow_ = false;
    int missedCount_ = 0;
    bool isUpdating_ = false;  // true: the list itself causes the scroll events, so they are ignored
};
