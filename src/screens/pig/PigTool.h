#pragma once
// What all of the farm's screens share: its large numbers, how an icon appears, coins that fly, and what a refused
// request means.

#include <cstdint>
#include <functional>
#include <string>

#include "engine/io/Json.h"

class Node;
class Reply;

namespace PigTool {
// 1,234,567; above a million 1,235a, 1,235b ... "a" stands for thousands, "b" for millions, "ba" follows "z".
std::string getRPScoreShow(int64_t score);
std::string getRPScoreShow(double score);
inline std::string getRPScoreShow(int score) { return getRPScoreShow(int64_t(score)); }

void addCommonShowAnimi(Node* icon);  // lightning behind it, and sparks around
// {type, count}, which has been booked. Nothing happens when the board is closed.
void showGetAwardPanel(const Json& award, std::function<void()> closed = {});
void playMoneyAnimi();
void playFoodMoneyAnimi();
// The farm's event may be over: then the board closes. Else the player reads why it failed.
void checkActiveOver(const Reply& reply);
inline constexpr int kActivityOverCode = -1002;
}  // namespace PigTool

// How long each level took, for the makers of the farm.
namespace PigLog {
void init();
void sendPigLog(int64_t foodValue, bool doubled = false);
}  // namespace PigLog
