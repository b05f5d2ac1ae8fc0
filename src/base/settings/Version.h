#pragma once
// The client's version, and the server's.

#include <string>

namespace MainConfig {
inline const std::string gameVersion = "203";  // names the pack files, too
inline bool gameVersionNew = true;
inline int gameVersionServer = 203;  // what the server can do: older ones lack some features
}  // namespace MainConfig
