#pragma once
// Stores the avatar frames, avatars and gifts that the server offers. Each login loads them, and repeats a failed
// request.

#include <functional>
#include <string>
#include <vector>

#include "engine/io/Json.h"

namespace PD {
// avatar frames; `endTime`: when one expires, in seconds of the server's clock, -1: never
inline std::vector<Json> headBoxData;
// avatars in `list`, with `endTime`; the player's own picture: `ori_figure_url`, `ori_figure_status`
inline Json headListData;
inline std::vector<Json> giftData;  // gifts that can be bought: `costType` 1 for diamonds, 2 for gold
}  // namespace PD

namespace AM {
// These functions repeat their request until it succeeds, and then call `callback`. Wrap a callback that uses a screen
// in `ifValid`.
void getHeadBoxList(std::function<void()> callback = {});
void getHeadList(std::function<void()> callback = {});
void getGiftList(std::function<void()> callback = {});
void getBagGiftList(std::function<void()> callback = {});  // loads PD::bagGiftData, whose gifts expire

enum class Gifts { received = 1, given };
using GiftHistory = std::function<void(Gifts type, const Json& list)>;
// Loads the gift history of the player `accid`, by default the player's own.
void getGiftHistory(Gifts type, GiftHistory callback, const std::string& accid = {});
}  // namespace AM
