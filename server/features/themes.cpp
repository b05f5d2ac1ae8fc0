// The sets that skins belong to: which of them the player owns, and what a fuller set brings.

#include <algorithm>
#include <map>

#include "server/LocalServer.h"
#include "server/Money.h"

namespace {
// Answers a request about one set from a fixed table and the skins in the account. It changes
// nothing, and sends every bonus with the number of skins it needs, without working out which are
// reached.
constexpr int kNoSuchTheme = 404;

struct Bonus {
    int need, attribute, value;
};
struct Theme {
    std::vector<int> skins;
    std::vector<Bonus> bonuses;
};
// In a bonus, {2, 1, 10} means that two skins of the set bring 10 of attribute 1. The key is the
// id that the game asks for.
const std::map<int64_t, Theme> kThemes{
    {1, {{3, 8, 9, 11, 12}, {{2, 1, 10}, {3, 3, 200}, {5, 7, 1000}}}},
    {2, {{2, 5, 13, 14}, {{2, 1, 10}, {3, 4, 200}, {4, 2, 300}}}},
    {3, {{10, 15, 17}, {{2, 1, 20}, {3, 5, 500}}}},
};

Json themeInfo(Call& call) {
    auto found = kThemes.find(call.params["themeId"].integer());
    if (found == kThemes.end()) return refused(kNoSuchTheme, "没有这个主题");
    const Json owned = call.account["skins"]["owned"];
    Json skins = Json::list(), bonuses = Json::list();
    for (int id : found->second.skins)
        skins.push({{"id", id}, {"own", owned.holds(id) ? 1 : 0}});
    for (const Bonus& bonus : found->second.bonuses)
        bonuses.push({{"need", bonus.need}, {"addition", Json::list({{{"id", bonus.attribute}, {"val", bonus.value}}})}});
    return ok({{"id", found->first}, {"skinLab", skins}, {"propAdd", bonuses}});
}

Feature themes("themes", [](Replies& on) { on.link("skinThemeInfo", themeInfo); });
}  // namespace
