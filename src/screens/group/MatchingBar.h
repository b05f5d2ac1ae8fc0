#pragma once
// The strip that shows how long the team has been waiting for a match, with a button to cancel.

#include <functional>

#include "src/parts/widgets/ByName.h"

class MatchingBar {
public:
    // `bar` has "time" and "btn_stop". It is hidden until it opens.
    void build(Node* bar, int page, std::function<void()> cancel);
    void open();  // starts at 00:00, even if it is running
    void stop();
    bool isRunning() const { return timer_ != 0; }

private:
    Node* bar_ = nullptr;
    int page_ = 0, timer_ = 0, seconds_ = 0;  // page_: for the analytics; 0: none
};
