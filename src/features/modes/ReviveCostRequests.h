#pragma once
// Functions that request the cost of a revival, before or during a solo match.

#include <functional>

namespace AM {
// `callback` gets false if the request failed. In this case, a toast shows the reason, and the old costs stay.
using CostLoaded = std::function<void(bool loaded)>;
void requestEndlessResurrCousume(CostLoaded callback = {});
void requestBigFightResurrCousume(CostLoaded callback = {});  // melee
void requestBapingResurrCousume(CostLoaded callback = {});    // screen domination and pipeline
void requestSurviveResurrCousume(bool isLoad = false, std::function<void()> callback = {});  // reports no failures
}  // namespace AM
