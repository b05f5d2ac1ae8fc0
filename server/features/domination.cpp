// Screen domination and its variant, the pipe. An ad doubles the reward. The reward for a lost match grows with its
// duration, up to two minutes.

#include <algorithm>

#include "native/Messages.h"
#include "server/Economy.h"
#include "server/features/Ranks.h"
#include "server/features/Revivals.h"
#include "server/features/SoloMatches.h"
#include "server/Money.h"
#include "server/Players.h"

namespace {
constexpr const char* kMode = "domination";
constexpr int kMaxRevivals = 5;
constexpr int64_t kFullPaySeconds = 120;  // a lost match brings the full reward after this time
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

Goods rewardFor(bool won, int64_t seconds) {
    if (won) return Economy::goods("match.domination.won");
    Goods goods = Economy::goods("match.domination.lost");
    goods.gold = goods.gold * std::min(seconds, kFullPaySeconds) / kFullPaySeconds;
    return goods;
}

// Returns the additional diamonds for an ad.
int64_t adDiamonds(bool won, int64_t seconds) {
    return won ? kAdDiamondsWhenWon : kAdDiamondsWhenLost * std::min(seconds, kFullPaySeconds) / kFullPaySeconds;
}

// Settles a match once. If the game repeats the request, it gets the same reply.
Json settle(Call& call) {
    const Json& report = call.params;
    Json* match = SoloMatches::find(call, kMode);
    if (!match) return refused(ReplyCode::matchNotPaid, "没有进行中的对局");
    if (match->has("settled")) return SoloMatches::asRepeated((*match)["settled"]);
    const MatchResult result = SoloMatches::plausibleResult(call, *match,
                                                            {.mode = arena::domination,
                                                             .seconds = report["gameTime"].integer(),
                                                             .length = report["len"].integer(),
                                                             .kills = report["kill"].integer(),
                                                             .won = report["isWin"].integer() == 1});
    const bool paid = hasPaidMatchLeft(call);
    countMatch(call, result);
    countPaidMatch(call);
    if (result.won && result.credible)
        addScore(call.account, boardOf((*match)["model"]), speedOf(result.seconds), call.server.now());
    // the results don't read `dressInfo`
    Json data = paid ? reward(call.account, call.server.now(), rewardFor(result.won, result.seconds)) : Json::object();
    data.set("gameTime", result.seconds).set("extraDiamond", adDiamonds(result.won, result.seconds));
    Json reply = paid ? ok(data) : refused(ReplyCode::matchNotPaid, "今日奖励次数已达上限");
    reply.set("data", data);
    match->set("settled", reply).set("won", result.won).set("claimed", !paid);
    return reply;
}

// Pays the reward once more after an ad, with additional diamonds. The reply contains the totals.
Json grantAdReward(Call& call, const Json& match) {
    const bool won = match["won"] == true;
    const Json firstReward = match["settled"]["data"];
    const int64_t seconds = firstReward["gameTime"].integer();
    Goods adReward = rewardFor(won, seconds);
    adReward.diamonds += adDiamonds(won, seconds);
    Json reply = reward(call, adReward);
    reply.set("gold", reply["gold"].integer() + firstReward["gold"].integer());
    reply.set("diamonds", reply["diamonds"].integer() + firstReward["diamonds"].integer());
    return reply;
}

Feature domination("domination", [](Handlers& on) {
    on.newAccount([](Json& account) { account.set("domination", {{"rooms", 0}}); });
    on.link("more_model_start", start);
    on.link("baping_fight_activityInfo", rules);
    on.link("fight_ai_config_bp", [](Call&) { return ok(); });
    on.link("more_model_resurrection_popup", [](Call& call) {  // a match that is played again has no "more_model_start"
        return reviveCost(kMaxRevivals,
                          SoloMatches::beginOrContinue(call, kMode).set("model", boardOf(call.params["model"])));
    });
    on.link("more_model_resurrection", [](Call& call) { return payRevival(call, kMode, kMaxRevivals); });
    on.link("more_model_settle", settle);
    on.link("more_model_adSettle", [](Call& call) { return SoloMatches::claimAdReward(call, kMode, grantAdReward); });
});
}  // namespace
