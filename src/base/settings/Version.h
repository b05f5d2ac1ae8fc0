#pragma once
// The versions of the game and of the server.

#include <string>

namespace MainConfig {
inline const std::string gameVersion = "203";  // also in the names of resource packs
inline bool gameVersionNew = true;
inline int gameVersionServer = 203;  // older servers lack some features
}  // namespace MainConfig
