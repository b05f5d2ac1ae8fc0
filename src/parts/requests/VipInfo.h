#pragma once
// The VIP level, and the VIP time in which the player sees no ads.

#include <cstdint>

namespace AM {
// Loads the player's VIP level. After a payment the server needs some time, so this asks again until the total of
// payments has grown, up to PD::reqVIPConfigCount times.
void reqvvipInfo();
void askVipTime();  // loads how long the VIP time lasts; retries until the server answers
}  // namespace AM

namespace PD {
void setVipTime(int64_t time, bool add = false);  // sets or extends the VIP time; -1: for ever
inline int reqVIPConfigCount = 5;
}  // namespace PD
