#pragma once
// The list of private conversations in the chat window. A row shows whether the friend is online, or their latest
// unread message. After a swipe to the left, a dialog asks whether to delete the conversation.

#include <functional>
#include <string>

#include "src/parts/lists/ListOf.h"

struct Touch;
enum class TouchPhase : uint8_t;

class Conversations {
public:
    struct Para {
        Node* host = nullptr;
        Node* empty = nullptr;            // shown while there are no conversations
        std::function<void()> onChanged;  // called when another conversation was chosen, or the open one was deleted
    };
    void build(Para para);
    void show();  // call this after the list or its order has changed
    void refresh() { friends_.refresh(); }

private:
    void fill(ListCell& cell, const std::string& accid);
    void onRowTouch(ListCell& cell, const std::string& accid, TouchPhase phase, const Touch& touch);
    void choose(const std::string& accid);
    void askToClear(ListCell& cell);

    Para para_;
    ListOf<std::string> friends_;
    std::string swiped_;       // friend whose row is being swiped or deleted; the rows may change their order meanwhile
    bool confirming_ = false;  // the dialog is open
};
