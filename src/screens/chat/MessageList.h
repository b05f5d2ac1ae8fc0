#pragma once
// The messages of one conversation, the newest at the bottom. Only rows in view exist. What arrives while the player reads
// further up moves nothing: a tip counts it. Near the top of a private conversation the earlier ones come from disk.

#include <functional>
#include <string>

#include "engine/scene/Node.h"
#include "src/features/chat/ChatHistory.h"

class TableView;

class MessageList {
public:
    // The tip holds a text "count"; a tap leads to the newest. Windows that a message opens stand in `layer`.
    void build(TableView* table, Node* newTip, Node* layer);
    void show(int channel, const std::string& id);
    void add();  // the conversation has grown
    void showNewest();
    // A button lies in the lower right corner: the player's own message stays above it while it is the last.
    void keepCornerFree(bool on);
    // The rows in view again, where they stand.
    void redraw(const std::function<bool(const ChatEntry&)>& which = {});
    void showSenderAgain(const std::string& accid);  // who has another title, or another VIP level

private:
    const std::vector<ChatEntry>& entries() const;
    Ref<Node> rowOf(int index) const;
    bool atNewest() const;
    void count();
    void scrolled();
    void showMissedCount(int count);

    TableView* table_ = nullptr;
    Node* newTip_ = nullptr;
    Node* layer_ = nullptr;
    Ref<Node> rowTemplates_;
    ChatHistory::Key conversation_;  // that is shown
    size_t shownCount_ = 0;
    bool corner_ = false, gap_ = false;  // gap: one more row, without a message
    int missed_ = 0;
    bool growing_ = false;
};
