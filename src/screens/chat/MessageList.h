#pragma once
// Shows the messages of one conversation, the newest at the bottom. Only the rows in view exist. If the player is
// reading earlier messages when a new one arrives, the rows stay in place, and a tip counts the new messages. Near the
// top of a private conversation, earlier messages are loaded from disk.

#include <functional>
#include <string>

#include "engine/scene/Node.h"
#include "src/features/chat/ChatHistory.h"

class TableCell;
class TableView;

class MessageList {
public:
    // `newTip` has a text "count"; a tap on it shows the newest message. `layer` is the parent of the windows that a
    // message opens.
    void build(TableView* table, Node* newTip, Node* layer);
    void show(int channel, const std::string& id);
    void showAdded();  // call this when the conversation has a new entry
    void showNewest();
    // Keeps the lower right corner free for a button. If the last message is the player's own, an empty row moves it
    // up.
    void keepCornerFree(bool on);
    // Builds the rows in view again, without moving them. `filter` selects the messages; without it, all are rebuilt.
    void redraw(const std::function<bool(const ChatEntry&)>& filter = {});
    // Call this when the title or the VIP level of this player has changed.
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

    TableView* table_ = nullptr;
    Node* newTip_ = nullptr;
    Node* layer_ = nullptr;
    Ref<Node> rowTemplates_;
    ChatHistory::Key conversation_;
    size_t entryCount_ = 0;
    bool isCornerFree_ = false, hasEmptyRow_ = false;  // the empty row is the last one
    int missedCount_ = 0;
    bool isUpdating_ = false;  // the list scrolls because of a change, not by the player's finger
};
