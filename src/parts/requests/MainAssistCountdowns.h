#pragma once
// The hub's countdowns: each runs once a second on the root view, and is started afresh by whoever sets a new time. Those
// of the avatar and its frame hear by themselves when these change.

namespace MainAssist {
void checkVipLeftTime();
void checkHeadTime();
void checkHeadBoxLeftTime();
void checkBagGiftLeftTime();
}  // namespace MainAssist
