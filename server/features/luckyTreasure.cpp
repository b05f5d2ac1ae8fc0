// The lucky draw at the lighthouse, called lucky treasure. Each pool has five ordinary prizes, shown as buoys, and some
// great ones. A great prize can be won once in a round. It is sure after a number of draws without one. Once all great
// prizes are won, others take their place. A round lasts two weeks.

#include <algorithm>

#include "native/Messages.h"
#include "server/Calendar.h"
#include "server/Economy.h"
#include "server/features/History.h"
#include "server/features/Posters.h"
#include "server/features/Prizes.h"
#include "server/Money.h"

namespace {
constexpr int kDays = 14, kNotFound = 1, kTooFew = 402;
constexpr int kGreatBuoy = 6;         // the buoy with the great prizes
constexpr int kSurpriseInterval = 4;  // one in this many great prizes comes from an ordinary buoy

const Json& poolAt(int64_t id) {
    static const Json none{};
    for (const Json& pool : Economy::at("luckyTreasure.pools"))
        if (pool["id"].integer() == id) return pool;
    return none;
}

int64_t roundOf(int64_t now) { return gameDay(now) / kDays; }

// Returns the player's record of a pool in this round. `great`: the great prizes that were won. `since`: the draws
// since the last one.
Json& stateOf(Call& call, int64_t pool) {
    Json& lucky = call.account.ensure("lucky");
    if (lucky["round"].integer() != roundOf(call.server.now())) lucky = {{"round", roundOf(call.server.now())}};
    Json& state = lucky.ensure(std::to_string(pool));
    if (!state["great"].isList()) state = {{"great", Json::list()}, {"since", 0}};
    return state;
}

bool allWon(const Json& state, const std::vector<Prize>& great) { return state["great"].size() >= great.size(); }

Json listed(const std::vector<Prize>& prizes, const Json& won) {
    Json list = Json::list();
    for (int i = 0; i < int(prizes.size()); ++i)
        list.push({{"id", prizes[size_t(i)].item.id}, {"get", won.contains(i)}});
    return list;
}

Json index(Call& call) {
    Json pools = Json::list();
    for (const Json& pool : Economy::at("luckyTreasure.pools")) {
        const Json& state = stateOf(call, pool["id"].integer());
        const std::vector<Prize> great = prizesIn(pool["great"].text());
        Json slots = Json::list();
        for (const Prize& prize : prizesIn(pool["slots"].text())) slots.push({{"id", prize.item.id}});
        pools.push({{"id", pool["id"]},
                    {"tag", pool["id"]},
                    {"cost", Economy::amount("draw.one")},
                    {"costTen", Economy::amount("draw.ten")},
                    {"surplus", pool["sureAt"].integer() - state["since"].integer()},
                    {"center_prop", pool["shown"]},
                    {"getAll", allWon(state, great)},
                    {"slots", slots},
                    {"reward", listed(great, state["great"])},
                    {"rewardReplace", listed(prizesIn(pool["later"].text()), Json::list())}});
    }
    const int64_t end = dayStart((roundOf(call.server.now()) + 1) * kDays);
    return ok({{"round", roundOf(call.server.now())},
               {"surplusTime", (end - call.server.now()) / 1000},
               {"name", "幸运夺宝"},
               {"list", pools}});
}

// Draws once. Adds what the player wins to `won`, and returns the result as the game shows it.
Json drawOne(Call& call, const Json& pool, std::vector<Prop>& won) {
    Json& state = stateOf(call, pool["id"].integer());
    const std::vector<Prize> great = prizesIn(pool["great"].text()), slots = prizesIn(pool["slots"].text());
    const int64_t since = state["since"].integer() + 1, sureAt = pool["sureAt"].integer();
    auto drawOrdinary = [&] {  // draws an ordinary prize and returns its buoy
        const Prop prize = won.emplace_back(drawPrize(call, slots));
        const auto buoy = std::ranges::find(slots, prize.id, [](const Prize& slot) { return slot.item.id; });
        return buoy - slots.begin() + 1;
    };
    if (since < sureAt && nextRandom(call) * 100 >= pool["chance"].number()) {
        state.set("since", since);
        return {{"slotIdx", drawOrdinary()}, {"rewardIdx", 0}, {"isReplace", false}, {"surplus", sureAt - since}};
    }
    state.set("since", 0);
    int64_t buoy = kGreatBuoy;
    if (nextRandom(call, kSurpriseInterval) == 0) buoy = drawOrdinary();  // the player gets the ordinary prize, too
    const bool isReplaced = allWon(state, great);
    std::vector<Prize> candidates = isReplaced ? prizesIn(pool["later"].text()) : great;
    if (!isReplaced)
        for (const Json& index : state["great"]) candidates[size_t(index.integer())].weight = 0;
    const Prop prize = drawPrize(call, candidates);
    const auto index =
        std::ranges::find(candidates, prize.id, [](const Prize& candidate) { return candidate.item.id; }) -
        candidates.begin();
    if (!isReplaced) state.ensure("great").push(index);
    won.push_back(prize);
    return {{"slotIdx", buoy},
            {"rewardIdx", index + 1},
            {"isReplace", !isReplaced && allWon(state, great)},
            {"surplus", sureAt}};
}

Json draw(Call& call) {
    const Json& pool = poolAt(call.params["id"].integer());
    if (!pool.exists()) return refused(kNotFound, "没有找到奖池");
    const int draws = call.params["type"].integer() == 2 ? 10 : 1;
    if (!call.isUpToDate("round", roundOf(call.server.now()))) return refused(ReplyCode::roundOver, "这一期已结束");
    const Goods price{.diamonds = Economy::amount(draws == 1 ? "draw.one" : "draw.ten")};
    if (std::string reason = charge(call.account, price); !reason.empty()) return refused(kTooFew, reason);
    std::vector<Prop> won;
    Json results = Json::list();
    for (int i = 0; i < draws; ++i) results.push(drawOne(call, pool, won));
    call.account.ensure("lucky").set("drawn", true);
    Json data = grantPrizes(call, won);
    return ok(data.set("rewards", results));
}

// The poster is due until the player has drawn in this round.
const Poster poster("lucky", 0, [](Call& call) {
    const Json& lucky = call.account["lucky"];
    return !lucky["drawn"].flag() || lucky["round"].integer() != roundOf(call.server.now());
});

Json config(Call& call) {
    return {{"status", int(!isFirstDay(call.account))},
            {"popupStatus", int(poster.isDueToday(call))},
            {"info", Economy::at("luckyTreasure.poster")}};
}

Feature luckyTreasure("luckyTreasure", [](Handlers& on) {
    on.link("luck_lottery_index", index);
    on.link("luck_lottery_lottery", draw);
    on.userInfo("luckLottery", config);
    on.hall("luckLottery", config);
});
}  // namespace
