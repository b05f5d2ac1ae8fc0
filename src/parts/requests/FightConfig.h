#pragma once
// The tuning of the single-player matches, from the server to the arena: stored in PM.fight under the fields' names.

#include <functional>
#include <string>

namespace AM {
// `failed` gets what went wrong; without it the player reads it as a toast. Servers before
// version 180 have none to give.
using FailureHandler = std::function<void(const std::string& message)>;
void reqAiConfig(std::function<void()> callback, FailureHandler failed = {});  // endless
void reqBigFight_config(const std::string& scene_key, std::function<void()> callback,
                        FailureHandler failed = {});                               // melee
void reqBpFight_config(const std::string& model, std::function<void()> callback);  // screen domination and pipeline
}  // namespace AM
