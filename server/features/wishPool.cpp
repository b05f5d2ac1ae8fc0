// The wish pool. Each wish grants a small prize, and certain numbers of wishes also a skin or another great prize. The
// count starts again every two weeks. For a season of eight weeks, the pool's skins can be won nowhere else. Then
// others follow.

#include "native/Messages.h"
#include "server/Calendar.h"
#include "server/Economy.h"
#include "server/features/Prizes.h"
#include "server/Money.h"

namespace {
constexpr int kDays = 14, kTooFew = 402;
constexpr int kShift = 7;  // days by which rounds begin after those of the other draws
constexpr int kSkins = 1;  // `site` of the milestones that grant a skin
constexpr int kRoundsInSeason = 4;

int64_t roundOf(int64_t now) { return (gameDay(now) + kShift) / kDays; }

const Json& skinsOf(int64_t now) {
    const Json& seasons = Economy::at("wishPool.skins");
    return seasons[int(roundOf(now) / kRoundsInSeason % int64_t(seasons.size()))];
}

// Returns the great prizes with their numbers of wishes, including the skins of this season.
Json milestones(int64_t now) {
    Json rows = Economy::at("wishPool.milestones");
    for (int i = 0, skin = 0; i < int(rows.size()); ++i)
        if (rows[i]["site"].integer() == kSkins) rows.item(i).set("id", skinsOf(now)[skin++]);
    return rows;
}

Json& poolOf(Call& call) {
    Json& pool = call.account.ensure("wishes");
    const int64_t round = roundOf(call.server.now());
    if (pool["round"].integer() != round) pool = {{"round", round}, {"num", 0}};
    return pool;
}

// Returns the next great prize and the number of wishes until then. Empty after the last one.
Json nextOf(const Json& milestones, int64_t wishes) {
    for (const Json& prize : milestones)
        if (prize["times"].integer() > wishes)
            return {{"id", prize["id"]}, {"site", prize["site"]}, {"surplus_times", prize["times"].integer() - wishes}};
    return Json::object();
}

Json index(Call& call) {
    const Json rows = milestones(call.server.now());
    Json props = Json::list();
    int skins = 0;
    for (const Prize& prize : prizesIn(Economy::at("wishPool.props").text())) props.push({{"id", prize.item.id}});
    for (const Json& prize : rows) skins += prize["site"].integer() == kSkins;
    const int64_t end = dayStart((roundOf(call.server.now()) + 1) * kDays - kShift);
    return ok({{"text", Json::list({"本期许愿", rows[int(rows.size()) - 1]["times"].text() + "次",
                                    std::to_string(skins) + "款"})},
               {"round", roundOf(call.server.now())},
               {"surplus_seconds", (end - call.server.now()) / 1000},
               {"cost", Economy::amount("wishPool.one")},
               {"num", poolOf(call)["num"]},
               {"special_reward_setting", rows},
               {"rewards", {{"props", props}}}});
}

Json wish(Call& call) {
    const int wishes = call.params["type"].integer() == 2 ? 10 : 1;
    if (!call.isUpToDate("round", roundOf(call.server.now()))) return refused(ReplyCode::roundOver, "这一期已结束");
    if (std::string reason = charge(call.account, {.diamonds = Economy::amount("wishPool.one") * wishes});
        !reason.empty())
        return refused(kTooFew, reason);
    Json& pool = poolOf(call);
    const Json rows = milestones(call.server.now());
    std::vector<Prop> won;
    for (int i = 0; i < wishes; ++i) {
        won.push_back(drawPrize(call, prizesIn(Economy::at("wishPool.props").text())));
        pool.addTo("num", 1);
        for (const Json& prize : rows)
            if (prize["times"] == pool["num"]) won.push_back({int(prize["id"].integer()), 1});
    }
    Json data = grantPrizes(call, won);
    return ok(data.set("nextInfo", nextOf(rows, pool["num"].integer())));
}

Feature wishPool("wishPool", [](Handlers& on) {
    on.link("skin_lottery_index", index);
    on.link("skin_lottery_lottery", wish);
    on.hall("skin_lottery", [](Call&) { return Json{{"status", 1}, {"show", 0}}; });
});
}  // namespace

bool isWishPoolOnly(int item, int64_t now) { return skinsOf(now).contains(item); }
