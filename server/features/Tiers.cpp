#include "server/features/Tiers.h"

#include "server/Economy.h"
#include "server/Players.h"
#include "server/Products.h"
#include "server/Tables.h"

namespace {
constexpr int kSeasonsBegan = 2025 * 12 + 8;  // after September 2025
constexpr const char* kMetals[] = {"青铜", "白银", "黄金", "铂金", "钻石", "星耀", "大师", "王者"};
constexpr const char* kSteps[] = {"Ⅲ", "Ⅱ", "Ⅰ"};
constexpr int kFirstTier = 30101, kStepCount = int(std::size(kSteps)), kHighestMetal = int(std::size(kMetals)) - 1,
              kFirstIcon = 101;
constexpr int kStars[] = {3, 3, 5, 5, 5, 5, 5, 5};
static_assert(std::size(kStars) == std::size(kMetals));
// Above all steps: the game knows a king by this place, and shows a number in place of stars.
constexpr int kKing = kStepCount * (kHighestMetal + 1), kKingStars = 100;
constexpr const char* kKingName = "至尊王者";

// The tier that so many stars lead to, with those that it holds.
Json tierAt(const Json& all, int64_t stars) {
    int step = 0;
    for (; step + 1 < int(all.size()) && stars > all[step]["star"].integer(); ++step)
        stars -= all[step]["star"].integer();
    return Json(all[step]).set("star", stars);
}

// The first star of the tier that the one reached leads to.
int64_t carriedStars(const Json& all, int64_t stars) {
    const Json next = tierAt(all, stars)["newRank"];
    int64_t first = 1;
    for (const Json& tier : all) {
        if (tier["id"] == next) return first;
        first += tier["star"].integer();
    }
    return 1;
}

const Json& snakes() {
    static const Json all = [] {
        Json rows = Json::list();
        for (const auto& [id, row] : table("hd_rank").members()) rows.push(Json(row).set("id", Json(id).integer()));
        return rows;
    }();
    return all;
}
}  // namespace

int rankedSeason(int64_t now) { return int(periodAt(Period::month, now)) - kSeasonsBegan; }
int blackHoleSeason(int64_t now) { return rankedSeason(now) - 1; }
int64_t seasonEnd(int64_t now, int64_t ago) { return lastMomentOf(Period::month, periodAt(Period::month, now) - ago); }

int64_t migratedTier(int64_t id) {
    constexpr int kHundred = 100;
    const int64_t place = id - kFirstTier;
    return place < kHundred ? id : kFirstTier + place / kHundred * kStepCount + place % kHundred;
}

const Json& tiers() {
    static const Json all = [] {
        Json rows = Json::list();
        for (int place = 0; place <= kKing; ++place) {
            const bool king = place == kKing;
            const int metal = std::min(place / kStepCount, kHighestMetal);
            rows.push({{"id", kFirstTier + place},
                       {"name", king ? kKingName : std::string(kMetals[metal]) + kSteps[place % kStepCount]},
                       {"icon", kFirstIcon + metal},
                       {"star", king ? kKingStars : kStars[metal]},
                       {"newRank", kFirstTier + std::max(0, place / kStepCount - 1) * kStepCount}});
        }
        return rows;
    }();
    return all;
}

Json tierOf(int64_t stars) {
    const Json tier = tierAt(tiers(), stars);
    return {{"id", tier["id"]}, {"star", tier["star"]}};
}
Json tierOf(LocalServer& server, const std::string& accid) {
    constexpr int kFirstStars = 1;  // also of an account that no longer exists
    return tierOf(server.knows(accid) ? scoreOf(server, accid, "teamStars") : kFirstStars);
}

Json blackHoleTierOf(int64_t stars) { return tierAt(snakes(), stars); }
Json blackHoleTierOf(LocalServer& server, const std::string& accid) {
    return blackHoleTierOf(scoreOf(server, accid, "blackHole"));
}

int64_t starsAfterSeason(int64_t stars) { return carriedStars(tiers(), stars); }
int64_t blackHoleStarsAfterSeason(int64_t stars) { return carriedStars(snakes(), stars); }
const SeasonBoard teams("teamStars", starsAfterSeason), blackHole("blackHole", blackHoleStarsAfterSeason);

const Json& tierRewards() {
    static const Json all = [] {
        Json rows = Json::list();
        for (int place = 0; place <= kKing; ++place) {
            const Json& goods = Economy::at("season.team")[place / kStepCount];
            rows.push(contentOf(goodsIn(goods.text())).set("rankId", kFirstTier + place));
        }
        return rows;
    }();
    return all;
}

Json blackHoleTierRewards() {
    Json rows = Json::list();
    for (const Json& tier : snakes()) {
        const Json& goods = Economy::at("season.blackHole")[int(rows.size()) / kStepCount];
        rows.push(contentOf(goodsIn(goods.text())).set("rank", tier["id"]));
    }
    return rows;
}
