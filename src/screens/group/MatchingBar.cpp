/*
 * Shows a waiting strip and counts its seconds with a timer on the strip's node. A nonzero timer
 * id marks a run, so reopening restarts the clock without a second analytics report, and stop()
 * reports just once.
 */
#include "src/screens/group/MatchingBar.h"

#include "src/base/tables/GamePointData.h"
#include "src/parts/requests/Machine.h"

namespace {
std::string clockText(int seconds) {
    char text[8];
    // Minutes wrap after an hour, which keeps the text at five characters: 75 gives "01:15", 3600
    // gives "00:00".
    std::snprintf(text, sizeof text, "%02d:%02d", seconds / 60 % 60, seconds % 60);
    return text;
}
}  // namespace

void MatchingBar::build(Node* bar, int page, std::function<void()> cancel) {
    page_ = page;
    if (!(bar_ = bar)) return;
    bar_->setVisible(false);
    ByName(bar_).node("btn_stop")->onClick(std::move(cancel));
}

void MatchingBar::open() {
    if (!bar_) return;
    bar_->setVisible(true);
    if (!isRunning() && page_) Machine::trackPage(page_, GPD::TYPE_SHOW);
    bar_->cancel(timer_);
    seconds_ = 0;
    const ByName nodes(bar_);
    nodes.setText("time", clockText(0));
    timer_ = bar_->every(1, [this, nodes](double) { nodes.setText("time", clockText(++seconds_)); });
}

void MatchingBar::stop() {
    if (!isRunning()) return;
    bar_->cancel(std::exchange(timer_, 0));
    bar_->setVisible(false);
    if (page_) Machine::trackPage(page_, GPD::TYPE_CLOSE);
}
