/*
 * Turns a tier of either mode's table into one common form for the season windows, and draws its
 * stars.
 */
#include "src/screens/group/SeasonTier.h"

#include "src/base/tables/GameData.h"
#include "src/player/Honor.h"

SeasonTier SeasonTier::ofRankedTeams(int64_t id) {
    const HonorTier& tier = PD::getHonorInfoById(int(id));
    return {tier.name, tier.icon_name, tier.icon % 100, tier.newRank, tier.star};
}

SeasonTier SeasonTier::ofBlackHole(int64_t id) {
    const PlainRow* row = GD::hd_rank[id];
    if (!row) return {};
    const int icon = int((*row)["icon"].integer());
    // The picture uses the whole icon number, medalNumber just its last four digits: 20003 would
    // give "dw_20003.png" and 3.
    return {(*row)["name"].text(), "dw_" + std::to_string(icon) + ".png", icon % 10000, (*row)["newRank"].integer()};
}

void showTierStars(const ByName& in, int maxStars, int stars) {
    const int group = maxStars == 3 || maxStars == 5 ? maxStars : 9;
    for (int count : {3, 5, 9}) in.setVisible("star_" + std::to_string(count), count == group);
    for (int i = 1; group != 9 && i <= group; ++i) {
        // Art for three stars starts at 2. With one lit, it is star_52, star_53h, star_54h; `h`
        // marks an unlit star.
        std::string art = "group/star_5" + std::to_string(group == 3 ? i + 1 : i);
        if (i > stars) art += 'h';
        in.setPicture("star_" + std::to_string(group) + "/star_" + std::to_string(i), art + ".png");
    }
    in.setText("star_num", "x" + std::to_string(stars));
}
