#pragma once
// Adverts, as screens ask for them. Machine::watchAd shows one.

#include <string>

namespace AM {
bool isQPADPlatform();                         // full-screen ads exist on this channel
void preloadAd(const std::string& placement);  // so that it starts at once; nothing on a channel without ads
}  // namespace AM
