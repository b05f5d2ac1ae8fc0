#pragma once
// Adds to each request for an ad what the ad networks need. Their ids are in res/tables/ads.json: unit ids by kind of
// ad, and scenario texts by placement, each by the sales channel's ad index.

#include <string>

#include "engine/io/Json.h"

namespace AM {
bool isAdLink(const std::string& linkName);  // "AD", "settle_QPAD", "settle_feedAD", "preloadFeedAD"
Json getADPara(Json data, const std::string& linkName);
}  // namespace AM
