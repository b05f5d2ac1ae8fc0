#pragma once
// PD: notices that players send each other and that wait for their banner.

#include <deque>

#include "engine/io/Json.h"

namespace PD {
struct NoticeQueue {
    std::deque<Json> data;
    bool isPlaying = false;  // a banner of this kind is on screen
};
inline NoticeQueue giftTipMsgQueue, onlineMsgQueue;
}  // namespace PD
