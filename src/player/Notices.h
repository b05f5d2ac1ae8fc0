#pragma once
// Stores notices from players that wait for their banner.

#include <deque>

#include "engine/io/Json.h"

namespace PD {
struct NoticeQueue {
    std::deque<Json> data;
    int playing = 0;  // the number of the notice on the screen; 0: none
};
inline NoticeQueue giftTipMsgQueue, onlineMsgQueue;
}  // namespace PD
