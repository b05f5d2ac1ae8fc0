#pragma once
// PD: notices that players send each other and that wait for their banner.

#include <deque>

#include "engine/io/Json.h"

namespace PD {
struct NoticeQueue {
    std::deque<Json> data;
    int playing = 0;  // the number of the one on screen; 0: none
};
inline NoticeQueue giftTipMsgQueue, onlineMsgQueue;
}  // namespace PD
