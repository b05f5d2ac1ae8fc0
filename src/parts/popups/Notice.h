#pragma once
// Banners that players send each other: gifts, and "is online".

#include <functional>
#include <string>
#include <vector>

#include "engine/io/Json.h"

class Node;

namespace AM {
void sendNoticeMsg(int type, const std::vector<std::string>& accids, const Json& msg);
void addNoticeMsg(const Json& record);
// At the top, so far `below` the edge, as long as the panel is there: its buttons are where banners stand. One that
// plays already moves there, too.
void keepNoticesAbove(Node* panel, double below = 0);
void showNextGiftNotice();
void showNextOnlineNotice();
void playGiftTip(const Json& data, std::function<void()> callback);
void playPlayerOnLineTip(const Json& data, std::function<void()> callback);
void clearShowMsg();
}  // namespace AM
