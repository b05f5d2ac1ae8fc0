#pragma once
// Helpers for ads. Machine::watchAd plays one.

#include <string>

namespace AM {
bool isQPADPlatform();                         // whether this channel has full-screen ads
void preloadAd(const std::string& placement);  // so that the ad starts at once; does nothing without ads
}  // namespace AM
