// Screen domination and the pipe: won or lost, and an advert doubles what that brings. Who loses is paid for the time that it
// took, up to two minutes.

#include <algorithm>

#include "server/Economy.h"
#include "server/features/Alone.h"
#include "server/features/Ranks.h"
#include "server/features/Revivals.h"
#include "server/Money.h"
#include "server/World.h"

namespace {
constexpr const char* kMode = "domination";
constexpr int kNoMorePay = -6008;
constexpr int kRevivals = 5;
constexpr int64_t kWhole = 120;  // seconds
const int64_t kMoreWhenWon = Economy::amount("match.domination.wonAdvert"),
              kMoreWhenLost = Economy::amount("match.domination.lostAdvert");

const char* boardOf(const Json& model) { return model == "baping" ? "baping" : "pipeline"; }

Json start(Call& call) {
    Alone::begin(call, kMode).set("model", boardOf(call.params["model"]));
    return ok({{"roomId", call.account.put("domination").add("rooms", 1)["rooms"]}});
}

Json rules(Call& call) {
    return ok(
        {{"conf",
          {{"base", {{"notDead", 3}}},
           {"rank", rankRewards(boardOf(call.params["model"]))},
           {"reward", {{"success", {{"extraDiamond", kMoreWhenWon}}}, {"fail", {{"extraDiamond", kMoreWhenLost}}}}}}}});
}

Goods paidFor(bool won, int64_t seconds) {
    if (won) return Economy::goods("match.domination.won");
    Goods goods = Economy::goods("match.domination.lost");
    goods.gold = goods.gold * std::min(seconds, kWhole) / kWhole;
    return goods;
}

int64_t moreDiamonds(bool won, int64_t seconds) {  // with the advert
    return won ? kMoreWhenWon : kMoreWhenLost * std::min(seconds, kWhole) / kWhole;
}

// The game sends a settlement again when it heard no answer.
Json settle(Call& call) {
    const Json& told = call.params;
    Json* match = Alone::find(call, kMode);
    if (!match) return refused(kNoMorePay, "没有进行中的对局");
    if (match->has("settled")) return Alone::again((*match)["settled"]);
    const Played played = Alone::takePlayed(call, *match,
                                            {.mode = arena::domination,
                                             .seconds = told["gameTime"].integer(),
                                             .length = told["len"].integer(),
                                             .kills = told["kill"].integer(),
                                             .won = told["isWin"].integer() == 1});
    const bool paid = stillPaid(call);
    countMatch(call, played);
    addPaid(call);
    if (played.won && played.credible)
        score(call.account, boardOf((*match)["model"]), speedOf(played.seconds), call.server.now());
    Json earned = paid ? reward(call, paidFor(played.won, played.seconds)) : Json::object();
    earned.set("gameTime", played.seconds).set("extraDiamond", moreDiamonds(played.won, played.seconds));
    Json answer = paid ? ok(earned) : refused(kNoMorePay, "今日奖励次数已达上限");
    answer.set("data", earned);
    match->set("settled", answer).set("won", played.won).set("claimed", !paid);
    return answer;
}

// What the match has brought in all: that twice, and some diamonds. The first part is paid already.
Json doubled(Call& call, const Json& match) {
    const bool won = match["won"] == true;
    const Json paid = match["settled"]["data"];
    const int64_t seconds = paid["gameTime"].integer();
    Goods more = paidFor(won, seconds);
    more.diamonds += moreDiamonds(won, seconds);
    Json told = reward(call, more);
    told.set("gold", told["gold"].integer() + paid["gold"].integer());
    told.set("diamonds", told["diamonds"].integer() + paid["diamonds"].integer());
    return told;
}

Feature domination("domination", [](Replies& on) {
    on.newAccount([](Json& account) { account.set("domination", {{"rooms", 0}}); });
    on.link("more_model_start", start);
    on.link("baping_fight_activityInfo", rules);
    on.link("fight_ai_config_bp", [](Call&) { return ok(); });
    on.link("more_model_resurrection_popup", [](Call& call) {  // one that is played again has no start
        return reviveCost(kRevivals, Alone::open(call, kMode).set("model", boardOf(call.params["model"])));
    });
    on.link("more_model_resurrection", [](Call& call) { return payRevival(call, kMode, kRevivals); });
    on.link("more_model_settle", settle);
    on.link("more_model_adSettle", [](Call& call) { return Alone::claimMore(call, kMode, doubled); });
});
}  // namespace
