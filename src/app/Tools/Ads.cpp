/*
 * Rules two sales channels out for full-screen ads, and sends preload requests, whose answers
 * nobody hears, only while PM.advOpen is set.
 */
#include "src/app/Tools/Ads.h"

#include "src/app/Tools/Machine.h"
#include "src/app/Tools/ParMg.h"

namespace AM {
bool isQPADPlatform() { return !PM.onChannel("youyi") && !PM.onChannel("kuaishou"); }

void preloadAd(const std::string& placement) {
    if (PM.advOpen) Machine::requestMsg("preloadAD", {{"gameType", placement}}, {}, {.withAnimi = false});
}
}  // namespace AM
