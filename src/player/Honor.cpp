/*
 * Keeps the tier list, the season's rewards and the player's own rank, which is also stored on the
 * device. The login parts fill the lists, which the reset has to empty first. Lookups go by tier
 * id, where 0 stands for the first tier, and an id that isn't found gives a default tier or an
 * empty reward.
 */
#include "src/player/Honor.h"

#include <algorithm>

#include "engine/text/Text.h"
#include "src/player/Events.h"
#include "src/player/Login.h"
#include "src/player/PlayerTexts.h"
#include "src/player/User.h"

namespace {
struct NameColor {
    Color text, outline;
};
constexpr NameColor kNameColors[] = {
    {{203, 162, 137}, {255, 255, 255}}, {{124, 124, 124}, {255, 255, 255}}, {{253, 173, 8}, {255, 255, 255}},
    {{229, 229, 229}, {82, 77, 73}},    {{189, 223, 255}, {49, 102, 210}},  {{238, 149, 237}, {98, 3, 115}},
    {{255, 219, 134}, {205, 40, 40}},   {{247, 216, 7}, {124, 51, 16}},
};
constexpr double kNameOutline = 4;
// Entry i colours LG::dwNames[i], so a new tier name needs its colours at the same position.
static_assert(std::size(kNameColors) == std::size(LG::dwNames));

PD::ResetAtLogin resetState([] {
    PD::Honor.clear();
    PD::HonorReward.clear();
    PD::matchStage = 0;
    PD::devour_rank_data = Json::object();
    PD::devourPenalty = 0;
});

PD::LoginPart parts[] = {
    {"matchStage", [](const Json& data) { PD::matchStage = int(data["matchStage"].integer()); }},
    {"levelConfig", [](const Json& data) { PD::setHonor(data["levelConfig"]); }},
    {"rankAward", [](const Json& data) { PD::setHonorReward(data["rankAward"]); }},
    {"blackHoleRank", [](const Json& data) { PD::setDevourRankData(data["blackHoleRank"]); }},
};

int tierIdOrFirst(int id) { return id == 0 ? PD::kFirstTier : id; }
}  // namespace

// Each member is set from the row, so the defaults in the struct don't apply here: icon 203 gives
// "dw_203.png".
HonorTier::HonorTier(const Json& row)
    : id(int(row["id"].integer())),
      name(row["name"].text()),
      icon(int(row["icon"].integer())),
      icon_name("dw_" + row["icon"].text() + ".png"),
      star(int(row["star"].integer())),
      newRank(int(row["newRank"].integer())) {}

namespace PD {
void setHonor(const Json& levelConfig) {
    Honor.clear();
    for (const Json& row : levelConfig) Honor.emplace_back(row);
}

// The reference may point into `Honor`, which setHonor() and the login reset empty: copy the tier
// to keep it longer. An unknown id gives a static tier with the first tier name.
const HonorTier& getHonorInfoById(int id) {
    static const HonorTier unknown = [] {
        HonorTier tier;
        tier.name = LG::dwNames[0];
        return tier;
    }();
    auto found = std::ranges::find(Honor, tierIdOrFirst(id), &HonorTier::id);
    return found == Honor.end() ? unknown : *found;
}

std::pair<std::string, std::string> getHonorIconAndName(int id) {
    const HonorTier& tier = getHonorInfoById(id);
    return {tier.name, tier.icon_name};
}

void setColorDWName(Text* label, const std::string& name) {
    if (!label || name.empty()) return;
    size_t tier = 0;
    while (tier < std::size(kNameColors) && name.find(LG::dwNames[tier]) == name.npos) ++tier;
    // Without a match `tier` ends at 8, and 8 % 8 selects entry 0.
    const NameColor& color = kNameColors[tier % std::size(kNameColors)];  // none of them: the first
    label->setColor(color.text);
    label->setOutline(color.outline, kNameOutline);
}

void setHonorReward(const Json& rows) {
    // Rows pile up until the reset; if two have the same `rankId`, getHonorRewardInfoById() finds
    // the first.
    for (const Json& row : rows) HonorReward.push_back(row);
}

Json getHonorRewardInfoById(int id) {
    auto found = std::ranges::find_if(HonorReward,
                                      [&](const Json& row) { return row["rankId"].integer() == tierIdOrFirst(id); });
    return found == HonorReward.end() ? Json::object() : *found;
}

int getRankId() {
    // A `rankId` of 0 means that no tier is known yet. Tier and star are loaded together, so that
    // they belong to the same rank.
    if (user.rankId == 0) {
        user.rankId = int(Json(AM::getLocalData("GRANDING_RANKID", "30101")).integer());
        user.star = int(Json(AM::getLocalData("GRANDING_STAR", "1")).integer());
    }
    return user.rankId;
}
void setRank(int id, int star) {
    user.rankId = id;
    user.star = star;
    // getRankId() has to run before the star is saved: with `id` 0 it loads the stored tier and
    // star into `user`, so both lines write the stored rank back instead of a 0.
    AM::saveLocalData("GRANDING_RANKID", getRankId());
    AM::saveLocalData("GRANDING_STAR", user.star);
}

void setDevourRankData(const Json& rank) {
    if (rank.isSet()) devour_rank_data = rank;
}
int64_t getDevourRankId() { return devour_rank_data["id"].integer(); }
}  // namespace PD
