#include "server/features/Tiers.h"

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
    int64_t stars = account["rank"]["stars"].integer(1);
    const Json all = tiers();
    int step = 0;
    for (; step + 1 < int(all.size()) && stars > all[step]["star"].integer(); ++step) stars -= all[step]["star"].integer();
    return {{"id", all[step]["id"]}, {"star", stars}};
}

int64_t starsAfterSeason(const Json& account) {
    const Json all = tiers();
    const int64_t reached = tierOf(account)["id"].integer();
    int64_t next = kFirst, stars = 1;
    for (const Json& tier : all)
        if (tier["id"].integer() == reached) next = tier["newRank"].integer();
    for (const Json& tier : all) {
        if (tier["id"].integer() == next) break;
        stars += tier["star"].integer();
    }
    return stars;
}

Json tierRewards() {
    return eachTier([](int metal, int step) -> Json {
        return {{"rankId", kFirst + metal * kMetal + step},
                {"gold", 500 * (metal + 1)},
                {"diamonds", 10 * metal},
                {"prop", Json::list()}};
    });
}
