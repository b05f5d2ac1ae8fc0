/*
 * Derives everything about a player's rank from a single total of stars, which is the score on a
 * board. Two ladders exist: ranked teams, computed here from constants, and the black hole, read
 * from a table. Both share the same walk up a list of tiers, lowest first, so the order of the
 * rows decides every result. At the end of a season, the total is mapped to a smaller or equal
 * one, and rewards are looked up by position in the ladder.
 */
#include "server/features/Tiers.h"

#include "server/Economy.h"
#include "server/Players.h"
#include "server/Products.h"
#include "server/Tables.h"

namespace {
constexpr int kSeasonsBegan = 2025 * 12 + 8;  // September 2025; the first season began one month later
constexpr const char* kMetals[] = {"青铜", "白银", "黄金", "铂金", "钻石", "星耀", "大师", "王者"};
constexpr const char* kSteps[] = {"Ⅲ", "Ⅱ", "Ⅰ"};
constexpr int kFirstTier = 30101, kStepCount = int(std::size(kSteps)), kHighestMetal = int(std::size(kMetals)) - 1,
              kFirstIcon = 101;
// Stars that fill each step of a metal
constexpr int kStars[] = {3, 3, 5, 5, 5, 5, 5, 5};
static_assert(std::size(kStars) == std::size(kMetals));
// The tier above all steps. The game recognises the king by its position, and shows a number instead of star icons.
constexpr int kKing = kStepCount * (kHighestMetal + 1), kKingStars = 100;
constexpr const char* kKingName = "至尊王者";

// Returns the tier that this total of stars reaches. Its field `star` is the number of stars within the tier.
Json tierAt(const Json& allTiers, int64_t stars) {
    // A full step isn't left until one more star arrives, hence `>`: with 3 stars a player still
    // has the first step full, with 4 they have one star in the second. The last tier is never
    // subtracted, so its stars grow without a limit.
    int step = 0;
    for (; step + 1 < int(allTiers.size()) && stars > allTiers[step]["star"].integer(); ++step)
        stars -= allTiers[step]["star"].integer();
    return Json(allTiers[step]).set("star", stars);
}

// Returns the total of stars with which the next season begins.
int64_t carriedStars(const Json& allTiers, int64_t stars) {
    // The result is the first star of the tier named by `newRank`. For example, 30 ranked stars
    // are tier 30109, which leads to 30104; the three steps below that hold 9 stars, so the season
    // begins with 10.
    const Json next = tierAt(allTiers, stars)["newRank"];
    int64_t first = 1;
    for (const Json& tier : allTiers) {
        if (tier["id"] == next) return first;
        first += tier["star"].integer();
    }
    return 1;
}

// The tiers of the black hole
const Json& blackHoleTiers() {
    static const Json allTiers = [] {
        Json rows = Json::list();
        for (const auto& [id, row] : table("hd_rank").members()) rows.push(Json(row).set("id", Json(id).integer()));
        return rows;
    }();
    return allTiers;
}
}  // namespace

int rankedSeason(int64_t now) { return int(periodAt(Period::month, now)) - kSeasonsBegan; }
int blackHoleSeason(int64_t now) { return rankedSeason(now) - 1; }
int64_t seasonEnd(int64_t now, int64_t ago) { return lastMomentOf(Period::month, periodAt(Period::month, now) - ago); }

int64_t migratedTier(int64_t id) {
    // Older ids advance by a hundred for each metal: 30302 is place 201, thus 2 * 3 + 1 = 7, and
    // becomes 30108. Ids in the current form stay as they are, so migrating twice does no harm.
    constexpr int kHundred = 100;
    const int64_t place = id - kFirstTier;
    return place < kHundred ? id : kFirstTier + place / kHundred * kStepCount + place % kHundred;
}

const Json& tiers() {
    static const Json allTiers = [] {
        Json rows = Json::list();
        for (int place = 0; place <= kKing; ++place) {
            const bool king = place == kKing;
            // The king's place lies one metal beyond the arrays, so it takes the icon of the
            // highest metal.
            const int metal = std::min(place / kStepCount, kHighestMetal);
            rows.push({{"id", kFirstTier + place},
                       {"name", king ? kKingName : std::string(kMetals[metal]) + kSteps[place % kStepCount]},
                       {"icon", kFirstIcon + metal},
                       {"star", king ? kKingStars : kStars[metal]},
                       {"newRank", kFirstTier + std::max(0, place / kStepCount - 1) * kStepCount}});
        }
        return rows;
    }();
    return allTiers;
}

Json tierOf(int64_t stars) {
    const Json tier = tierAt(tiers(), stars);
    return {{"id", tier["id"]}, {"star", tier["star"]}};
}
Json tierOf(LocalServer& server, const std::string& accid) {
    constexpr int kFirstStars = 1;  // also for deleted accounts
    return tierOf(server.hasPlayer(accid) ? scoreOf(server, accid, "teamStars") : kFirstStars);
}

Json blackHoleTierOf(int64_t stars) { return tierAt(blackHoleTiers(), stars); }
Json blackHoleTierOf(LocalServer& server, const std::string& accid) {
    return blackHoleTierOf(scoreOf(server, accid, "blackHole"));
}

int64_t starsAfterSeason(int64_t stars) { return carriedStars(tiers(), stars); }
int64_t blackHoleStarsAfterSeason(int64_t stars) { return carriedStars(blackHoleTiers(), stars); }
const SeasonBoard teams("teamStars", starsAfterSeason), blackHole("blackHole", blackHoleStarsAfterSeason);

const Json& tierRewards() {
    static const Json rewards = [] {
        Json rows = Json::list();
        for (int place = 0; place <= kKing; ++place) {
            // The king, at place 24, needs a ninth entry in this list, after those of the eight
            // metals.
            const Json& goods = Economy::at("season.team")[place / kStepCount];
            rows.push(contentOf(goodsIn(goods.text())).set("rankId", kFirstTier + place));
        }
        return rows;
    }();
    return rewards;
}

Json blackHoleTierRewards() {
    Json rows = Json::list();
    for (const Json& tier : blackHoleTiers()) {
        // The size before the push is the position of this tier.
        const Json& goods = Economy::at("season.blackHole")[int(rows.size()) / kStepCount];
        rows.push(contentOf(goodsIn(goods.text())).set("rank", tier["id"]));
    }
    return rows;
}
