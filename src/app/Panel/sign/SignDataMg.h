#pragma once
// SignDataMg: the sign-in of the day. The hall's button, red dot and pop-up follow it, and so does the sign-in window:
// UPDATE_SIGN tells of news.

#include "engine/io/Json.h"

namespace SignDataMg {
inline Json signData;  // the last answer; absent until the first one
void requestData();
void initSignData(const Json& data);
bool open();  // something can be claimed today
}  // namespace SignDataMg
