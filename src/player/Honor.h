#pragma once
// PD: the ranked tiers of the team mode: name, medal and stars of each, and what a season's end brings.

#include <cstdint>
#include <string>
#include <utility>
#include <vector>

#include "engine/io/Json.h"

class Text;

struct HonorTier {
    HonorTier() = default;  // stands for a tier that is not known
    explicit HonorTier(const Json& row);
    int id = 0;
    std::string name;
    int icon = 101;
    std::string icon_name = "dw_101.png";  // its medal
    int star = 3;                          // so many fill the tier
    int newRank = 0;                       // the tier that the next season starts with
};

namespace PD {
inline constexpr int kFirstTier = 30101;
inline std::vector<HonorTier> Honor;
inline std::vector<Json> HonorReward;  // rows of `rankId`, `diamonds`, `gold`, `prop`
inline int matchStage = 0;             // the season's number

void setHonor(const Json& levelConfig);
const HonorTier& getHonorInfoById(int id = 0);                    // 0: the first tier
std::pair<std::string, std::string> getHonorIconAndName(int id);  // the name, then the medal
inline int compareBigHonor(int firstId, int secondId) {           // how many metals lie between them
    return getHonorInfoById(firstId).icon - getHonorInfoById(secondId).icon;
}
void setColorDWName(Text* label, const std::string& name);  // in the colours of the tier that `name` names

void setHonorReward(const Json& rows);    // adds them
Json getHonorRewardInfoById(int id = 0);  // an empty record for a tier without a reward

int getRankId();  // the player's tier: the last one known, until the server has told
void setRank(int id, int star);

inline Json devour_rank_data = Json::object();  // the black-hole mode's
void setDevourRankData(const Json& rank);
inline int64_t devourPenalty = 0;  // points that an advert may still bring back
int64_t getDevourRankId();         // 0: not known
}  // namespace PD
