/*
 * Tells whether the sales channel has full-screen ads, and requests an ad ahead of time while
 * PM.advOpen is set.
 */
#include "src/parts/adverts/Ads.h"

#include "src/base/settings/ParMg.h"
#include "src/parts/requests/Machine.h"

namespace AM {
bool isQPADPlatform() { return !PM.isChannel("youyi") && !PM.isChannel("kuaishou"); }

void preloadAd(const std::string& placement) {
    if (PM.advOpen) Machine::requestMsg("preloadAD", {{"gameType", placement}}, {}, {.withAnimi = false});
}
}  // namespace AM
