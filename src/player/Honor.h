#pragma once
// Stores the tiers of ranked teams, with their names, medals and stars, and the rewards at the end of a season.

#include <cstdint>
#include <string>
#include <utility>
#include <vector>

#include "engine/io/Json.h"

class Text;

struct HonorTier {
    HonorTier() = default;  // an unknown tier
    explicit HonorTier(const Json& row);
    int id = 0;
    std::string name;
    int icon = 101;
    std::string icon_name = "dw_101.png";  // the picture of its medal
    int star = 3;                          // stars that fill the tier
    int newRank = 0;                       // the tier at the start of the next season
};

namespace PD {
inline constexpr int kFirstTier = 30101;
inline std::vector<HonorTier> Honor;
inline std::vector<Json> HonorReward;  // rows of `rankId`, `diamonds`, `gold`, `prop`
inline int matchStage = 0;             // the season's number

void setHonor(const Json& levelConfig);
const HonorTier& getHonorInfoById(int id = 0);                    // 0: the first tier
std::pair<std::string, std::string> getHonorIconAndName(int id);  // the name, then the medal
inline int compareBigHonor(int firstId, int secondId) {  // 0 if the metal is the same, as in 黄金Ⅱ and 黄金Ⅲ
    return getHonorInfoById(firstId).icon - getHonorInfoById(secondId).icon;
}
void setColorDWName(Text* label, const std::string& name);  // in the colours of the tier in `name`

void setHonorReward(const Json& rows);    // adds the rows
Json getHonorRewardInfoById(int id = 0);  // empty if the tier has no reward

int getRankId();  // the player's tier; until the server sends it, the one that was stored last
void setRank(int id, int star);

inline Json devour_rank_data = Json::object();  // the player's tier in the black-hole mode
void setDevourRankData(const Json& rank);
inline int64_t devourPenalty = 0;  // points lost by leaving a match; an ad can bring them back
int64_t getDevourRankId();         // 0 if unknown
}  // namespace PD
