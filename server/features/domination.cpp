// Screen domination and the pipe: won or lost, and an advert doubles what that brings. Who loses is paid for the time that it
// took, up to two minutes.

#include <algorithm>

#include "server/Economy.h"
#include "server/features/Ranks.h"
#include "server/features/Revivals.h"
#include "server/features/SoloMatches.h"
#include "server/Money.h"
#include "server/Players.h"

namespace {
constexpr const char* kMode = "domination";
constexpr int kNoMorePay = -6008;
constexpr int kRevivals = 5;
constexpr int64_t kFullPaySeconds = 120;  // seconds
const int64_t kAdDiamondsWhenWon = Economy::amount("match.domination.wonAdvert"),
              kAdDiamondsWhenLost = Economy::amount("match.domination.lostAdvert");

const char* boardOf(const Json& model) { return model == "baping" ? "baping" : "pipeline"; }

Json start(Call& call) {
    SoloMatches::begin(call, kMode).set("model", boardOf(call.params["model"]));
    return ok({{"roomId", call.account.ensure("domination").addTo("rooms", 1)["rooms"]}});
}

Json rules(Call& call) {
    return ok({{"conf",
                {{"base", {{"notDead", 3}}},
                 {"rank", rankRewards(boardOf(call.params["model"]))},
                 {"reward",
                  {{"success", {{"extraDiamond", kAdDiamondsWhenWon}}},
                   {"fail", {{"extraDiamond", kAdDiamondsWhenLost}}}}}}}});
}

Goods paidFor(bool won, int64_t seconds) {
    if (won) return Economy::goods("match.domination.won");
    Goods goods = Economy::goods("match.domination.lost");
    goods.gold = goods.gold * std::min(seconds, kFullPaySeconds) / kFullPaySeconds;
    return goods;
}

int64_t adDiamonds(bool won, int64_t seconds) {  // with the advert
    return won ? kAdDiamondsWhenWon : kAdDiamondsWhenLost * std::min(seconds, kFullPaySeconds) / kFullPaySeconds;
}

// The game sends a settlement again when it heard no answer.
Json settle(Call& call) {
    const Json& told = call.params;
    Json* match = SoloMatches::find(call, kMode);
    if (!match) return refused(kNoMorePay, "没有进行中的对局");
    if (match->has("settled")) return SoloMatches::asRepeated((*match)["settled"]);
    const MatchResult played = SoloMatches::plausibleResult(call, *match,
                                                            {.mode = arena::domination,
                                                             .seconds = told["gameTime"].integer(),
                                                             .length = told["len"].integer(),
                                                             .kills = told["kill"].integer(),
                                                             .won = told["isWin"].integer() == 1});
    const bool paid = hasPaidMatchLeft(call);
    countMatch(call, played);
    countPaidMatch(call);
    if (played.won && played.credible)
        addScore(call.account, boardOf((*match)["model"]), speedOf(played.seconds), call.server.now());
    Json earned = paid ? reward(call, paidFor(played.won, played.seconds)) : Json::object();
    earned.set("gameTime", played.seconds).set("extraDiamond", adDiamonds(played.won, played.seconds));
    Json answer = paid ? ok(earned) : refused(kNoMorePay, "今日奖励次数已达上限");
    answer.set("data", earned);
    match->set("settled", answer).set("won", played.won).set("claimed", !paid);
    return answer;
}

// What the match has brought in all: that twice, and some diamonds. The first part is paid already.
Json grantAdReward(Call& call, const Json& match) {
    const bool won = match["won"] == true;
    const Json paid = match["settled"]["data"];
    const int64_t seconds = paid["gameTime"].integer();
    Goods more = paidFor(won, seconds);
    more.diamonds += adDiamonds(won, seconds);
    Json told = reward(call, more);
    told.set("gold", told["gold"].integer() + paid["gold"].integer());
    told.set("diamonds", told["diamonds"].integer() + paid["diamonds"].integer());
    return told;
}

Feature domination("domination", [](Handlers& on) {
    on.newAccount([](Json& account) { account.set("domination", {{"rooms", 0}}); });
    on.link("more_model_start", start);
    on.link("baping_fight_activityInfo", rules);
    on.link("fight_ai_config_bp", [](Call&) { return ok(); });
    on.link("more_model_resurrection_popup", [](Call& call) {  // one that is played again has no start
        return reviveCost(kRevivals,
                          SoloMatches::beginOrContinue(call, kMode).set("model", boardOf(call.params["model"])));
    });
    on.link("more_model_resurrection", [](Call& call) { return payRevival(call, kMode, kRevivals); });
    on.link("more_model_settle", settle);
    on.link("more_model_adSettle", [](Call& call) { return SoloMatches::claimAdReward(call, kMode, grantAdReward); });
});
}  // namespace
