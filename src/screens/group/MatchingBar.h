#pragma once
// The strip that tells how long the team has been waiting to be matched, with the way out.

#include <functional>

#include "src/parts/widgets/ByName.h"

class MatchingBar {
public:
    // `bar` holds "time" and "btn_stop"; it is hidden until it opens.
    void build(Node* bar, int page, std::function<void()> cancel);
    void open();  // from 00:00, also while it runs
    void stop();
    bool isRunning() const { return timer_ != 0; }

private:
    Node* bar_ = nullptr;
    int page_ = 0, timer_ = 0, seconds_ = 0;  // page_: of analytics dots; 0: none
};
