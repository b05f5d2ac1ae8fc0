#pragma once
// What a revive will cost, asked of the server before or during a single-player match.

#include <functional>

namespace AM {
// `callback(false)` after the player has read why it failed; the record of before stays.
using CostLoaded = std::function<void(bool loaded)>;
void requestEndlessResurrCousume(CostLoaded callback = {});
void requestBigFightResurrCousume(CostLoaded callback = {});  // melee
void requestBapingResurrCousume(CostLoaded callback = {});    // screen domination and pipeline
void requestSurviveResurrCousume(bool isLoad = false, std::function<void()> callback = {});  // silent when it fails
}  // namespace AM
