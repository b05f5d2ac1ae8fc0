#pragma once
// The friends one talks with: who is there, and what they said last. A swipe to the left asks whether the talk shall be cleared.

#include <functional>
#include <string>

#include "src/parts/lists/ListOf.h"

struct Touch;
enum class TouchPhase : uint8_t;

class Conversations {
public:
    struct Para {
        Node* host = nullptr;
        Node* empty = nullptr;            // shown while there is nobody
        std::function<void()> onChanged;  // another friend is talked with, or nobody any more
    };
    void build(Para para);
    void show();  // there are others, or in another order
    void refresh() { friends_.refresh(); }

private:
    void fill(ListCell& cell, const std::string& accid);
    void touched(ListCell& cell, const std::string& accid, TouchPhase phase, const Touch& touch);
    void choose(const std::string& accid);
    void askToClear(ListCell& cell);

    Para para_;
    ListOf<std::string> friends_;
    std::string swiped_;  // whose row the finger is on, or waits for the answer: rows change their places meanwhile
    bool confirming_ = false;
};
