#pragma once
// Banners that players send each other: gifts, and "is online".

#include <functional>
#include <string>
#include <vector>

#include "engine/io/Json.h"

namespace AM {
void sendNoticeMsg(int type, const std::vector<std::string>& accids, const Json& msg);
void addNoticeMsg(const Json& record);
void showNextGiftNotice();
void showNextOnlineNotice();
void playGiftTip(const Json& data, std::function<void()> callback);
void playPlayerOnLineTip(const Json& data, std::function<void()> callback);
void clearShowMsg();
}  // namespace AM
