#pragma once
// What each request for an advert must carry, by sales channel. The ad networks' ids stand in res/tables/ads.json:
// unit ids by kind of ad, and scenario texts by placement, each by the channel's ad index.

#include <string>

#include "engine/io/Json.h"

namespace AM {
bool isAdLink(const std::string& linkName);  // "AD", "settle_QPAD", "settle_feedAD", "preloadFeedAD"
Json getADPara(Json data, const std::string& linkName);
}  // namespace AM
