/*
 * Builds the tier that the season windows show from a row of a table, one table for each mode; a
 * black hole tier without a row comes back empty.
 */
#include "src/app/Panel/group/SeasonTier.h"

#include "src/app/Player/Honor.h"
#include "src/app/Tools/GameData.h"

SeasonTier SeasonTier::ofRankedTeams(int64_t id) {
    const HonorTier& tier = PD::getHonorInfoById(int(id));
    return {tier.name, tier.icon_name, tier.icon % 100, tier.newRank, tier.star};
}

SeasonTier SeasonTier::ofBlackHole(int64_t id) {
    const PlainRow* row = GD::hd_rank[id];
    if (!row) return {};
    const int icon = int((*row)["icon"].integer());
    // Icon 10003 gives the picture dw_10003.png and metal 3; stars keep their 0.
    return {(*row)["name"].text(), "dw_" + std::to_string(icon) + ".png", icon % 10000, (*row)["newRank"].integer()};
}
