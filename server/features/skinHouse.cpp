// The skin house: sets of skins and what a fuller set brings, pieces that become a skin, and skins for diamonds.

#include <algorithm>
#include <map>

#include "server/Dress.h"
#include "server/Economy.h"
#include "server/features/UserInfo.h"
#include "server/LocalServer.h"
#include "server/Money.h"

namespace {
constexpr int kNoSuchTheme = 404, kOwned = 1, kTooFew = 2, kNotSold = 3;
constexpr int kPiecesOf = 1000;   // pieces of skin 3 are item 1003
constexpr int kSoldQuality = 3;   // rarer skins are won, not sold
enum StepState { ahead, active, ready };

struct Bonus {
    int need, attribute, value;
};
struct Theme {
    const char* name;
    std::vector<int> skins;
    std::vector<Bonus> bonuses;
};
const std::map<int64_t, Theme> kThemes{
    {1, {"森林派对", {3, 8, 9, 11, 12}, {{2, 1, 10}, {3, 3, 200}, {5, 7, 1000}}}},
    {2, {"甜品小镇", {2, 5, 13, 14}, {{2, 1, 10}, {3, 4, 200}, {4, 2, 300}}}},
    {3, {"星际漫游", {10, 15, 17}, {{2, 1, 20}, {3, 5, 500}}}},
};

int64_t secondsLeft(Call& call, int skin) {  // of one that was lent; 0: for good
    const int64_t end = call.account["skins"]["until"][std::to_string(skin)].integer();
    return end ? std::max<int64_t>(-1, (end - call.server.now()) / 1000) : 0;
}
bool owns(Call& call, int skin) {
    return call.account["skins"]["owned"].holds(skin) && secondsLeft(call, skin) >= 0;
}
int64_t piecesFor(int skin) { return Economy::ofQuality("price.pieces", qualityOf(skin)); }
int64_t priceOf(int skin) {  // 0: not for sale
    return qualityOf(skin) <= kSoldQuality ? Economy::ofQuality("price.skin", qualityOf(skin)) : 0;
}
bool inAnyTheme(int skin) {
    return std::ranges::any_of(kThemes, [skin](const auto& theme) {
        return std::ranges::find(theme.second.skins, skin) != theme.second.skins.end();
    });
}

StepState stateOf(Call& call, int64_t id, const Theme& theme, const Bonus& bonus) {
    if (call.account["skins"]["steps"][std::to_string(id)].holds(bonus.need)) return active;
    const auto owned = std::ranges::count_if(theme.skins, [&](int skin) { return owns(call, skin); });
    return owned >= bonus.need ? ready : ahead;
}

Json rowOf(Call& call, int64_t id, const Theme& theme) {
    Json skins = Json::list(), bonuses = Json::list();
    for (int skin : theme.skins)
        skins.push({{"id", skin},
                    {"own", int(owns(call, skin))},
                    {"debris", propCount(call.account, kPiecesOf + skin)},
                    {"comDebris", kPiecesOf + skin},
                    {"comdebrisCost", piecesFor(skin)},
                    {"dressNum", dressOf(skin)},
                    {"diamonds", priceOf(skin)},
                    {"expirationTime", std::max<int64_t>(0, secondsLeft(call, skin))}});
    for (const Bonus& bonus : theme.bonuses)
        bonuses.push({{"need", bonus.need},
                      {"addition", Json::list({{{"id", bonus.attribute}, {"val", bonus.value}}})},
                      {"actState", int(stateOf(call, id, theme, bonus))}});
    return {{"id", id}, {"name", theme.name}, {"skinLab", skins}, {"propAdd", bonuses}};
}

Json themeInfo(Call& call) {
    auto found = kThemes.find(call.params["themeId"].integer());
    if (found == kThemes.end()) return refused(kNoSuchTheme, "没有这个主题");
    return ok(rowOf(call, found->first, found->second));
}

Json themeList(Call& call) {
    Json list = Json::list();
    for (const auto& [id, theme] : kThemes) list.push(rowOf(call, id, theme));
    return ok({{"fighting", call.account["skins"]["worn"].integer(1)}, {"list", list}});
}

// All steps that the player has reached in a theme.
Json activate(Call& call) {
    auto found = kThemes.find(call.params["themeId"].integer());
    if (found == kThemes.end()) return refused(kNoSuchTheme, "没有这个主题");
    for (const Bonus& bonus : found->second.bonuses)
        if (stateOf(call, found->first, found->second, bonus) == ready)
            call.account.put("skins").put("steps").put(std::to_string(found->first)).push(bonus.need);
    return ok();
}

// What all active steps add up to, and where it comes from.
Json totals(Call& call) {
    std::map<int, std::pair<int64_t, Json>> sums;
    for (const auto& [id, theme] : kThemes)
        for (const Bonus& bonus : theme.bonuses) {
            if (stateOf(call, id, theme, bonus) != active) continue;
            auto& [sum, sources] = sums.try_emplace(bonus.attribute, 0, Json::list()).first->second;
            sum += bonus.value;
            sources.push({{"name", theme.name}, {"addition", bonus.value}, {"isNi", 0}});
        }
    Json list = Json::list();
    for (const auto& [attribute, sum] : sums)
        list.push({{"additionId", attribute}, {"totalAdd", sum.first}, {"suitList", sum.second}});
    return ok({{"list", list}});
}

// Made of its pieces, or paid for with diamonds.
Json unlock(Call& call) {
    const int skin = int(call.params["skinId"].integer());
    if (!inAnyTheme(skin)) return refused(kNotSold, "没有找到皮肤");
    if (owns(call, skin) && secondsLeft(call, skin) == 0) return refused(kOwned, "已拥有该皮肤");
    Goods price;
    if (!call.params["pay"].flag()) price.props = {{kPiecesOf + skin, piecesFor(skin)}};
    else if (priceOf(skin) > 0) price.diamonds = priceOf(skin);
    else return refused(kNotSold, "该皮肤不出售");
    if (std::string why = charge(call.account, price); !why.empty()) return refused(kTooFew, why);
    call.account.put("skins").put("until").set(std::to_string(skin), 0);  // one that was lent stays now
    giveSkin(call.account, skin);
    const Json risen = dressGain(call);
    return ok({{"costDiamonds", price.diamonds}, {"dressInfo", risen.exists() ? risen : Json::object()}});
}

Json tips(Call& call) {
    bool theme = false;
    for (const auto& [id, set] : kThemes) {
        for (int skin : set.skins)
            theme |= !owns(call, skin) && propCount(call.account, kPiecesOf + skin) >= piecesFor(skin);
        for (const Bonus& bonus : set.bonuses) theme |= stateOf(call, id, set, bonus) == ready;
    }
    return {{"theme", theme}, {"skin", false}, {"killSkin", false}, {"pendant", false}};
}

HallPart skinTips("skinTips", tips);

Feature skinHouse("skinHouse", [](Replies& on) {
    on.link("skinThemeInfo", themeInfo);
    on.link("skinThemeList", themeList);
    on.link("activation", activate);
    on.link("suitAddition", totals);
    on.link("skinUpgrade", unlock);
    on.link("skintips_info", [](Call& call) { return ok(tips(call)); });
});
}  // namespace
