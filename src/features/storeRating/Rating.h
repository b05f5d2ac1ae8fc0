#pragma once
// Asks players on iOS to rate the game in the store when something good has happened. The server limits how often, and
// nobody who has agreed is asked again.

#include <functional>

#include "engine/io/Json.h"
#include "src/features/storeRating/Evaluate.h"

class Node;

namespace AM {
// `param`: the length gained in an endless match, or the item of a streamer's code. `node`: the parent of the gift that
// precedes the question after a code.
void checkEvaluateSave(int evaluateType = PD::evaluateType::recharge1, const Json& param = {}, Node* node = nullptr);
// Called when a new skin is shown. Asks if the player has more skins than before.
void tryEvaluateSaveSurprisesGift(bool niSkin);
void reqSkinList(std::function<void()> callback = {});
}  // namespace AM
