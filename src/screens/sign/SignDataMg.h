#pragma once
// SignDataMg: the data of the daily sign-in, for its window and for the hall's button, red dot and popup. Dispatches
// UPDATE_SIGN when they change.

#include <functional>

#include "engine/io/Json.h"

namespace SignDataMg {
inline Json signData;  // the last reply; absent until the first one after a login
void requestData(std::function<void()> onFailed = {});
void initSignData(const Json& data);
bool isTodayUnclaimed();  // today's reward hasn't been claimed
bool hasRedDot();         // today's reward can still be claimed, or multiplied by watching an ad

// --- A day of `signData`
enum ClaimProgress { unclaimed, claimedOnce, claimedFully };  // `status` of a day; fully: with the ad bonus
bool isToday(const Json& day);
bool hasAdBonus(const Json& day);  // an ad multiplies the day's reward
bool isClaimed(const Json& day);   // with or without the ad bonus
}  // namespace SignDataMg
