#include "server/features/Tiers.h"

#include "server/Economy.h"
#include "server/Products.h"
#include "server/Tables.h"
#include "server/World.h"

namespace {
constexpr int kSeasonsBegan = 2025 * 12 + 8;  // after September 2025
constexpr const char* kMetals[] = {"青铜", "白银", "黄金", "铂金", "钻石", "星耀", "大师", "王者"};
constexpr const char* kSteps[] = {"Ⅲ", "Ⅱ", "Ⅰ"};
constexpr int kFirst = 30101, kStep = int(std::size(kSteps)), kHighest = int(std::size(kMetals)) - 1, kFirstIcon = 101;
constexpr int kStars[] = {3, 3, 5, 5, 5, 5, 5, 5};
static_assert(std::size(kStars) == std::size(kMetals));
// Above all steps: the game knows a king by this place, and shows a number in place of stars.
constexpr int kKing = kStep * (kHighest + 1), kKingStars = 100;
constexpr const char* kKingName = "至尊王者";

// The tier that so many stars lead to, with those that it holds.
Json reached(const Json& all, int64_t stars) {
    int step = 0;
    for (; step + 1 < int(all.size()) && stars > all[step]["star"].integer(); ++step)
        stars -= all[step]["star"].integer();
    return Json(all[step]).set("star", stars);
}

// The first star of the tier that the one reached leads to.
int64_t carried(const Json& all, int64_t stars) {
    const Json next = reached(all, stars)["newRank"];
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
int holeSeason(int64_t now) { return rankedSeason(now) - 1; }
int64_t seasonEnd(int64_t now, int64_t ago) { return lastMomentOf(Period::month, periodAt(Period::month, now) - ago); }

int64_t tierOfToday(int64_t id) {
    constexpr int kHundred = 100;
    const int64_t place = id - kFirst;
    return place < kHundred ? id : kFirst + place / kHundred * kStep + place % kHundred;
}

const Json& tiers() {
    static const Json all = [] {
        Json rows = Json::list();
        for (int place = 0; place <= kKing; ++place) {
            const bool king = place == kKing;
            const int metal = std::min(place / kStep, kHighest);
            rows.push({{"id", kFirst + place},
                       {"name", king ? kKingName : std::string(kMetals[metal]) + kSteps[place % kStep]},
                       {"icon", kFirstIcon + metal},
                       {"star", king ? kKingStars : kStars[metal]},
                       {"newRank", kFirst + std::max(0, place / kStep - 1) * kStep}});
        }
        return rows;
    }();
    return all;
}

Json tierOf(int64_t stars) {
    const Json tier = reached(tiers(), stars);
    return {{"id", tier["id"]}, {"star", tier["star"]}};
}
Json tierOf(LocalServer& server, const std::string& accid) {
    constexpr int kFirstStars = 1;  // also of an account that no longer exists
    return tierOf(server.knows(accid) ? scoreOf(server, accid, "teamStars") : kFirstStars);
}

Json holeTierOf(int64_t stars) { return reached(snakes(), stars); }
Json holeTierOf(LocalServer& server, const std::string& accid) {
    return holeTierOf(scoreOf(server, accid, "blackHole"));
}

int64_t starsAfterSeason(int64_t stars) { return carried(tiers(), stars); }
int64_t holeStarsAfterSeason(int64_t stars) { return carried(snakes(), stars); }
const SeasonBoard teams("teamStars", starsAfterSeason), blackHole("blackHole", holeStarsAfterSeason);

const Json& tierRewards() {
    static const Json all = [] {
        Json rows = Json::list();
        for (int place = 0; place <= kKing; ++place) {
            const Json& goods = Economy::at("season.team")[place / kStep];
            rows.push(contentOf(goodsIn(goods.text())).set("rankId", kFirst + place));
        }
        return rows;
    }();
    return all;
}

Json holeTierRewards() {
    Json rows = Json::list();
    for (const Json& tier : snakes()) {
        const Json& goods = Economy::at("season.blackHole")[int(rows.size()) / kStep];
        rows.push(contentOf(goodsIn(goods.text())).set("rank", tier["id"]));
    }
    return rows;
}
