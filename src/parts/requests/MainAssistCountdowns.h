#pragma once
// Countdowns for things that expire. They run once a second. After you set a new time, call the matching function,
// which starts the countdown again. Those of the avatar and its frame also start when UPDATE_HEAD and UPDATE_HEAD_BOX
// are dispatched.

namespace MainAssist {
void checkVipLeftTime();
void checkHeadTime();
void checkHeadBoxLeftTime();
void checkBagGiftLeftTime();
}  // namespace MainAssist
