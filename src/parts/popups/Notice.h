#pragma once
// Banners about other players: gifts that they send each other, and players who come online.

#include <functional>
#include <string>
#include <vector>

#include "engine/io/Json.h"

class Node;

namespace AM {
// Sends a notice to all players (`type` 1), or only to `accids` (`type` 2).
void sendNoticeMsg(int type, const std::vector<std::string>& accids, const Json& msg);
// Shows a received notice, or queues it until the earlier ones have ended.
void addNoticeMsg(const Json& record);
// Moves banners to the top of the screen while `panel` exists, because its buttons are where banners usually appear.
// `below` is their distance from the top edge. A banner that is already playing moves, too.
void keepNoticesAbove(Node* panel, double below = 0);
void showNextGiftNotice();
void showNextOnlineNotice();
// Play one notice and then call `callback`, which is called at once if there is nothing to show.
void playGiftTip(const Json& data, std::function<void()> callback);
void playPlayerOnLineTip(const Json& data, std::function<void()> callback);
// Removes the banners on the screen. Gift notices that still wait are kept.
void clearShowMsg();
}  // namespace AM
