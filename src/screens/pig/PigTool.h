#pragma once
// Helper functions of the farm's screens: large numbers, effects, and failed requests.

#include <cstdint>
#include <functional>
#include <string>

#include "engine/io/Json.h"

class Node;
class Reply;

namespace PigTool {
// 1,000,000, then 1,000a, 1,001a ... "a" stands for thousands, "b" for millions, and "ba" follows "z".
std::string getRPScoreShow(int64_t score);
std::string getRPScoreShow(double score);
inline std::string getRPScoreShow(int score) { return getRPScoreShow(int64_t(score)); }

void addCommonShowAnimi(Node* icon);  // fades it in, with lightning and sparks
// Shows an award {type, count} that has been credited. Does nothing if the board is closed.
void showGetAwardPanel(const Json& award, std::function<void()> onClosed = {});
// Let a coin fly to the farm gold, or to the food value.
void playMoneyAnimi();
void playFoodMoneyAnimi();
// After a failed request: closes the board if the farm's event is over. Otherwise, shows the reason, and reloads the
// farm if no reply came.
void checkActiveOver(const Reply& reply);
inline constexpr int kActivityOverCode = -1002;
// Doubles a reward after its ad, and repeats the request until the server answers. `onFirstReply` gets the first reply,
// or a failure if none comes. If the server answers only later, the farm is loaded again.
void requestDouble(const std::string& link, const Json& params, std::function<void(const Reply&)> onFirstReply);
// Returns whether `requestDouble` still repeats its request. For jars and levels, the server doubles the reward that it
// has granted last. So the next reward must wait.
bool isDoublePending(const std::string& link);
}  // namespace PigTool

// Reports how long each level took, for statistics.
namespace PigLog {
void init();
void sendPigLog(int64_t foodValue, bool doubled = false);
}  // namespace PigLog
