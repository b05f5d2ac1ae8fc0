#include "server/features/Tiers.h"

#include "server/Economy.h"
#include "server/Products.h"
#include "server/Tables.h"

namespace {
constexpr const char* kMetals[] = {"青铜", "白银", "黄金", "铂金", "钻石", "星耀", "大师", "王者"};
constexpr const char* kSteps[] = {"Ⅲ", "Ⅱ", "Ⅰ"};
constexpr int kFirst = 30101, kMetal = 100, kFirstIcon = 101;
constexpr int kStars[] = {3, 3, 5, 5, 5, 5, 5, 100};  // a king gathers them
static_assert(std::size(kStars) == std::size(kMetals));

template <class Fill>
Json eachTier(Fill fill) {
    Json rows = Json::list();
    for (int metal = 0; metal < int(std::size(kMetals)); ++metal)
        for (int step = 0; step < int(std::size(kSteps)); ++step) rows.push(fill(metal, step));
    return rows;
}

// The tier that so many stars lead to, with those that it holds.
Json reached(const Json& all, int64_t stars) {
    int step = 0;
    for (; step + 1 < int(all.size()) && stars > all[step]["star"].integer(); ++step) stars -= all[step]["star"].integer();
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

Json tiers() {
    return eachTier([](int metal, int step) -> Json {
        int id = kFirst + metal * kMetal + step, next = kFirst + std::max(0, metal - 1) * kMetal;
        return {{"id", id},
                {"name", std::string(kMetals[metal]) + kSteps[step]},
                {"icon", kFirstIcon + metal},
                {"star", kStars[metal]},
                {"newRank", next}};
    });
}

Json tierOf(const Json& account) {
    const Json tier = reached(tiers(), account["rank"]["stars"].integer(1));
    return {{"id", tier["id"]}, {"star", tier["star"]}};
}

int64_t starsAfterSeason(const Json& account) { return carried(tiers(), account["rank"]["stars"].integer(1)); }

Json holeTierOf(const Json& account) { return reached(snakes(), account["blackHole"]["stars"].integer()); }

int64_t holeStarsAfterSeason(const Json& account) { return carried(snakes(), account["blackHole"]["stars"].integer()); }

Json tierRewards() {
    return eachTier([](int metal, int step) -> Json {
        return contentOf(goodsIn(Economy::at("season.team")[metal].text())).set("rankId", kFirst + metal * kMetal + step);
    });
}

Json holeTierRewards() {
    constexpr int kSteps = 3;
    Json rows = Json::list();
    for (const Json& tier : snakes()) {
        const Json& goods = Economy::at("season.blackHole")[int(rows.size()) / kSteps];
        rows.push(contentOf(goodsIn(goods.text())).set("rank", tier["id"]));
    }
    return rows;
}
