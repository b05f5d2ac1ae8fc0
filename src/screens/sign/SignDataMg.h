#pragma once
// SignDataMg: the sign-in of the day. The hall's button, red dot and pop-up follow it, and so does the sign-in window:
// UPDATE_SIGN tells of news.

#include <functional>

#include "engine/io/Json.h"

namespace SignDataMg {
inline Json signData;  // the last answer; absent until the first one of a login
void requestData(std::function<void()> failed = {});
void initSignData(const Json& data);
bool open();       // today is not claimed yet: reason enough for the window to open by itself
bool hasRedDot();  // something of it is left, for an advert, too: the red dot

// --- A day of `signData`
enum ClaimProgress { nothing, once, all };  // its `status`
bool isToday(const Json& day);
bool hasAdBonus(const Json& day);  // more of its reward for an advert
bool isClaimed(const Json& day);   // with the advert or without
}  // namespace SignDataMg
