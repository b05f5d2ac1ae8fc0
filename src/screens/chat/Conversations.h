#pragma once
// The list of private conversations in the chat window. After a swipe to the left, a dialog offers to delete one.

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
        std::function<void()> onChanged;  // another conversation is open, or none
    };
    void build(Para para);
    void show();  // after a change of the list
    void refresh() { friends_.refresh(); }

private:
    void fill(ListCell& cell, const std::string& accid);
    void onRowTouch(ListCell& cell, const std::string& accid, TouchPhase phase, const Touch& touch);
    void choose(const std::string& accid);
    void askToClear(ListCell& cell);

    Para para_;
    ListOf<std::string> friends_;
    std::string swiped_;       // friend whose row is being swiped or deleted; the rows may change places
    bool confirming_ = false;  // the dialog is open
};
