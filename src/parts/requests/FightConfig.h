#pragma once
// Loads the settings of single-player matches from the server. They are stored in PM.fight under the names of their
// fields.

#include <functional>
#include <string>

namespace AM {
// `failed` gets the error message. Without `failed`, a toast shows it. Servers before version 180 have no settings for
// endless and melee: `callback` is then called at once.
using FailureHandler = std::function<void(const std::string& message)>;
void reqAiConfig(std::function<void()> callback, FailureHandler failed = {});  // endless
void reqBigFight_config(const std::string& scene_key, std::function<void()> callback,
                        FailureHandler failed = {});                               // melee
void reqBpFight_config(const std::string& model, std::function<void()> callback);  // screen domination and pipeline
}  // namespace AM
