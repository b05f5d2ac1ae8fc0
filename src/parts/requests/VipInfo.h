#pragma once
// The VIP level and the time without adverts, asked of the server.

#include <cstdint>

namespace AM {
// Asks for the player's VIP level. After a payment it asks again until the recharge total has grown, as often as
// PD::reqVIPConfigCount says: the server takes its time.
void reqvvipInfo();
void askVipTime();  // how long there are no adverts, as the server has it; until it says so
}  // namespace AM

namespace PD {
void setVipTime(int64_t time, bool add = false);  // seconds without adverts; -1: for ever
inline int reqVIPConfigCount = 5;
}  // namespace PD
