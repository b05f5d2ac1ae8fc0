#pragma once
// The messages of one conversation, the newest at the bottom. Only rows in view exist. What arrives while the player reads
// further up moves nothing: a tip counts it. At the top of a private conversation the earlier ones come from disk.

#include <string>

#include "src/app/Player/ChatHistory.h"

class Node;
class TableView;

class MessageList {
public:
    // The tip holds a text "count"; a tap leads to the newest. Windows that a message opens stand in `layer`.
    void build(TableView* table, Node* newTip, Node* layer);
    void show(int channel, const std::string& id);
    void update();  // the conversation has grown, or a message in it has changed
    void showNewest();
    int channel() const { return channel_; }
    const std::string& id() const { return id_; }

private:
    const std::vector<ChatEntry>& entries() const;
    void readEarlier();
    void tellMissed(int count);

    TableView* table_ = nullptr;
    Node* newTip_ = nullptr;
    Node* layer_ = nullptr;
    int channel_ = 0;
    std::string id_;
    size_t shown_ = 0;
    int missed_ = 0;
};
