// The wish pool: each wish brings something small, and so many of them a skin or another great prize. It begins anew every
// two weeks. Its skins are nowhere else for a season; then others take their turn.

#include "server/Calendar.h"
#include "server/Economy.h"
#include "server/features/Prizes.h"
#include "server/features/UserInfo.h"
#include "server/Money.h"

namespace {
constexpr int kDays = 14, kShift = 7, kTooFew = 402, kOver = -70001;  // the other draws begin a week later
constexpr int kSkins = 1, kRoundsInSeason = 4;

int64_t roundOf(int64_t now) { return (gameDay(now) + kShift) / kDays; }

const Json& skinsOf(int64_t now) {
    const Json& seasons = Economy::at("wishPool.skins");
    return seasons[int(roundOf(now) / kRoundsInSeason % int64_t(seasons.size()))];
}

// Of the season, with the skins in their places.
Json milestones(int64_t now) {
    Json all = Economy::at("wishPool.milestones");
    for (int i = 0, skin = 0; i < int(all.size()); ++i)
        if (all[i]["site"].integer() == kSkins) all.item(i).set("id", skinsOf(now)[skin++]);
    return all;
}

Json& poolOf(Call& call) {
    Json& pool = call.account.ensure("wishes");
    const int64_t round = roundOf(call.server.now());
    if (pool["round"].integer() != round) pool = {{"round", round}, {"num", 0}};
    return pool;
}

// Empty when none is ahead.
Json nextOf(const Json& milestones, int64_t wishes) {
    for (const Json& prize : milestones)
        if (prize["times"].integer() > wishes)
            return {{"id", prize["id"]}, {"site", prize["site"]}, {"surplus_times", prize["times"].integer() - wishes}};
    return Json::object();
}

Json index(Call& call) {
    const Json all = milestones(call.server.now());
    Json props = Json::list();
    int skins = 0;
    for (const Prize& prize : prizesIn(Economy::at("wishPool.props").text())) props.push({{"id", prize.item.id}});
    for (const Json& prize : all) skins += prize["site"].integer() == kSkins;
    const int64_t end = dayStart((roundOf(call.server.now()) + 1) * kDays - kShift);
    return ok({{"text", Json::list({"本期许愿", all[int(all.size()) - 1]["times"].text() + "次",
                                    std::to_string(skins) + "款"})},
               {"round", roundOf(call.server.now())},
               {"surplus_seconds", (end - call.server.now()) / 1000},
               {"cost", Economy::amount("wishPool.one")},
               {"num", poolOf(call)["num"]},
               {"special_reward_setting", all},
               {"rewards", {{"props", props}}}});
}

Json wish(Call& call) {
    const int wishes = call.params["type"].integer() == 2 ? 10 : 1;
    if (!call.isUpToDate("round", roundOf(call.server.now()))) return refused(kOver, "这一期已结束");
    if (std::string why = charge(call.account, {.diamonds = Economy::amount("wishPool.one") * wishes}); !why.empty())
        return refused(kTooFew, why);
    Json& pool = poolOf(call);
    const Json all = milestones(call.server.now());
    std::vector<Prop> won;
    for (int i = 0; i < wishes; ++i) {
        won.push_back(drawPrize(call, prizesIn(Economy::at("wishPool.props").text())));
        pool.addTo("num", 1);
        for (const Json& prize : all)
            if (prize["times"] == pool["num"]) won.push_back({int(prize["id"].integer()), 1});
    }
    Json data = grantPrizes(call, won);
    return ok(data.set("nextInfo", nextOf(all, pool["num"].integer())));
}

HallPart entrance("skin_lottery", [](Call&) { return Json{{"status", 1}, {"show", 0}}; });

Feature wishPool("wishPool", [](Handlers& on) {
    on.link("skin_lottery_index", index);
    on.link("skin_lottery_lottery", wish);
});
}  // namespace

bool isWishPoolOnly(int item, int64_t now) { return skinsOf(now).contains(item); }
