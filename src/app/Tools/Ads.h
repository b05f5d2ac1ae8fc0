#pragma once
// Ads: what each request for one must carry, by sales channel. The ad networks' ids stand in res/tables/ads.json:
// unit ids by kind of ad, and scenario texts by placement, each by the channel's ad index.

#include <string>

#include "engine/io/Json.h"

namespace AM {
bool isAdLink(const std::string& linkName);  // "AD", "settle_QPAD", "settle_feedAD", "preloadFeedAD"
Json getADPara(Json data, const std::string& linkName);
bool isQPADPlatform();                         // full-screen ads exist on this channel
void preloadAd(const std::string& placement);  // so that it starts at once; nothing on a channel without ads
}  // namespace AM
