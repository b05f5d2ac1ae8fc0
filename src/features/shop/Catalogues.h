#pragma once
// PD: what the server has to wear and to give: avatar frames, avatars, gifts. A login needs them, so they are asked for
// until they have come.

#include <functional>
#include <string>
#include <vector>

#include "engine/io/Json.h"

namespace PD {
inline std::vector<Json> headBoxData;  // avatar frames; `endTime`: when one runs out, in seconds by the server's clock
inline Json headListData;  // avatars in `list`, with `endTime`; the own one: `ori_figure_url`, `ori_figure_status`
inline std::vector<Json> giftData;  // what can be bought: `costType` 1 for diamonds, 2 for gold
}  // namespace PD

namespace AM {
// The callback waits through all retries, so one that touches a screen is wrapped in `alive`.
void getHeadBoxList(std::function<void()> callback = {});
void getHeadList(std::function<void()> callback = {});
void getGiftList(std::function<void()> callback = {});
void getBagGiftList(std::function<void()> callback = {});  // PD::bagGiftData, which counts down

enum class Gifts { received = 1, given };
using GiftHistory = std::function<void(Gifts type, const Json& list)>;
void getGiftHistory(Gifts type, GiftHistory callback, const std::string& accid = {});  // "": the player's own
}  // namespace AM
