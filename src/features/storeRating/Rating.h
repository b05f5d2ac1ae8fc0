#pragma once
// After something good has happened, a player on iOS may be asked to rate the game in the store: a few times a day, and
// never again once the player has done so.

#include <functional>

#include "engine/io/Json.h"
#include "src/features/storeRating/Evaluate.h"

class Node;

namespace AM {
// `param`: the length that an endless match has added, or the item of a streamer's code. `node`: where the gift for a
// code is shown first.
void checkEvaluateSave(int evaluateType = PD::evaluateType::recharge1, const Json& param = {}, Node* node = nullptr);
void tryEvaluateSaveSurprisesGift(bool niSkin);  // a skin was shown: asks if the player has more of them than before
void reqSkinList(std::function<void()> cb = {});
}  // namespace AM
