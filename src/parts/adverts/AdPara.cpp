/*
 * Fills in the fields that a request for an ad carries. The link name picks the kind of ad and so
 * a table of unit ids, the data's gameType picks the scenario, and the sales channel's ad index
 * picks the entry within both. One channel gets order fields as well.
 */
#include "src/parts/adverts/AdPara.h"

#include "engine/base/Clock.h"
#include "src/base/settings/ParMg.h"
#include "src/base/tables/GameData.h"
#include "src/player/User.h"

namespace AM {
bool isAdLink(const std::string& link) {
    return link == "AD" || link == "settle_QPAD" || link == "settle_feedAD" || link == "preloadFeedAD";
}

Json getADPara(Json data, const std::string& linkName) {
    const std::string index = std::to_string(PM.adId(PD::appcqid));
    const char* units = linkName == "AD"            ? "AD"
                        : linkName == "settle_QPAD" ? "AD_QPAD"
                        : isAdLink(linkName)        ? "AD_FEEDAD"
                                                    : nullptr;
    // A link that is no ad link gets an empty id. An ad link without a unit for this index leaves
    // ad_unit_id as the caller set it.
    if (!units) data.set("ad_unit_id", "");
    else if (const Json& unit = GD::ads[units][index]; unit.exists()) data.set("ad_unit_id", unit);
    // The caller must have put gameType into the data, because it selects the scenario here and
    // becomes goods_id below.
    const std::string slot = data["gameType"].text();
    const Json& scenario = GD::ads[slot];  // one for all channels, or one for each
    data.set("scenario", (scenario.isText() ? scenario : scenario[index]).text());
    if (!PM.isChannel("youyi") || (linkName != "AD" && linkName != "settle_QPAD")) return data;
    data.set("order_id", "rewardvideonormal")
        .set("cp_order_id", PD::user.accid + "_" + std::to_string(Clock::seconds()))
        .set("goods_id", slot)
        .set("goods_name", "")
        .set("role_id", PD::user.accid)
        .set("role_name", PD::user.nick)
        .set("server_id", "")
        .set("server_name", "")
        .set("extendParams", "");
    return data;
}
}  // namespace AM
